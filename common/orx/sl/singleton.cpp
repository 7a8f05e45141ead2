#include "common/orx/sl/singleton.h"

#include "common/orx/err/error.h"

namespace orx::sl {

void Once::Race(void (*function)()) {
    State seen = State::notBegun;
    if (!state_.compare_exchange_strong(seen, State::running)) return state_.wait(State::running);
    const err::ResourceErrorSilence silence; // what is being built may be what errors are recorded with
    function();
    state_ = State::done;
    state_.notify_all();
}

}
