#pragma once
// Serial ports: 115,200 baud, 8 bits, no parity, one stop bit, no flow control.

#include "common/device/port.h"
#include "system/message_loop.h"

#include <string>

// An open port, for one user at a time. It never waits, and either handler may destroy it.
class SerialPort {
public:
    using BytesHandler = std::function<void(std::string_view bytes)>;

    SerialPort(std::string_view path, BytesHandler arrived, LossHandler lost); // throws a SystemError
    ~SerialPort();

    void write(std::string_view bytes); // all of them; none when much is still waiting for the line

private:
    void writeWaiting();

    int descriptor_;
    std::string waiting_;
    loop::Timer writeAgain_;
    loop::SocketWatch watch_;
};

DeviceLine serialLine(); // to the debug port of a device, which gets its messages in frames
