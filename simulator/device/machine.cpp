#include "simulator/device/machine.h"

#include "simulator/device/device.h"

#include <utility>

namespace {

constexpr uint32_t haltSyscall = 69;
constexpr uint32_t doEventsSyscall = 135;
constexpr size_t mostDoEvents = 48;
constexpr uint32_t codeAddressSize = 3;

// A doevents in these handlers returns at once. Nothing in this device posts event 23.
bool ignoresDoEvents(uint8_t code) {
    return code == eventSocketState || code == eventSocketMessage || code == eventWireless || code == 23;
}

}

bool Machine::cycle() {
    if (propertyWanted_ && isStill()) serveProperty();
    switch (phase_) {
    case Phase::off:
        if (!device_.mayStartApplication() || !startRunning()) return false;
        startApplication();
        return true;
    case Phase::waiting: return beginNextEvent();
    case Phase::paused: return startRunning();
    case Phase::running:
        if (std::exchange(beginAgain_, false))
            beginEvent(event_);
        else
            execute();
        return true;
    }
    return false;
}

bool Machine::startRunning() {
    std::lock_guard lock(mutex_);
    if (!runRequest_) return false;
    phase_ = Phase::running;
    fault_ = 0;
    return true;
}

void Machine::standStill(Phase phase, bool isOrderDone) {
    std::lock_guard lock(mutex_);
    if (isOrderDone) {
        runRequest_ = false;
        core_.change([](pcode::DebugControl& control) {
            control.step.reset();
            control.runFlag = false;
        });
    }
    lastRegisters_ = core_.registers;
    active_ = phase == Phase::paused;
    waitsInHandler_ = !active_ && !frames_.empty();
    // The single instruction that was asked for was a handler's last one. Behind a doevents there is a next one.
    if (!active_ && !waitsInHandler_ && debugMode_ && !core_.control().runFlag) runRequest_ = false;
    phase_ = phase;
    device_.machineChanged.notify();
}

// The application's start-up code stands at its beginning; no event is taken before it has ended.
void Machine::startApplication() {
    for (auto& arm : device_.hooks.application)
        arm();
    resetSerialPorts();
    core_.registers.callDepth = 0;
    enter(0, false);
}

// The application finds them closed and with their first settings, and the last one selected.
void Machine::resetSerialPorts() {
    constexpr struct {
        uint32_t setter;
        uint16_t value;
    } settings[] = {{103, 0}, {105, 0}, {107, 0}, {109, 1}};
    for (uint8_t port = 0; port < 4; ++port) {
        device_.selected.serialPort = port;
        for (auto& [setter, value] : settings) {
            device_.memory.write(0, value);
            DispatchSyscall(setter);
        }
    }
}

void Machine::enter(uint32_t address, bool keepRegisters) {
    core_.registers.pc = address;
    core_.registers.handlerBase = core_.registers.callDepth;
    resetRegisters_ = !keepRegisters;
    checkFirst_ = true;
    active_ = true;
}

bool Machine::beginNextEvent() {
    if (device_.events.empty() || !startRunning()) return false;
    Event event = *device_.events.take();
    if (event.code == eventDoEventsEnd)
        closeDoEvents();
    else
        beginEvent(event);
    return true;
}

bool* Machine::busyFlag(const Event& event) {
    const EventRules& rules = device_.eventRules[event.code];
    bool* own = rules.busy ? rules.busy(event) : nullptr;
    return own ? own : &busy_[event.code];
}

void Machine::beginEvent(const Event& event) {
    const EventRules& rules = device_.eventRules[event.code];
    eventBusy_ = busyFlag(event);
    if (*eventBusy_) {
        if (rules.refused) rules.refused(event);
        return standStill(Phase::waiting);
    }
    event_ = event;
    Turn turn = rules.begin ? rules.begin(event) : Turn::handler();
    const EventHandler& handler = device_.image.handlers[event.code];
    if (turn.action == Turn::drop) {
        event_ = {};
        standStill(Phase::waiting);
    } else if (turn.action == Turn::runProcedure) {
        enter(turn.procedure, turn.keepRegisters);
    } else if (turn.action == Turn::runHandler && handler.present) {
        for (uint8_t i = 0; i < turn.argumentSize; ++i)
            device_.memory.write(handler.argument + i, turn.argument[i]);
        enter(handler.entry, false);
    } else {
        endEvent();
    }
}

