#include "system/message_loop.h"

#include "system/errors.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

#include <poll.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/timerfd.h>
#include <unistd.h>

namespace loop {
namespace {

using Clock = std::chrono::steady_clock;
using Id = uint64_t; // in the order in which things were posted or started

struct Call {
    Target target;
    Callback callback;
};

struct ArmedTimer {
    Target target;
    Callback callback;
    Clock::time_point due;
    Milliseconds period; // 0: once
};

struct WatchedSocket {
    Target target;
    Callback callback;
    int descriptor;
};

int valid(int descriptor) {
    if (descriptor < 0) throw errors::SystemError(errors::last(), "message loop");
    return descriptor;
}

timespec toTimespec(Clock::duration time) {
    const auto nanoseconds = std::chrono::duration_cast<std::chrono::nanoseconds>(time).count();
    return {time_t(nanoseconds / 1'000'000'000), long(nanoseconds % 1'000'000'000)};
}

bool isReadable(int descriptor) {
    pollfd entry{descriptor, POLLIN, 0};
    return poll(&entry, 1, 0) > 0;
}

// An event that stays readable from set() to clear().
class Signal {
public:
    ~Signal() { close(descriptor_); }
    void set() { eventfd_write(descriptor_, 1); }
    void clear() {
        eventfd_t value;
        eventfd_read(descriptor_, &value);
    }
    int descriptor() const { return descriptor_; }

private:
    int descriptor_ = valid(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK));
};

}

struct MessageLoop::State {
    State() {
        watch(callsWait_.descriptor());
        watch(alarm_);
    }
    ~State() {
        close(alarm_);
        close(everything_);
    }

    void addCall(Target target, Callback callback) {
        const std::lock_guard guard(mutex_);
        calls_[++lastId_] = {target, std::move(callback)};
        callsWait_.set();
        wake_.set();
    }

    Id addTimer(Target target, Callback callback, Milliseconds delay, Milliseconds period) {
        const std::lock_guard guard(mutex_);
        timers_[++lastId_] = {target, std::move(callback), Clock::now() + delay, period};
        setAlarm();
        return lastId_;
    }

    Id addSocket(Target target, Callback callback, int descriptor) {
        const std::lock_guard guard(mutex_);
        sockets_[++lastId_] = {target, std::move(callback), descriptor};
        watch(descriptor);
        return lastId_;
    }

    bool hasTimer(Id id) {
        const std::lock_guard guard(mutex_);
        return timers_.count(id) != 0;
    }

    void removeTimer(Id id) {
        // Callbacks are destroyed without the lock: what they own may stop timers itself.
        decltype(timers_)::node_type removed;
        const std::lock_guard guard(mutex_);
        removed = timers_.extract(id);
        setAlarm();
    }

    void removeSocket(Id id) {
        decltype(sockets_)::node_type removed;
        const std::lock_guard guard(mutex_);
        removed = sockets_.extract(id);
        if (removed) unwatch(removed.mapped().descriptor);
    }

    void removeAllOf(Target target) {
        std::vector<Callback> removed;
        const std::lock_guard guard(mutex_);
        const auto ofTarget = [&](auto& entry) {
            if (entry.second.target != target) return false;
            removed.push_back(std::move(entry.second.callback));
            return true;
        };
        std::erase_if(calls_, ofTarget);
        std::erase_if(timers_, ofTarget);
        std::vector<int> descriptors;
        for (const auto& [id, socket] : sockets_)
            if (socket.target == target) descriptors.push_back(socket.descriptor);
        std::erase_if(sockets_, ofTarget);
        for (const int descriptor : descriptors)
            unwatch(descriptor);
        if (calls_.empty()) callsWait_.clear();
        setAlarm();
    }

    // Dispatches what is due when it is called, for one target or for all, until `enough`. What comes due meanwhile is
    // left for the next round, so that no kind of work keeps another from running.
    bool round(std::optional<Target> only, const std::function<bool()>& enough = {}) {
        bool any = false;
        for (const Id id : due(only)) {
            const Callback callback = take(id);
            if (!callback) continue; // a callback before it dispatched or stopped it
            any = true;
            callback();
            if (enough && enough()) break;
        }
        return any;
    }

    // Sleeps until something may be due.
    void wait(std::optional<Target> only, Clock::time_point limit) {
        std::vector<pollfd> entries{{wake_.descriptor(), POLLIN, 0}};
        {
            const std::lock_guard guard(mutex_);
            for (const auto& [id, call] : calls_)
                if (concerns(only, call)) return;
            for (const auto& [id, timer] : timers_)
                if (concerns(only, timer)) limit = std::min(limit, timer.due);
            for (const auto& [id, socket] : sockets_)
                if (concerns(only, socket)) entries.push_back({socket.descriptor, POLLIN, 0});
        }
        const timespec left = toTimespec(std::max(limit - Clock::now(), Clock::duration::zero()));
        ppoll(entries.data(), entries.size(), limit == Clock::time_point::max() ? nullptr : &left, nullptr);
        wake_.clear();
    }

    void quit() {
        const std::lock_guard guard(mutex_);
        quit_ = true;
        wake_.set();
    }

    bool takeQuit() {
        const std::lock_guard guard(mutex_);
        return std::exchange(quit_, false);
    }

    int descriptor() const { return everything_; }

private:
    template <class Work> static bool concerns(std::optional<Target> only, const Work& work) {
        return !only || *only == work.target;
    }

