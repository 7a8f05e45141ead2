#pragma once
// The four serial ports. Their data is in the port objects of ports.h.

#include "simulator/ports/ports.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>

class Device;
class SerialLine;

struct SerialPort {
    uint8_t enabled = 0;
    enum Mode : uint8_t { bytes, bits, bits2 };
    uint8_t mode = bytes; // bits arrive as bytes of 0 and 1, the highest bit first

    // For the line; what they mean is the line's matter.
    uint8_t settingA = 1, settingB = 0, settingC = 0, settingD = 12, settingE = 0, settingF = 0;
    uint8_t firstLine = 0, secondLine = 0;
    uint8_t noteA = 0, noteB = 0; // for the application's own use

    enum EscapeMode : uint8_t { noEscape, threeAfterPause, single };
    uint8_t escapeMode = noEscape; // how the other side closes the port
    uint8_t escapeCharacter = 1;
    uint8_t receiveGap = 0; // silence before the application hears of data, in 10 ms
    uint8_t closesAfterGap = 0;

    // Events that may be posted. A room event that its own handler has asked for waits with 2 until that has ended.
    uint8_t escapeArmed = 0, dataArmed = 0, overflowArmed = 0, roomArmed = 0;

    uint8_t escapes = 0;              // characters held back, which may become an escape
    std::optional<uint32_t> lastByte; // when it came, in milliseconds
    SerialLine* line = nullptr;
};

// What a port leads to. Nothing is connected to a simulated one, so it never opens.
class SerialLine {
public:
    virtual ~SerialLine() = default;
    virtual bool open(const SerialPort&) { return false; }
    virtual std::string receive() { return {}; } // what has come since the last time
    virtual size_t send(std::span<const uint8_t>) { return 0; }
};

class SerialPorts {
public:
    explicit SerialPorts(Device& device);
    void connect(uint8_t port, SerialLine& line) { ports_[port].line = &line; }

private:
    SerialPort& current();
    size_t number(const SerialPort& port) const;
    PortObject& data(const SerialPort& port);
    bool raise(const SerialPort& port, uint8_t& armed, uint8_t code);

    void enable(bool on);
    void serve(SerialPort& port);
    void receive(SerialPort& port);
    std::string withoutEscape(SerialPort& port, std::string_view arrived);
    bool carriesPpp(const SerialPort& port) const;
    bool silenceIsOver(const SerialPort& port) const;

    void addProperties();
    void addData();
    void addEvents();

    Device& device_;
    std::array<PortObject, 4>& data_;
    SerialLine openEnd_;
    std::array<SerialPort, 4> ports_;
};