void Machine::endEvent() {
    const EventRules& rules = device_.eventRules[event_.code];
    beginAgain_ = rules.end && rules.end(event_);
    if (beginAgain_) return;
    event_ = {};
    standStill(Phase::waiting);
}

// doevents: the handler waits until the events that are in the ring now have had their turn. The call stack keeps where
// it goes on.
void Machine::openDoEvents() {
    if (ignoresDoEvents(event_.code)) return;
    if (core_.registers.callDepth >= core_.depthLimit()) return stopFor(pcode::Stop::CallDepth);
    if (frames_.size() == mostDoEvents) return stopFor(pcode::Stop::BadStore);
    if (!device_.PostEvent(eventDoEventsEnd)) return;
    core_.pushCall(core_.registers.pc);
    frames_.push_back({event_, device_.selected, core_.registers.handlerBase, eventBusy_});
    *frames_.back().busy = true;
    event_ = {};
    standStill(Phase::waiting);
}

void Machine::closeDoEvents() {
    if (frames_.empty()) return standStill(Phase::waiting);
    Frame frame = frames_.back();
    frames_.pop_back();
    event_ = frame.event;
    device_.selected = frame.selected;
    core_.registers.handlerBase = frame.handlerBase;
    core_.registers.pc = core_.popCall();
    eventBusy_ = frame.busy;
    *eventBusy_ = false;
    if (auto& resumed = device_.eventRules[event_.code].resumed) resumed(event_);
    active_ = true;
}

void Machine::execute() {
    pcode::Stop stop = core_.RunPCode(std::exchange(resetRegisters_, false), std::exchange(checkFirst_, true));
    if (stop == pcode::Stop::HandlerEnded) return endEvent();
    if (stop == pcode::Stop::Syscall) return serveSyscall(core_.syscall);
    if (stop == pcode::Stop::CallDepth) core_.registers.pc += codeAddressSize; // whoever goes on passes the call over
    stopFor(stop);
}

void Machine::serveSyscall(uint32_t number) {
    if (number == doEventsSyscall) return openDoEvents();
    uint8_t status = DispatchSyscall(number);
    if (number == haltSyscall) {
        checkFirst_ = false;
        standStill(Phase::paused, true);
        if (debugMode_) device_.PostMessage(messageMachineStopped);
    } else if (status > 1 || debugText_ != DebugText::none) {
        stopFor(pcode::Stop::Paused);
    }
}

uint8_t Machine::DispatchSyscall(uint32_t number) {
    Syscall call(device_.memory);
    if (number == haltSyscall)
        call.status = statusHalted;
    else
        device_.syscalls.run(number, call);
    syscallStatus_.store(call.status, std::memory_order_relaxed);
    return call.status;
}

// An application that nobody debugs goes on behind its fault, as on every device.
void Machine::stopFor(pcode::Stop reason) {
    checkFirst_ = false;
    if (!debugMode_ && !held_) return;
    fault_ = reason == pcode::Stop::Paused ? 0 : uint8_t(reason);
    standStill(Phase::paused, true);
    if (debugMode_) device_.PostMessage(messageMachineStopped);
}

void Machine::showDebugText(std::string_view text) {
    if (!device_.image.mailbox || !debugMode_) return;
    device_.memory.write(device_.image.mailbox + 1, uint8_t(255));
    device_.memory.setString(device_.image.mailbox, text);
    bool stopsHere = core_.control().pausesAt(core_.registers.pc, core_.registers.callDepth);
    debugText_ = stopsHere ? DebugText::atStop : DebugText::alone;
}

