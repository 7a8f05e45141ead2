#include "simulator/device/monitor.h"

#include "simulator/device/device.h"
#include "simulator/device/identity.h"
#include "system/bytes.h"
#include "system/host.h"
#include "system/text.h"

#include <algorithm>
#include <charconv>
#include <openssl/crypto.h>
#include <vector>

using namespace protocol;

namespace {

constexpr size_t keptAnswers = 256, mostChallenges = 16;
constexpr uint16_t answerTime = 10, debuggerTime = 10, loginTime = 240, challengeTime = 120; // half-seconds
constexpr uint8_t darkTime = 100;                                                            // ticks

// stor.read, stor.write and sys.reboot are no properties, and would lead around the password.
constexpr uint32_t forApplicationsOnly[] = {58, 59, 70};

// The whole text as one number; none when it holds anything else, or is too large.
std::optional<uint32_t> parseNumber(std::string_view text, int base) {
    uint32_t value = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, base);
    bool whole = !text.empty() && error == std::errc() && end == text.data() + text.size();
    return whole ? std::optional(value) : std::nullopt;
}
std::optional<uint32_t> parseHex(std::string_view text) { return parseNumber(text, 16); }

// "0012,0034"; none when one of them is no number.
std::optional<std::vector<uint32_t>> parseList(std::string_view text) {
    std::vector<uint32_t> values;
    if (text.empty()) return values;
    for (const std::string& part : text::split(text, ',')) {
        auto value = parseHex(part);
        if (!value) return std::nullopt;
        values.push_back(*value);
    }
    return values;
}

std::optional<std::vector<uint32_t>> parseBreakpoints(std::string_view text) {
    constexpr size_t most = 16;
    auto addresses = parseList(text);
    if (addresses && addresses->size() > most) addresses->resize(most);
    return addresses;
}

std::optional<std::string> parseHexBytes(std::string_view digits) {
    std::string bytes;
    if (digits.size() % 2) return std::nullopt;
    for (size_t i = 0; i < digits.size(); i += 2) {
        auto byte = parseHex(digits.substr(i, 2));
        if (!byte) return std::nullopt;
        bytes += char(*byte);
    }
    return bytes;
}

uint16_t bigEndian(std::string_view bytes) { return uint16_t(uint8_t(bytes[0]) << 8 | uint8_t(bytes[1])); }

// Everything before the separator; the text keeps what follows it. Without separator it is all.
std::string_view takeUntil(std::string_view& text, char separator) {
    size_t end = text.find(separator);
    std::string_view part = text.substr(0, end);
    text = end == text.npos ? std::string_view() : text.substr(end + 1);
    return part;
}

uint64_t nameOf(const std::string& datagram, const Monitor::Sender& sender) {
    const std::string from =
        text::format("%s %s:%d ", macText(sender.mac), network::ipText(sender.address.ip), sender.address.port);
    return std::hash<std::string>()(from + datagram);
}

std::string letter(Status status) { return std::string(1, status); }
const std::string done = letter(accepted), malformed = letter(commandError);

}

void Monitor::start() { passwordSet_ = !storedPassword(device_.storage).empty(); }

void Monitor::halfSecond() {
    if (loginTime_ && !--loginTime_) loggedIn_.reset();
    if (controllerTime_) --controllerTime_;
    std::erase_if(challenges_, [](Challenge& challenge) { return !--challenge.timeLeft; });
}

MachineState Monitor::machineState() const {
    MachineState state = device_.machine.state();
    state.applicationMissing = device_.applicationMissing;
    state.ticks = device_.runningTicks;
    return state;
}

std::string Monitor::machineReport() const {
    return controller_ ? formatReply(device_.macAddress, formatState(Status::machineReport, machineState())) : "";
}

std::string Monitor::ProcessCommand(std::string_view datagram, const Sender& sender) {
    datagram = datagram.substr(0, longestCommand);
    auto request = parseRequest(datagram);
    if (!request) return datagram.empty() || addressedBefore_ ? formatReply(device_.macAddress, malformed) : "";
    bool addressed = addressedBefore_ = request->address == device_.macAddress;
    if (addressed) noteDebugger(request->command, sender);
    if (!addressed && !request->command.starts_with('?')) return "";

    // What is not answered in time is sent again: it gets its answer again, and nothing else happens.
    std::string_view command = request->command;
    bool isFresh = !request->tag || command == "PC" || command == "X" || command.starts_with("GM");
    Answer reply = isFresh ? answer(command, sender) : answerOnce(std::string(datagram), request->command, sender);
    if (reply.text.empty() && !reply.isState) return "";
    return formatReply(device_.macAddress, reply.isState ? formatState(accepted, machineState()) : reply.text,
                       request->tag);
}

