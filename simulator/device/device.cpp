#include "simulator/device/device.h"

#include "simulator/device/identity.h"
#include "simulator/device/services.h"
#include "system/bytes.h"

#include <algorithm>
#include <utility>

namespace {

constexpr uint8_t ticksOfHalfSecond = 50;
constexpr size_t longestFrame = 65536;

void run(const Hooks::Hook& hook) {
    for (auto& step : hook)
        step();
}

}

Device::Device(DeviceHost& host) : host(host) {
    registerServices(*this);
    for (uint8_t code : {eventButtonPressed, eventButtonReleased})
        eventRules[code].begin = [this](const Event& event) {
            buttonHalfSeconds = event.object();
            return Turn::handler();
        };
    eventRules[eventInputLines].begin = [](const Event& event) { return Turn::handler(event.object()); };
    eventRules[eventInputLines].end = [this](const Event&) {
        inputLinesArmed_ = true;
        return false;
    };
}

Device::~Device() = default;

void Device::start() {
    storage.loadFlash();
    ImageState state = image.load();
    applicationMissing = state == ImageState::invalid;
    memoryOverflow = state == ImageState::needsTooMuchMemory;
    if (canRunApplication()) machine.loadImage();

    openTransport();
    network::MacAddress adapter = host.transport().macAddress();
    if (auto stored = storedMacAddress(storage))
        macAddress = *stored;
    else if (adapter != network::MacAddress{})
        macAddress = adapter;

    monitor.start();
    PostEvent(eventStart);
    run(hooks.start);
}

// Events and messages.

bool Device::PostEvent(uint8_t code, std::initializer_list<uint8_t> parameters) {
    bool posted = events.post(code, parameters);
    machineWork.notify();
    return posted;
}

bool Device::PostMessage(MessageKind kind, uint8_t object) {
    bool posted = messages_.post(uint8_t(kind + object));
    wakeMainLoop();
    return posted;
}

// The main loop.

void Device::holdMainLoop(const std::function<void()>& change) {
    std::lock_guard lock(passing_);
    run(hooks.hold);
    change();
    run(hooks.resume);
}

bool Device::WaitForMachine(const std::function<bool()>& done) {
    while (!done()) {
        if (switchedOff) return false;
        // The machine may be in a system call that waits for the main loop to stand still.
        passing_.unlock();
        bool moves = true;
        if (hasMachineThread)
            machineChanged.wait(1);
        else
            moves = machine.cycle();
        passing_.lock();
        if (!moves && !done()) return false;
    }
    return true;
}

bool Device::pass() {
    std::lock_guard lock(passing_);
    bool received = transportOpen_ && receivePacket();
    run(hooks.pass);
    uint8_t message = messages_.take();
    if (message) handleMessage(message);
    return received || message;
}

void Device::openTransport() {
    transportOpen_ = host.transport().open();
    packet_.resize(host.transport().isRaw() ? longestFrame : Monitor::longestCommand);
}

bool Device::receivePacket() {
    network::Address from;
    auto size = host.transport().receive(packet_, from);
    if (!size) return false;
    auto packet = std::span(packet_).first(*size);
    if (from != network::Address{})
        answerCommand(textOf(packet), from);
    else if (hooks.frame)
        hooks.frame(packet);
    if (monitor.restartWanted()) restart(RestartCause::user);
    return true;
}

void Device::answerCommand(std::string_view datagram, const network::Address& from) {
    std::string reply = monitor.ProcessCommand(datagram, {.address = from});
    if (!reply.empty()) host.transport().send(bytesOf(reply), from);
}

void Device::restart(RestartCause cause) {
    switchedOff = true;
    host.restart(cause);
}

void Device::sendMachineReport() {
    std::string report = monitor.machineReport();
    if (report.empty()) return;
    auto& [mac, address] = *monitor.controller();
    if (mac == network::MacAddress{})
        host.transport().send(bytesOf(report), address);
    else if (hooks.sendDatagram)
        hooks.sendDatagram(report, mac, address);
}

void Device::handleMessage(uint8_t message) {
    auto kind = MessageKind(message & 0xF0);
    switch (kind) {
    case messageHalfSecond: return halfSecond();
    case messageNetworkTimer:
        networkTimerDone_ = true;
        if (hooks.networkTimer) hooks.networkTimer();
        return;
    case messageButtonPressed: return postButtonEvent(eventButtonPressed);
    case messageButtonReleased: return postButtonEvent(eventButtonReleased);
    case messageMachineStopped: return sendMachineReport();
    default:
        if (hooks.message) hooks.message(kind, message & 0x0F);
    }
}

void Device::halfSecond() {
    ++halfSeconds;
    if (!transportOpen_ || !linkUp) openTransport();
    bool isUp = transportOpen_ && host.transport().isUp();
    if (linkUp.exchange(isUp) != isUp) PostEvent(eventLinkChange);
    if (machine.runRequested() && sinceButton_ < 255) ++sinceButton_;
    monitor.halfSecond();
    run(hooks.halfSecond);
}

void Device::postButtonEvent(uint8_t code) { PostEvent(code, {std::exchange(sinceButton_, uint8_t(0))}); }

// The tick.

void Device::tick() {
    milliseconds += 10;
    run(hooks.tick);
    watchButton();
    if (machine.runRequested() && runningTicks < 65535) ++runningTicks;
    if (networkTimerDone_.exchange(false) && !PostMessage(messageNetworkTimer)) networkTimerDone_ = true;
    if (++ticks_ >= ticksOfHalfSecond && PostMessage(messageHalfSecond)) ticks_ = 0;
    watchInputLines();
}

// A press counts at the tick after the counter has reached 0, letting go after it is back.
void Device::watchButton() {
    bool isHeld = panel.mdButton;
    if (isHeld && buttonCounter_)
        --buttonCounter_;
    else if (!isHeld && buttonCounter_ < buttonAtRest)
        ++buttonCounter_;
    else if (isHeld != buttonPressed_ && PostMessage(isHeld ? messageButtonPressed : messageButtonReleased))
        buttonPressed_ = isHeld;
}

void Device::watchInputLines() {
    uint8_t changes = 0;
    for (uint8_t i = 0; i < IoLines::inputs; ++i) {
        bool level = lines.level(IoLines::firstInput + i);
        if (std::exchange(inputLevels_[i], level) != level && lines.interruptEnabled[i]) changes |= uint8_t(1 << i);
    }
    if (changes) postOnce(inputLinesArmed_, eventInputLines, {changes});
}
