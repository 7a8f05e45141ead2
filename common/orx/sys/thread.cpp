#include "common/orx/sys/thread.h"

#include "common/orx/err/error.h"
#include "system/errors.h"

#include <condition_variable>

namespace orx::sys {

// Shared between the thread and its handle, either of which may go first.
struct Thread::Run : ref::RefCount {
    std::function<void()> procedure;
    std::mutex lock;
    std::condition_variable changed;
    bool hasReturned = false;

    bool WaitForReturn(uint32_t milliseconds) {
        std::unique_lock locked(lock);
        return changed.wait_for(locked, std::chrono::milliseconds(milliseconds), [&] { return hasReturned; });
    }
};

Thread::Thread() = default;
Thread::~Thread() { Close(); }

bool Thread::Start(std::function<void()> procedure) {
    Close();
    const ref::StrongRef<Run> run = ref::Create<Run>();
    if (!run) return false;
    run->procedure = std::move(procedure);
    run->AddRef();
    if (const int error = pthread_create(&id_, nullptr, Enter, run.Get())) {
        run->Release();
        err::SetError(err::winErrorDomain, error == EAGAIN ? errors::noSystemResources : errors::fromErrno(error));
        return false;
    }
    run_ = run, isJoined_ = false;
    return true;
}

bool Thread::Start(void (*procedure)(void*), void* argument) {
    return Start([=] { procedure(argument); });
}

void* Thread::Enter(void* argument) {
    Run* const run = static_cast<Run*>(argument);
    std::exchange(run->procedure, nullptr)();
    {
        const std::lock_guard locked(run->lock);
        run->hasReturned = true;
    }
    run->changed.notify_all();
    run->Release();
    return nullptr;
}

Thread::WaitResult Thread::Wait(uint32_t milliseconds) {
    if (!run_) return err::SetError(err::winErrorDomain, errors::invalidHandle), Failed;
    if (isJoined_) return Ended;
    if (milliseconds != forever && !run_->WaitForReturn(milliseconds)) return Timeout;
    if (const int error = pthread_join(id_, nullptr))
        return err::SetError(err::winErrorDomain, errors::fromErrno(error)), Failed;
    isJoined_ = true;
    return Ended;
}

void Thread::Close() {
    if (run_ && !isJoined_) pthread_detach(id_);
    run_.Release();
}

}