// Many ask how the machine is, but only who gives it orders waits for its stop. A debugger asks every two seconds; when
// it has gone, the next one to ask takes its place.
void Monitor::noteDebugger(std::string_view command, const Sender& sender) {
    constexpr std::string_view orders[] = {"CB", "PB", "PO", "PR", "PS"};
    const bool isOrder = std::ranges::find(orders, command.substr(0, 2)) != std::end(orders);
    if (!isOrder && controllerTime_ && controller_ != sender) return;
    controller_ = sender;
    controllerTime_ = debuggerTime;
}

const Monitor::Answer& Monitor::answerOnce(const std::string& datagram, const std::string& command,
                                           const Sender& sender) {
    uint32_t now = device_.halfSeconds;
    auto known = std::ranges::find_if(answered_, [&](const Answered& old) {
        return old.datagram == datagram && old.sender == sender && now - old.time < answerTime;
    });
    if (known != answered_.end()) {
        known->time = now;
        return known->answer;
    }
    const bool hasRestarted = now < answerTime && restartRequest == nameOf(datagram, sender);
    if (answered_.size() == keptAnswers) answered_.pop_front();
    answered_.push_back(
        {datagram, sender, hasRestarted ? Answer{done, command[0] == 'E'} : answer(command, sender), now});
    if (restartWanted_) restartRequest = nameOf(datagram, sender);
    return answered_.back().answer;
}

Monitor::Answer Monitor::answer(std::string_view command, const Sender& sender) {
    if (command.empty()) return {malformed};
    for (std::string_view debugging : {"CB", "GM", "GP", "PB", "PC", "PO", "PR", "PS"})
        if (command.starts_with(debugging))
            return device_.machine.debugMode() ? debugCommand(command) : Answer{letter(notDebugging)};
    switch (command[0]) {
    case '?': return {done};
    case 'B': device_.dark = darkTime; return {done};
    case 'X': return version();
    default:
        bool known = std::string_view("DEHKLMNQSTY").find(command[0]) != std::string_view::npos;
        return known ? administrativeCommand(command, sender) : Answer{malformed};
    }
}

Monitor::Answer Monitor::version() const {
    std::string text = done + std::string(Device::version) + "/";
    if (!device_.applicationMissing) text += device_.image.buildId + "/" + device_.image.projectName;
    return {text};
}

// Debug commands.

Monitor::Answer Monitor::debugCommand(std::string_view command) {
    const Answer state{{}, true};
    Machine& machine = device_.machine;
    std::string_view name = command.substr(0, 2), arguments = command.substr(2);
    if (name == "PC") return state;
    if (name == "GM") return readMemory(arguments);
    if (name == "GP") return property(arguments, true);
    if (name == "PR") return runCommand(arguments, false);
    if (name == "PO") return runCommand(arguments, true);
    if (name == "CB") {
        auto breakpoints = parseBreakpoints(arguments);
        if (!breakpoints) return {malformed};
        machine.setBreakpoints(*breakpoints);
        return state;
    }
    if (name == "PB") {
        machine.pause();
        device_.WaitForMachine([&] { return machine.hasStopped(); });
        return state;
    }
    // PS: a single instruction.
    if (machine.runRequested() || !machine.inHandler()) return state;
    device_.runningTicks = 0;
    machine.stepInstruction();
    device_.WaitForMachine([&] { return machine.hasStopped(); });
    return state;
}

// Run "0102+0012,0034" to an address, or step "0200-c,3f+0012" out of a range of code, with a list of breakpoints.
Monitor::Answer Monitor::runCommand(std::string_view arguments, bool step) {
    Machine::RunCommand command;
    bool hasBreakpoints = arguments.find('+') != arguments.npos;
    std::string_view place = takeUntil(arguments, '+');
    if (hasBreakpoints) {
        command.breakpoints = parseBreakpoints(arguments);
        if (!command.breakpoints) return {malformed};
    }
    if (step && !place.empty()) {
        std::string_view range = takeUntil(place, ',');
        auto start = parseHex(takeUntil(range, '-'));
        auto length = range.empty() ? 1 : parseHex(range);
        auto depth = place.empty() ? 0 : parseHex(place);
        if (!start || !length || !depth) return {malformed};
        command.step = {.start = *start, .length = *length};
        if (!place.empty()) command.step->depth = uint8_t(*depth);
    } else if (!place.empty()) {
        command.runTo = parseHex(place);
        if (!command.runTo) return {malformed};
    }
    if (!device_.machine.runRequested()) {
        device_.runningTicks = 0;
        device_.machine.run(std::move(command));
    }
    return {{}, true};
}

