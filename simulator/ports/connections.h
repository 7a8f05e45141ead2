#pragma once
// The 255 connection records: connections over a network module outside the main processor. Their data is in the port
// objects of ports.h.

#include "simulator/device/events.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

class ConnectionModule;
class Device;
class PortObject;
struct Ports;

struct Connection {
    uint8_t number = 0;

    enum Protocol : uint8_t { datagrams, stream };
    uint8_t protocol = datagrams;
    std::vector<uint16_t> localPorts; // on which it accepts connections
    uint32_t targetAddress = 0;
    uint16_t targetPort = 0;
    enum AcceptMode : uint8_t { anybody, target, targetAddressOnly, anybody2 };
    uint8_t acceptMode = anybody;
    uint16_t timeout = 0; // ticks; 0: none
    // Kept for the application; they change nothing here.
    uint16_t optionA = 0;
    uint8_t optionB = 0, optionC = 0, optionD = 0;

    enum State : uint8_t { closed = 0, incoming = 1, opening = 2, established = 3, closing = 5 };
    uint8_t state = closed;
    uint8_t toldState = closed; // the last one that the application has an event for
    uint32_t startTime = 0;     // of the state, or of the timeout; in milliseconds
    uint32_t remoteAddress = 0;
    uint16_t remotePort = 0;
    uint8_t dataArmed = 1; // the event for data may be posted
};

// The network module. The simulated device has none, so nobody connects and nobody answers.
class ConnectionModule {
public:
    struct Arrival {
        uint32_t address = 0;
        uint16_t port = 0;
        std::string data;
    };

    virtual ~ConnectionModule() = default;
    virtual bool connect(const Connection&) { return false; } // asked again until it has succeeded
    virtual void close(const Connection&) {}
    virtual std::optional<Arrival> accept(uint8_t /*protocol*/, uint16_t /*localPort*/) { return std::nullopt; }
    virtual std::optional<Arrival> receive(const Connection&) { return std::nullopt; }
    virtual size_t send(const Connection&, std::span<const uint8_t>) { return 0; }
};

class Connections {
public:
    explicit Connections(Device& device);
    void connect(ConnectionModule& module) { module_ = &module; }

private:
    Connection& current();
    PortObject& data(const Connection& record);
    void changeState(Connection& record, uint8_t state);
    void open(Connection& record);
    void close(Connection& record);

    void serve(Connection& record);
    void accept(Connection& record);
    bool take(Connection& record, const ConnectionModule::Arrival& arrival);
    void exchangeData(Connection& record);
    uint32_t ticks(const Connection& record) const;

    void addSettings();
    void addState();
    void addData();
    void addEvents();
    template <class Handler> void add(uint32_t number, Handler handler);
    template <class Get> void get(uint32_t number, Get value);
    template <class Value> void property(uint32_t getter, uint32_t setter, Value Connection::* member, Value maximum);

    Device& device_;
    Ports& ports_;
    ConnectionModule none_;
    ConnectionModule* module_ = &none_;
    uint8_t moduleFlag_ = 0;
    std::array<Connection, 255> records_;
    size_t used_ = 0; // the records behind the first ones have nothing to do
};
