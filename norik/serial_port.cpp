#include "norik/serial_port.h"

#include "common/protocol/serial_frames.h"

#include <cerrno>

#include <fcntl.h>
#include <sys/file.h>
#include <termios.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

constexpr size_t mostWaiting = 4096;

// Two programs on one port would each get a part of the replies.
errors::Code takeLine(int descriptor) {
    termios mode;
    if (tcgetattr(descriptor, &mode) != 0) return errors::last();
    if (flock(descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) return errors::sharingViolation;
    cfmakeraw(&mode); // 8 bits without parity, and no byte has a meaning
    cfsetspeed(&mode, B115200);
    mode.c_cflag = (mode.c_cflag | CLOCAL | CREAD) & ~tcflag_t(CSTOPB | CRTSCTS);
    mode.c_iflag &= ~tcflag_t(IXOFF | IXANY);
    return tcsetattr(descriptor, TCSANOW, &mode) == 0 ? errors::success : errors::last();
}

int openLine(const std::string& path) {
    int descriptor = open(path.c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    errors::Code error = descriptor < 0 ? errors::last() : takeLine(descriptor);
    if (!error) return descriptor;
    if (descriptor >= 0) close(descriptor);
    throw errors::SystemError(error, path);
}

}

SerialPort::SerialPort(std::string_view path, BytesHandler arrived, LossHandler lost)
    : descriptor_(openLine(std::string(path))) {
    // The loop calls a copy of this function, which outlives a port that a handler destroys.
    watch_.start(descriptor_, [this, path = std::string(path), arrived = std::move(arrived), lost = std::move(lost)] {
        char bytes[4096];
        ssize_t size = read(descriptor_, bytes, sizeof bytes);
        if (size > 0) return arrived({bytes, size_t(size)});
        if (size < 0 && (errno == EAGAIN || errno == EINTR)) return;
        watch_.stop();
        lost(errors::SystemError(errors::notReady, path));
    });
}

SerialPort::~SerialPort() {
    watch_.stop();
    close(descriptor_);
}

void SerialPort::write(std::string_view bytes) {
    if (waiting_.size() > mostWaiting) return;
    waiting_ += bytes;
    writeWaiting();
}

// That a port has gone is noticed by reading.
void SerialPort::writeWaiting() {
    ssize_t size = ::write(descriptor_, waiting_.data(), waiting_.size());
    if (size >= 0)
        waiting_.erase(0, size_t(size));
    else if (errno != EAGAIN && errno != EINTR)
        waiting_.clear();
    if (!waiting_.empty()) writeAgain_.startOnce(20ms, [this] { writeWaiting(); });
}

namespace {

class FramedPort : public DevicePort {
public:
    FramedPort(std::string_view path, DatagramHandler arrived, LossHandler lost)
        : arrived_(std::move(arrived)),
          port_(path, [this](std::string_view bytes) { receive(bytes); }, std::move(lost)) {}
    ~FramedPort() override { loop::MessageLoop::current().forget(this); }

    void send(std::string_view request, const network::MacAddress&) override {
        port_.write(protocol::serialFrame(request));
    }

private:
    // Each message in a call of its own, because whoever hears one may close the port.
    void receive(std::string_view bytes) {
        for (std::string& message : reader_.read(bytes))
            loop::MessageLoop::current().post(this,
                                              [arrived = arrived_, message = std::move(message)] { arrived(message); });
    }

    DatagramHandler arrived_;
    protocol::FrameReader reader_;
    SerialPort port_;
};

std::unique_ptr<DevicePort> openFramedPort(std::string_view path, DatagramHandler arrived, LossHandler lost) {
    return std::make_unique<FramedPort>(path, std::move(arrived), std::move(lost));
}

}

DeviceLine serialLine() {
    return {
        .name = "Serial", .isPlace = [](std::string_view) { return true; }, .open = openFramedPort, .needsMac = true};
}
