#pragma once
// A device for tests: its storage lies in memory, its network is a list of packets. Tests call its system calls through
// data memory, as an application does:
//
//     TestDevice device;
//     auto result = device.stringVariable("", 10);
//     device.call(520, device.stringVariable("hello"), uint8_t(2), result);
//     EXPECT_EQ(device.memory.string(result), "he");
//
// Arguments take 1, 2 or 4 bytes by their type; data addresses are uint32_t.

#include "simulator/device/device.h"
#include "testing/devices/test_image.h"

#include <deque>
#include <map>
#include <string>
#include <vector>

struct TestPacket {
    std::vector<uint8_t> bytes;
    network::Address address; // where it comes from or goes to
};

class TestTransport : public Transport {
public:
    bool raw = false;
    std::deque<TestPacket> arriving;
    std::vector<TestPacket> sent;
    std::atomic<size_t> sentCount = 0; // for tests with threads

    bool open() override { return true; }
    bool isUp() override { return true; }
    bool isRaw() const override { return raw; }
    network::MacAddress macAddress() override { return {0, 1, 2, 3, 4, 5}; }
    std::optional<size_t> receive(std::span<uint8_t> buffer, network::Address& from) override {
        if (arriving.empty()) return std::nullopt;
        TestPacket packet = std::move(arriving.front());
        arriving.pop_front();
        from = packet.address;
        size_t count = std::min(buffer.size(), packet.bytes.size());
        std::copy_n(packet.bytes.begin(), count, buffer.begin());
        return count;
    }
    bool send(std::span<const uint8_t> packet, network::Address to) override {
        sent.push_back({{packet.begin(), packet.end()}, to});
        ++sentCount;
        return true;
    }
    void wait(int milliseconds) override { signal_.wait(milliseconds); }
    void wake() override { signal_.notify(); }

private:
    Signal signal_;
};

class TestHost : public DeviceHost {
public:
    std::map<std::string, std::vector<uint8_t>, std::less<>> files{{"eeprom", std::vector<uint8_t>(2048, 0xFF)},
                                                                   {"flash", std::vector<uint8_t>(0x100000, 0xFF)},
                                                                   {"fd", std::vector<uint8_t>(4096 * 264, 0xFF)}};
    int writesUntilPowerCut = -1; // that many writes still succeed
    std::vector<std::string> messages;
    TestTransport network;
    Transport* otherNetwork = nullptr; // in its place
    bool sounding = false;
    std::vector<RestartCause> restarts;

    size_t ReadBackingFile(std::string_view name, uint32_t offset, std::span<uint8_t> bytes) override {
        auto file = files.find(name);
        if (file == files.end() || offset > file->second.size()) return 0;
        size_t count = std::min(bytes.size(), file->second.size() - offset);
        std::copy_n(file->second.begin() + offset, count, bytes.begin());
        return count;
    }
    size_t WriteBackingFile(std::string_view name, uint32_t offset, std::span<const uint8_t> bytes) override {
        if (writesUntilPowerCut == 0) return 0;
        if (writesUntilPowerCut > 0) --writesUntilPowerCut;
        auto& file = files[std::string(name)];
        if (file.size() < offset + bytes.size()) file.resize(offset + bytes.size());
        std::copy(bytes.begin(), bytes.end(), file.begin() + offset);
        return bytes.size();
    }
    void LogMessage(std::string_view message) override { messages.emplace_back(message); }
    Transport& transport() override { return otherNetwork ? *otherNetwork : network; }
    std::string serialNumber() override { return "0123456789ABCDEF0123456789ABCDEF"; }
    void sound(bool on) override { sounding = on; }
    void restart(RestartCause cause) override { restarts.push_back(cause); }
};

class TestDevice : private TestHost, public Device {
public:
    TestDevice() : Device(static_cast<DeviceHost&>(*this)) {}
    TestHost& testHost() { return *this; }

    // Puts an application into the flash and switches the device on.
    void startWith(const std::vector<uint8_t>& image) {
        std::ranges::copy(image, files.at("flash").begin() + Storage::applicationStart);
        start();
    }
    void startWith(const TestImage& image) { startWith(image.build()); }
    // Lets the device work until nothing is left to do; ticks only as many as are asked for.
    void settle(int ticks = 0) {
        do {
            if (ticks) tick();
            while (pass() || machine.cycle()) {
            }
        } while (ticks-- > 1);
    }

    // Room in data memory that the arguments of calls don't reach.
    uint32_t variable(uint32_t size) {
        uint32_t address = nextVariable_;
        nextVariable_ += size;
        return address;
    }
    uint32_t stringVariable(std::string_view text, uint8_t capacity) {
        uint32_t address = variable(2u + capacity);
        memory.write(address, uint16_t(capacity << 8));
        memory.setString(address, text);
        return address;
    }
    uint32_t stringVariable(std::string_view text) { return stringVariable(text, uint8_t(text.size())); }
    template <class T> uint32_t valueVariable(T value) {
        uint32_t address = variable(sizeof value);
        memory.write(address, value);
        return address;
    }

    // Returns the call's status.
    template <class... Arguments> uint8_t call(uint32_t number, Arguments... arguments) {
        [[maybe_unused]] uint32_t position = 0; // by a call without arguments
        ((memory.write(position, arguments), position += sizeof arguments), ...);
        return machine.DispatchSyscall(number);
    }
    // For calls whose only result is a value: its address follows the arguments.
    template <class Result, class... Arguments> Result result(uint32_t number, Arguments... arguments) {
        uint32_t place = valueVariable(Result());
        call(number, arguments..., place);
        return memory.read<Result>(place);
    }
    template <class... Arguments> std::string text(uint32_t number, Arguments... arguments) {
        uint32_t place = stringVariable("", 255);
        call(number, arguments..., place);
        return memory.string(place);
    }

private:
    uint32_t nextVariable_ = 0x100;
};
