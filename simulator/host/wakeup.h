#pragma once

#include <cstdint>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

// Waits for descriptors to become readable, or for another thread.
class Wakeup {
public:
    Wakeup() : event_(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}
    ~Wakeup() { close(event_); }
    Wakeup(const Wakeup&) = delete;

    void wake() { eventfd_write(event_, 1); }
    void wait(int descriptor, int milliseconds, int another = -1) { // -1: no descriptor
        pollfd waiting[] = {{event_, POLLIN, 0}, {descriptor, POLLIN, 0}, {another, POLLIN, 0}};
        poll(waiting, 3, milliseconds);
        eventfd_t count;
        if (waiting[0].revents) eventfd_read(event_, &count);
    }

private:
    int event_;
};