void Machine::accessProperty(uint32_t syscall, PropertyAccess access) {
    propertySyscall_ = syscall;
    propertyAccess_ = access;
    propertyWanted_ = true;
    device_.machineWork.notify();
}

// The call finds its argument at data address 0, which belongs to the application: the address of the mailbox for the
// result, or the new value out of it.
void Machine::serveProperty() {
    DataMemory& memory = device_.memory;
    uint32_t mailbox = device_.image.mailbox;
    auto kept = memory.read<uint32_t>(0);
    memory.write(0, propertyAccess_ == PropertyAccess::get ? mailbox : memory.read<uint32_t>(mailbox));
    memory.write(mailbox + 1, uint8_t(255)); // room for a text
    if (mailbox) DispatchSyscall(propertySyscall_);
    memory.write(0, kept);
    propertyWanted_ = false;
    device_.machineChanged.notify();
}

void Machine::loadImage() {
    const Image& image = device_.image;
    MOFA_SECTION_DESCRIPTOR code = image.section(MOFA_SECTION_CODE);
    core_.load(image.bytes().subspan(code.m_dwOffset, code.m_dwSize));
    core_.setStack(image.stackStart, image.stackSize);
    change([&](pcode::DebugControl& control) {
        debugMode_ = control.debugMode = image.debug;
        runRequest_ = control.runFlag = !image.debug;
    });
}

protocol::MachineState Machine::state() const {
    std::lock_guard lock(mutex_);
    const pcode::Registers& now = isStill() ? core_.registers : lastRegisters_;
    protocol::MachineState state{.error = fault_ ? fault_ : syscallStatus_,
                                 .a = now.a,
                                 .b = now.b,
                                 .pc = now.pc,
                                 .callDepth = now.callDepth,
                                 .flags = now.flags};
    if (runRequest_)
        state.run = 'R';
    else if (debugText_ == DebugText::alone)
        state.run = 'P';
    else if (debugText_ == DebugText::atStop)
        state.stopped = 'P';
    else if (active_)
        state.stopped = 'B';
    return state;
}

template <class Change> void Machine::change(Change&& change) {
    {
        std::lock_guard lock(mutex_);
        core_.change(change);
    }
    device_.machineWork.notify();
}

void Machine::run(RunCommand command) {
    debugText_ = DebugText::none;
    syscallStatus_ = 0; // no later stop is because of an earlier halt
    change([&](pcode::DebugControl& control) {
        control.runTo = command.runTo;
        control.step = command.step;
        if (command.breakpoints) control.breakpoints = std::move(*command.breakpoints);
        control.runFlag = true;
        runRequest_ = true;
    });
}

void Machine::setBreakpoints(std::vector<uint32_t> addresses) {
    change([&](pcode::DebugControl& control) { control.breakpoints = std::move(addresses); });
}

void Machine::stepInstruction() {
    debugText_ = DebugText::none;
    syscallStatus_ = 0;
    change([&](pcode::DebugControl& control) {
        control.runFlag = false;
        runRequest_ = true;
    });
}

// A handler that stands in a doevents has no place of its own. The next event gives the machine one.
void Machine::pause() {
    change([&](pcode::DebugControl& control) {
        control.runFlag = false;
        bool comesToACheck = phase_ == Phase::running || (phase_ == Phase::waiting && waitsInHandler_);
        if (!comesToACheck) runRequest_ = false;
    });
}

void Machine::hold() {
    change([&](pcode::DebugControl& control) {
        held_ = !debugMode_;
        runsBehindHold_ = runRequest_;
        control.debugMode = true;
        runRequest_ = control.runFlag = false;
    });
}

void Machine::release() {
    if (!held_) return;
    change([&](pcode::DebugControl& control) {
        held_ = control.debugMode = false;
        runRequest_ = control.runFlag = runsBehindHold_ && syscallStatus_ != statusHalted;
    });
}
