#pragma once
// Serial ports for tests, and a device at the other end of one.

#include "common/protocol/messages.h"
#include "common/protocol/serial_frames.h"
#include "system/bytes.h"

#include <atomic>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <poll.h>
#include <termios.h>
#include <unistd.h>

// A program opens path() as a serial port; the test is at the far end of the cable.
class PseudoTerminal {
public:
    PseudoTerminal() : far_(posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC)) {
        char name[64] = "";
        unlockpt(far_);
        ptsname_r(far_, name, sizeof name);
        path_ = name;
        near_ = open(name, O_RDWR | O_NOCTTY | O_CLOEXEC); // the line outlasts those who use it
        termios mode = settings();
        mode.c_lflag &= ~tcflag_t(ECHO); // a port that nobody has opened says nothing
        tcsetattr(near_, TCSANOW, &mode);
    }
    ~PseudoTerminal() { unplug(); }
    PseudoTerminal(const PseudoTerminal&) = delete;
    PseudoTerminal& operator=(const PseudoTerminal&) = delete;

    const std::string& path() const { return path_; }
    int descriptor() const { return far_; }
    termios settings() const {
        termios mode{};
        tcgetattr(near_, &mode);
        return mode;
    }

    std::string read(int milliseconds = 0) { // what has come, or comes first within that time
        pollfd waiting{far_, POLLIN, 0};
        poll(&waiting, 1, milliseconds);
        char bytes[4096];
        return std::string(bytes, size_t(std::max<ssize_t>(::read(far_, bytes, sizeof bytes), 0)));
    }
    bool write(std::string_view bytes) { return ::write(far_, bytes.data(), bytes.size()) == ssize_t(bytes.size()); }
    void unplug() {
        if (far_ < 0) return;
        close(std::exchange(near_, -1));
        close(std::exchange(far_, -1));
    }

private:
    int far_, near_;
    std::string path_;
};

// A serial port with a simulator or a scripted device at its end: a thread passes the messages to its UDP port and
// back. Destroying it unplugs the port.
class SerialRelay {
public:
    // One frame in `damagedOneIn` of each direction is damaged; 0: none.
    explicit SerialRelay(uint16_t port = protocol::devicePort, unsigned damagedOneIn = 0)
        : device_{network::loopbackAddress, port}, damagedOneIn_(damagedOneIn) {}

    const std::string& path() const { return terminal_.path(); }
    unsigned damagedFrames() const { return damaged_; }

private:
    void run(std::stop_token stop) {
        protocol::FrameReader reader;
        unsigned requests = 0, replies = 0;
        while (!stop.stop_requested()) {
            pollfd waiting[] = {{terminal_.descriptor(), POLLIN, 0}, {socket_.descriptor(), POLLIN, 0}};
            poll(waiting, 2, 10);
            for (const std::string& request : reader.read(terminal_.read()))
                if (!isDamaged(++requests)) socket_.send(bytesOf(request), device_); // a device drops a damaged one

            std::array<uint8_t, protocol::longestMessage> reply;
            network::Address from;
            auto size = socket_.receive(reply, from);
            if (!size) continue;
            std::string frame = protocol::serialFrame(textOf(std::span(reply).first(*size)));
            constexpr size_t statusLetter = 26; // "A" becomes "C": a refusal for whoever believes it
            if (isDamaged(++replies)) frame.at(statusLetter) ^= 2;
            terminal_.write(frame);
        }
    }
    bool isDamaged(unsigned frame) { return damagedOneIn_ && frame % damagedOneIn_ == 0 && ++damaged_; }

    PseudoTerminal terminal_;
    network::UdpSocket socket_{{network::loopbackAddress, 0}};
    const network::Address device_;
    const unsigned damagedOneIn_;
    std::atomic<unsigned> damaged_ = 0;
    std::jthread thread_{[this](std::stop_token stop) { run(stop); }};
};