Monitor::Answer Monitor::property(std::string_view number, bool get) {
    auto syscall = parseNumber(number, 10);
    if (!syscall || std::ranges::count(forApplicationsOnly, *syscall)) return {malformed};
    Machine& machine = device_.machine;
    if (!machine.runRequested()) {
        machine.accessProperty(*syscall, get ? Machine::PropertyAccess::get : Machine::PropertyAccess::set);
        device_.WaitForMachine([&] { return machine.propertyDone(); });
    }
    return {{}, true};
}

Monitor::Answer Monitor::readMemory(std::string_view arguments) const {
    auto address = parseHex(takeUntil(arguments, ','));
    auto count = arguments.empty() ? 1 : parseHex(arguments);
    if (!address || !count) return {malformed};
    std::vector<uint8_t> bytes;
    if (!device_.machine.runRequested())
        for (uint32_t i = 0; i < std::clamp(*count, 1u, longestMemoryRequest); ++i)
            bytes.push_back(device_.memory.contains(*address, i + 1) ? device_.memory.read<uint8_t>(*address + i) : 0);
    return {formatMemory(machineState(), *address, bytes)};
}

// Administrative commands: the machine stands still for them.

Monitor::Answer Monitor::administrativeCommand(std::string_view command, const Sender& sender) {
    bool needsLogin = passwordSet_ && !device_.panel.mdButton && command[0] != 'S' && command[0] != 'Y';
    bool isHost = loggedIn_ && loggedIn_->isSameHost(sender);
    if (needsLogin && command[0] == 'L' && loggedIn_ && !isHost) return {letter(busy)};
    if (needsLogin && command[0] != 'L' && !isHost) return {letter(denied)};
    if (isHost) loginTime_ = loginTime;
    const bool isUpload = std::string_view("DMT").find(command[0]) != std::string_view::npos;
    if (isUpload && uploader_ && uploader_ != sender) return {letter(busy)};

    Machine& machine = device_.machine;
    machine.hold();
    if (!device_.WaitForMachine([&] { return machine.isStill(); })) return {}; // the next device will hear it again
    Answer reply = administer(command, sender);
    if (!restartWanted_ && device_.canRunApplication()) machine.release();
    return reply;
}

Monitor::Answer Monitor::administer(std::string_view command, const Sender& sender) {
    std::string_view arguments = command.substr(1);
    switch (command[0]) {
    case 'D': return writeBlock(arguments);
    case 'E': restartWanted_ = true; return {{}, true};
    case 'H': return setMacAddress(arguments);
    case 'K': return setPassword(arguments, sender);
    case 'L': return login(arguments, sender);
    case 'M': return skipBlocks(arguments);
    case 'Q':
        uploader_ = sender;
        nextBlock_ = 0;
        firmwareUpload_ = arguments == "F";
        return {done};
    case 'S': return device_.machine.debugMode() ? setState(arguments) : Answer{letter(notDebugging)};
    case 'T': return finishUpload();
    case 'Y': return challenge(sender);
    default: return {done}; // N
    }
}

// "A0000002a" sets a register, "M0100,01,ff" bytes of memory, "R110" a property.
Monitor::Answer Monitor::setState(std::string_view command) {
    if (command.empty()) return {malformed};
    char target = command[0];
    std::string_view arguments = command.substr(1);
    pcode::Registers& registers = device_.machine.registers;
    if (target == 'R') return property(arguments, false);
    if (target == 'M') {
        auto address = parseHex(takeUntil(arguments, ','));
        auto bytes = parseList(arguments);
        if (!address || !bytes || bytes->size() > longestMemoryRequest) return {malformed};
        for (uint32_t i = 0; i < bytes->size() && device_.memory.contains(*address, i + 1); ++i)
            device_.memory.write(*address + i, uint8_t((*bytes)[i]));
        return {{}, true};
    }
    auto value = parseHex(arguments);
    if (!value) return {malformed};
    switch (target) {
    case 'A': registers.a = *value; break;
    case 'B': registers.b = *value; break;
    case 'F': registers.flags = *value & 7; break;
    case 'P': registers.pc = *value & 0xFFFFFF; break;
    case 'S': registers.callDepth = uint8_t(*value); break;
    default: return {malformed};
    }
    return {{}, true};
}