    // Posted calls first, then timers by their time, then sockets.
    std::vector<Id> due(std::optional<Target> only) {
        const std::lock_guard guard(mutex_);
        std::vector<Id> result;
        for (const auto& [id, call] : calls_)
            if (concerns(only, call)) result.push_back(id);

        std::vector<std::pair<Clock::time_point, Id>> dueTimers;
        const auto now = Clock::now();
        for (const auto& [id, timer] : timers_)
            if (concerns(only, timer) && timer.due <= now) dueTimers.emplace_back(timer.due, id);
        std::sort(dueTimers.begin(), dueTimers.end());
        for (const auto& [time, id] : dueTimers)
            result.push_back(id);

        for (const auto& [id, socket] : sockets_)
            if (concerns(only, socket) && isReadable(socket.descriptor)) result.push_back(id);
        return result;
    }

    // What is to be called now for this call, timer or socket; empty when it isn't due any more.
    Callback take(Id id) {
        const std::lock_guard guard(mutex_);
        if (auto call = calls_.extract(id)) {
            if (calls_.empty()) callsWait_.clear();
            return std::move(call.mapped().callback);
        }
        if (const auto found = timers_.find(id); found != timers_.end()) {
            ArmedTimer& timer = found->second;
            const auto now = Clock::now();
            if (timer.due > now) return {};
            Callback callback = timer.callback;
            // Periods that were missed are not made up for.
            timer.due += timer.period;
            if (timer.due <= now) timer.due = now + timer.period;
            if (timer.period.count() == 0) timers_.erase(found);
            setAlarm();
            return callback;
        }
        const auto socket = sockets_.find(id);
        return socket != sockets_.end() && isReadable(socket->second.descriptor) ? socket->second.callback : Callback();
    }

    void setAlarm() {
        itimerspec alarm{};
        const auto first = std::min_element(timers_.begin(), timers_.end(),
                                            [](const auto& a, const auto& b) { return a.second.due < b.second.due; });
        if (first != timers_.end()) alarm.it_value = toTimespec(first->second.due.time_since_epoch());
        timerfd_settime(alarm_, TFD_TIMER_ABSTIME, &alarm, nullptr);
    }

    void watch(int descriptor) {
        epoll_event event{};
        event.events = EPOLLIN;
        event.data.fd = descriptor;
        epoll_ctl(everything_, EPOLL_CTL_ADD, descriptor, &event);
    }

    void unwatch(int descriptor) {
        const bool stillUsed = std::any_of(sockets_.begin(), sockets_.end(),
                                           [&](const auto& entry) { return entry.second.descriptor == descriptor; });
        if (!stillUsed) epoll_ctl(everything_, EPOLL_CTL_DEL, descriptor, nullptr);
    }

    std::mutex mutex_;
    Id lastId_ = 0;
    std::map<Id, Call> calls_;
    std::map<Id, ArmedTimer> timers_;
    std::map<Id, WatchedSocket> sockets_;
    bool quit_ = false;

    Signal wake_; // ends the loop's own sleep
    // What another loop watches: readable while calls wait, a timer is due or a socket is readable.
    Signal callsWait_;
    int alarm_ = valid(timerfd_create(CLOCK_MONOTONIC, TFD_CLOEXEC | TFD_NONBLOCK));
    int everything_ = valid(epoll_create1(EPOLL_CLOEXEC));
};

MessageLoop::MessageLoop() : state_(std::make_shared<State>()) {}
MessageLoop::~MessageLoop() = default;

MessageLoop& MessageLoop::current() {
    thread_local MessageLoop loop;
    return loop;
}

void MessageLoop::post(Target target, Callback call) { state_->addCall(target, std::move(call)); }
void MessageLoop::forget(Target target) { state_->removeAllOf(target); }

void MessageLoop::run() {
    while (true) {
        state_->round({});
        if (state_->takeQuit()) return;
        state_->wait({}, Clock::time_point::max());
    }
}

void MessageLoop::quit() { state_->quit(); }

bool MessageLoop::dispatchWaiting() { return state_->round({}); }

bool MessageLoop::waitFor(Target target, const std::function<bool()>& done, Milliseconds limit) {
    const auto start = Clock::now();
    const bool forever = limit > std::chrono::duration_cast<Milliseconds>(Clock::time_point::max() - start);
    const auto end = forever ? Clock::time_point::max() : start + limit;
    while (!done()) {
        const bool late = Clock::now() >= end;
        const bool any = state_->round(target, done);
        if (late) return done();
        if (!any) state_->wait(target, end);
    }
    return true;
}

int MessageLoop::descriptor() const { return state_->descriptor(); }

void Timer::startOnce(Milliseconds delay, Callback call) {
    stop();
    state_ = MessageLoop::current().state_;
    id_ = state_.lock()->addTimer(target_, std::move(call), delay, {});
}

void Timer::startRepeating(Milliseconds period, Callback call) {
    stop();
    state_ = MessageLoop::current().state_;
    period = std::max(period, Milliseconds(1));
    id_ = state_.lock()->addTimer(target_, std::move(call), period, period);
}

void Timer::stop() {
    if (const auto state = state_.lock()) state->removeTimer(id_);
    id_ = 0;
}

bool Timer::active() const {
    const auto state = state_.lock();
    return state && state->hasTimer(id_);
}

void SocketWatch::start(int descriptor, Callback readable) {
    stop();
    state_ = MessageLoop::current().state_;
    id_ = state_.lock()->addSocket(target_, std::move(readable), descriptor);
}

void SocketWatch::stop() {
    if (const auto state = state_.lock()) state->removeSocket(id_);
    id_ = 0;
}

}
