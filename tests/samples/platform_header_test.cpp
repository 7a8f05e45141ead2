// What simulator.kph promises to applications and what the device does agree.

// With sanitizers GCC 12 takes members of std::regex for uninitialized.
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"

#include "system/files.h"
#include "testing/devices/test_device.h"
#include "testing/files/locations.h"

#include <gmock/gmock.h>
#include <regex>
#include <set>

namespace {

struct Argument {
    bool isReference;
    uint32_t size;
};

struct Declaration {
    std::string text; // "Syscall(520) left(ByRef text As String, count As Byte) As String"
    uint32_t number;
    std::vector<Argument> arguments;
    std::string result; // a type's name
};

uint32_t sizeOf(const std::string& type) {
    static const std::map<std::string, uint32_t> sizes{
        {"Word", 2}, {"Short", 2}, {"Dword", 4}, {"Long", 4}, {"Real", 4}};
    auto size = sizes.find(type);
    return size == sizes.end() ? 1 : size->second; // Byte, Boolean, enumerations
}

const std::string& header() {
    static const std::string text = files::readText(sourcePath("platforms/simulator/simulator.kph"));
    return text;
}

// Every place where the pattern fits; they refer to the text.
std::vector<std::smatch> matches(const std::string& text, const std::regex& pattern) {
    return {std::sregex_iterator(text.begin(), text.end(), pattern), {}};
}

std::vector<Declaration> declarations() {
    const std::regex callPattern(R"(Syscall\((\d+)\)(?: ([!\w.]+)(?=\())?(?:\(([^)]*)\))?(?: As (\w+))?)");
    const std::regex argumentPattern(R"((ByRef )?\w+(?: As (\w+))?)");
    std::vector<Declaration> all;
    for (auto& call : matches(header(), callPattern)) {
        Declaration declaration{call.str(), uint32_t(std::stoul(call[1])), {}, call[4]};
        std::string arguments = call[3];
        for (auto& argument : matches(arguments, argumentPattern))
            declaration.arguments.push_back({argument[1].matched, argument[1].matched ? 4 : sizeOf(argument[2])});
        all.push_back(declaration);
    }
    return all;
}

constexpr uint32_t halt = 69, doEvents = 135; // the machine's own calls

TEST(PlatformHeader, DeclaresEverythingThatTheDeviceOffers) {
    std::multiset<uint32_t> declared, offered{halt, doEvents};
    for (const Declaration& declaration : declarations())
        declared.insert(declaration.number);
    declared.insert({183, 515}); // no application calls these
    TestDevice device;
    for (uint32_t number = 0; number < SyscallTable::size; ++number)
        if (device.syscalls.has(number)) offered.insert(number);
    std::vector<uint32_t> different;
    std::ranges::set_symmetric_difference(declared, offered, std::back_inserter(different));
    EXPECT_THAT(different, testing::IsEmpty());
}

TEST(PlatformHeader, DeclaresEveryEventThatTheDevicePosts) {
    std::set<int> declared;
    for (auto& event : matches(header(), std::regex(R"(\nEvent\((\d+)\))")))
        declared.insert(std::stoi(event[1]));
    std::set<int> posted;
    const std::set<int> unused{14, 23, 28, 29, 30};
    for (int code = eventStart; code <= eventButtonPressed; ++code)
        if (code != eventDoEventsEnd && !unused.count(code)) posted.insert(code);
    EXPECT_EQ(declared, posted);
}

// One device serves all calls of a test: under the sanitizers its megabytes of storage take long to make.
class PlatformCalls : public testing::Test {
protected:
    // Its application's constants all begin with the layout of an array of one byte.
    PlatformCalls() {
        TestImage image{.code = {pcode::RET}, .constants = {4, 1, 0, 3, 0, 0, 0, 0, 1, 0}};
        image.constants.resize(5000);
        device.startWith(image);
    }
    TestDevice device;
};

// Calls it with zeros and empty variables. Behind the arguments lies the result's address, and then only one that leads
// nowhere.
uint8_t call(TestDevice& device, const Declaration& declaration, uint32_t result) {
    uint32_t place = 0;
    for (uint32_t byte = 0; byte < 64; ++byte)
        device.memory.write(byte, uint8_t(0xFF));
    for (const Argument& argument : declaration.arguments) {
        if (argument.isReference)
            device.memory.write(place, device.variable(64));
        else
            for (uint32_t byte = 0; byte < argument.size; ++byte)
                device.memory.write(place + byte, uint8_t(0));
        place += argument.size;
    }
    if (!declaration.result.empty()) device.memory.write(place, result);
    return device.machine.DispatchSyscall(declaration.number);
}

TEST_F(PlatformCalls, HaveArgumentsAndResultsWhereTheDeviceLooks) {
    for (const Declaration& declaration : declarations()) {
        if (declaration.number == doEvents) continue;
        constexpr uint32_t neighbour = 0xA5A5A5A5;
        uint32_t result = device.variable(16);
        device.memory.write(result, uint16_t(0x0A09)); // a string of 9 characters with room for 10
        uint32_t behind = result + (declaration.result == "String" ? 12 : sizeOf(declaration.result));
        device.memory.write(behind, neighbour);
        auto untouched = device.memory.read<uint16_t>(result);
        uint8_t status = call(device, declaration, result);
        EXPECT_NE(status, statusOutOfRange) << declaration.text;
        if (declaration.result.empty() || status == statusDivisionByZero) continue;
        EXPECT_EQ(device.memory.read<uint32_t>(behind), neighbour) << declaration.text;
        EXPECT_NE(device.memory.read<uint16_t>(result), untouched) << declaration.text;
    }
}

// A result that is declared wider than the device writes it would keep old bytes.
TEST_F(PlatformCalls, DeclareNoResultWiderThanTheDeviceWritesIt) {
    for (const Declaration& declaration : declarations()) {
        if (declaration.result.empty() || declaration.result == "String") continue;
        uint32_t last = sizeOf(declaration.result) - 1;
        std::set<uint8_t> lastBytes;
        for (uint8_t before : {0x00, 0xFF}) {
            uint32_t result = device.variable(4);
            device.memory.write(result + last, before);
            if (call(device, declaration, result) == statusDivisionByZero) break;
            lastBytes.insert(device.memory.read<uint8_t>(result + last));
        }
        EXPECT_LE(lastBytes.size(), 1u) << declaration.text;
    }
}

}