// Login and identity.

Monitor::Answer Monitor::challenge(const Sender& sender) {
    std::array<uint8_t, 8> bytes;
    Host::current().randomBytes(bytes);
    std::erase_if(challenges_, [&](const Challenge& old) { return old.sender == sender; });
    if (challenges_.size() == mostChallenges) challenges_.pop_front();
    std::string text;
    for (uint8_t byte : bytes)
        text += text::format("%02X", byte);
    challenges_.push_back({sender, text, challengeTime});
    return {done + text};
}

Monitor::Answer Monitor::login(std::string_view digest, const Sender& sender) {
    if (digest.size() != 32 || !parseHexBytes(digest)) return {malformed};
    if (passwordSet_) {
        const auto own = std::ranges::find(challenges_, sender, &Challenge::sender);
        if (own == challenges_.end()) return {letter(denied)};
        std::string expected = loginText(bytesOf(storedPassword(device_.storage)), own->text);
        challenges_.erase(own);
        if (CRYPTO_memcmp(text::lower(digest).data(), expected.data(), expected.size())) return {letter(denied)};
    }
    loggedIn_ = sender;
    loginTime_ = loginTime;
    return {done};
}

Monitor::Answer Monitor::setMacAddress(std::string_view text) {
    auto mac = parseMacAddress(text);
    if (!mac) return {malformed};
    return {storeMacAddress(device_.storage, *mac) ? done : letter(failed)};
}

// Whoever logged in with the old one, or while there was none, has to do it again.
Monitor::Answer Monitor::setPassword(std::string_view digits, const Sender& sender) {
    auto password = parseHexBytes(digits);
    if (!password || password->size() > longestPassword) return {malformed};
    if (!storePassword(device_.storage, *password)) return {letter(failed)};
    passwordSet_ = !password->empty();
    if (loggedIn_ && !loggedIn_->isSameHost(sender)) loggedIn_.reset();
    return {done};
}

// Uploads: "Q", then for each 128 bytes "D", or "M" for blocks that the device keeps, then "T". Block commands begin
// with the block's number, and their replies end with it. What comes late, from before a restart, has no effect.

Monitor::Answer Monitor::writeBlock(std::string_view data) {
    if (data.size() != 2 + blockSize) return {malformed};
    std::string_view index = data.substr(0, 2);
    uint16_t block = bigEndian(index);
    auto reply = [&](Status status) { return Answer{letter(status) + std::string(index)}; };
    if (!uploader_ || block > nextBlock_) return reply(sequenceError);
    if (block < nextBlock_) return reply(accepted);
    if (firmwareUpload_) return reply(failed);
    if (block >= Storage::applicationSize / blockSize) return reply(noRoom);

    std::span<const uint8_t, blockSize> bytes(bytesOf(data).subspan<2, blockSize>());
    // A line that doubles may bring the beginning of the last upload once more. It finds its own bytes here.
    const bool isThere = std::ranges::equal(bytes, device_.storage.application().subspan(block * blockSize, blockSize));
    if (!isThere) device_.applicationMissing = true;
    if (!isThere && !device_.storage.writeApplicationBlock(block, bytes)) return reply(failed);
    constexpr uint32_t blocksPerSign = 1024;
    if (block % blocksPerSign == 0) device_.panel.redLamp = true; // for whoever watches the device
    nextBlock_ = block + 1u;
    return reply(accepted);
}

Monitor::Answer Monitor::skipBlocks(std::string_view data) {
    if (data.size() != 4) return {malformed};
    std::string_view index = data.substr(0, 2);
    uint16_t block = bigEndian(index);
    if (!uploader_ || block > nextBlock_) return {letter(sequenceError) + std::string(index)};
    if (block == nextBlock_) nextBlock_ += bigEndian(data.substr(2));
    return {done + std::string(index)};
}

Monitor::Answer Monitor::finishUpload() {
    // The first reply was lost in the restart, or this is late. What has begun since is not to end with another one.
    const uint32_t size = ByteReader(device_.storage.application()).read<MOFA_HEADER>().m_dwFileSize;
    const bool isWhole = uploader_ && uint64_t(nextBlock_) * blockSize >= size;
    if (!isWhole && device_.canRunApplication()) return {done};
    ImageState state = device_.image.load();
    if (state == ImageState::invalid) return {letter(failed)};
    device_.applicationMissing = false;
    device_.memoryOverflow = state == ImageState::needsTooMuchMemory;
    if (device_.memoryOverflow) return {letter(noRoom)};
    restartWanted_ = true;
    return {done};
}
