#pragma once

#include <utility>

namespace vexa {

// Puts something back, however the block ends.
template <class Call> class ScopeExit {
public:
    explicit ScopeExit(Call call) : call_(std::move(call)) {}
    ~ScopeExit() { call_(); }
    ScopeExit(const ScopeExit&) = delete;
    ScopeExit& operator=(const ScopeExit&) = delete;

private:
    Call call_;
};

}
