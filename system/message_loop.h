#pragma once
// One queue for each thread: posted calls, timers and readable sockets. Nothing fires while the thread does not
// dispatch.

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>

namespace loop {

using Milliseconds = std::chrono::milliseconds;
using Callback = std::function<void()>;

// Whose work a call, timer or socket is: any address that tells one owner from another.
using Target = const void*;

class MessageLoop {
public:
    static MessageLoop& current(); // the calling thread's own, made on first use
    ~MessageLoop();

    // May be called from any thread. Posted calls run in their order.
    void post(Target target, Callback call);
    // Drops what is waiting for a target, so that it can be destroyed.
    void forget(Target target);

    void run();  // until quit()
    void quit(); // from any thread; ends the innermost run()
    // Dispatches what is due now and returns whether anything was.
    bool dispatchWaiting();
    // Dispatches only this target's work until `done` is true, which is asked after each piece of it; everything else
    // waits. False when the time ran out.
    bool waitFor(Target target, const std::function<bool()>& done, Milliseconds limit = Milliseconds::max());

    // Readable whenever something is due: another loop watches it and calls dispatchWaiting().
    int descriptor() const;

private:
    friend class Timer;
    friend class SocketWatch;
    MessageLoop();
    struct State;
    std::shared_ptr<State> state_;
};

// Calls back on the thread that started it. Starting again replaces what was armed; destroying stops it, also from its
// own callback.
class Timer {
public:
    explicit Timer(Target target = nullptr) : target_(target ? target : this) {}
    ~Timer() { stop(); }
    Timer(const Timer&) = delete;
    Timer& operator=(const Timer&) = delete;
    void startOnce(Milliseconds delay, Callback call);
    void startRepeating(Milliseconds period, Callback call);
    void stop();
    bool active() const; // until it was stopped or a single call is due

private:
    Target target_;
    std::weak_ptr<MessageLoop::State> state_;
    uint64_t id_ = 0;
};

// Calls back whenever the descriptor is readable.
class SocketWatch {
public:
    explicit SocketWatch(Target target = nullptr) : target_(target ? target : this) {}
    ~SocketWatch() { stop(); }
    SocketWatch(const SocketWatch&) = delete;
    SocketWatch& operator=(const SocketWatch&) = delete;
    void start(int descriptor, Callback readable);
    void stop();

private:
    Target target_;
    std::weak_ptr<MessageLoop::State> state_;
    uint64_t id_ = 0;
};

}
