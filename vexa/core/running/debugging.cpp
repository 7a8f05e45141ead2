// The commands of a debug session, and the debug prints that interrupt them.

#include "vexa/core/running/session.h"

#include "system/bytes.h"
#include "system/files.h"
#include "system/text.h"
#include "vexa/core/core.h"

namespace vexa {

constexpr int noStep = -1, anyDepth = 256;

void Session::Run() {
    runStarting();
    if (!isMachineKnown(state_)) return StartDebugAction({Goal::run});
    if (!standsBeforeStop()) resume(noStep, &IKvDebuggee::Run);
}

void Session::SyncDebug() {
    if (!waitsForTrace([this] { SyncDebug(); })) StartDebugAction({Goal::synchronize});
}

void Session::synchronize() {
    const bool isNew = !isDebugging(state_);
    if (isNew) core_.breakpoints.ResolveBreakpoints(); // some may have been set on the way
    const Ref<IKvDebuggee> debuggee = core_.target.debuggee;
    SetState(State::synchronizing);
    debuggee->Cancel();
    expect(isNew ? debuggee->BeginDebug() : debuggee->Synchronize());
}

void Session::RunToCursor(std::function<std::optional<uint32_t>()> address) {
    if (!isMachineKnown(state_)) return StartDebugAction({Goal::runToCursor, std::move(address)});
    if (waitsForTrace([this, address] { RunToCursor(address); })) return;
    cursor_ = address();
    if (!cursor_) return core_.output->Print("Line info not found.\n");
    if (standsBeforeStop()) return cursor_.reset();
    SendCodeBreakpoints();
    resume(noStep, [to = *cursor_](IKvDebuggee& device) { return device.RunTo(to); });
}

void Session::Pause() {
    if (errand_.goal == Goal::run || errand_.goal == Goal::runToCursor) errand_ = {};
    isPauseRequested_ = true; // until the machine stands
    if (state_ == State::running) debugCommand(&IKvDebuggee::Break);
}

void Session::StepInto() { step(anyDepth, &IKvDebuggee::StepInto); }
void Session::StepOver() { step(callDepth(), &IKvDebuggee::StepOver); }
void Session::StepOut() {
    if (!standsBeforeStop()) resume(callDepth() - 1, &IKvDebuggee::StepOut);
}
void Session::StepInstruction() {
    if (!leadsToCounter()) resume(anyDepth, &IKvDebuggee::StepInstruction);
}

// Behind a halt or a fault the machine stands further than the user sees. A command that would end right there only
// leads the arrow to it.
bool Session::leadsToCounter() {
    const uint32_t counter = machine_.m_Registers[registerPc];
    if (!arrow_ || *arrow_ == counter) return false;
    arrow_ = counter;
    core_.executionPoint.ShowExecutionPoint(counter, false);
    return true;
}

bool Session::standsBeforeStop() {
    const uint32_t counter = machine_.m_Registers[registerPc];
    return (cursor_ == counter || deviceBreakpoints_.isStop(counter)) && leadsToCounter();
}

// The machine runs until it has left the code of its line.
void Session::step(int depth, HRESULT (IKvDebuggee::*kind)(ULONG, ULONG)) {
    const uint32_t counter = machine_.m_Registers[registerPc];
    const auto line = core_.database.lineAt(counter);
    if (!line) return core_.output->Print("Line info not found.\n");
    const auto shown = arrow_ ? core_.database.lineAt(*arrow_) : std::nullopt;
    if (shown && shown->address != line->address && leadsToCounter()) return;
    resume(depth, [kind, start = line->address, end = core_.database.endOf(*line)](IKvDebuggee& device) {
        return (device.*kind)(start, end - start);
    });
}

// Before a command that may move the machine.
static void leaveCallerFrame(ExecutionPoint& point) {
    if (point.place() && point.place()->isCallerFrame) point.ClearExecutionPoint();
}

void Session::resume(int stepDepth, DebugCall call) {
    leaveCallerFrame(core_.executionPoint);
    debugCommand([=, this](IKvDebuggee& device) {
        stepDepth_ = stepDepth;
        isTraceFetched_ = false;
        arrow_.reset();
        ++resumes;
        return call(device);
    });
}

void Session::debugCommand(DebugCall call) {
    if (!core_.target || waitsForTrace([this, call] { debugCommand(call); })) return;
    BeginDebugCommand();
    expect(call(*core_.target.debuggee));
}

// The state comes first, so that nobody answers a cancelled read with a new one.
void Session::BeginDebugCommand() {
    const bool isInSession = isDebugging(state_);
    SetState(isInSession ? State::debugCommand : State::commanding);
    if (isInSession) core_.target.debuggee->Cancel();
}

void Session::WriteTargetMemory(uint32_t address, std::vector<BYTE> bytes) {
    debugCommand(
        [=](IKvDebuggee& device) mutable { return device.WriteMemory(address, ULONG(bytes.size()), bytes.data()); });
}

void Session::WriteTargetProperty(int setter, std::vector<BYTE> bytes) {
    debugCommand([=, address = core_.database.exchangeAddress()](IKvDebuggee& device) mutable {
        return device.WriteProperty(setter, address, ULONG(bytes.size()), bytes.data());
    });
}

// The setter takes a pointer, which leads to the string right behind it.
void Session::WriteTargetStringProperty(int setter, std::vector<BYTE> string) {
    const unsigned size = core_.database.dataAddressSize();
    const uint32_t pointer = core_.database.exchangeAddress() + size;
    for (unsigned byte = size; byte-- > 0;)
        string.insert(string.begin(), BYTE(pointer >> 8 * byte));
    WriteTargetProperty(setter, std::move(string));
}

void Session::SetRegisterValue(Register which, uint32_t value) {
    if (which == registerPc) arrow_ = value;
    leaveCallerFrame(core_.executionPoint);
    debugCommand([=](IKvDebuggee& device) { return device.SetRegisterValue(which, int(value)); });
}

// Only a running machine is told at once; otherwise they go with the next command that lets it run.
void Session::SendCodeBreakpoints() {
    areBreakpointsDue_ = !isMachineKnown(state_);
    if (areBreakpointsDue_) return;
    if (state_ == State::running) BeginDebugCommand();
    expect(giveBreakpoints(*core_.target.debuggee));
}

HRESULT Session::giveBreakpoints(IKvDebuggee& device) {
    const bool hadRoom = deviceBreakpoints_.hasRoomForAll();
    std::vector<ULONG> addresses = deviceBreakpoints_.choose(cursor_);
    if (hadRoom && !deviceBreakpoints_.hasRoomForAll())
        core_.output->Print("The target device has no room for the breakpoints of all pages that share their code, and "
                            "some run past them. One in the page itself always holds.\n");
    return device.SetCodeBreakpoints(addresses.data(), int(addresses.size()));
}

// A page begins, and the device gets its breakpoints. For the user the program just runs.
bool Session::passesGate() {
    const uint32_t counter = machine_.m_Registers[registerPc];
    const bool hasArrived = isPauseRequested_ || cursor_ == counter || callDepth() <= stepDepth_;
    if (hasArrived || arrow_ || hasStopped(state_) || !deviceBreakpoints_.isGate(counter)) return false;
    deviceBreakpoints_.noteStop(counter, callDepth());
    resume(stepDepth_, [this](IKvDebuggee& device) {
        com::check(giveBreakpoints(device));
        return device.LastRunCommand();
    });
    return true;
}

bool Session::hasRoomForMemoryBreakpoint() {
    constexpr size_t limit = 8;
    if (memoryBreakpoints_.size() < limit) return true;
    core_.user.tell(text::format("You have already set the maximum number of breakpoints (%d allowed)\n", limit));
    return false;
}

void Session::AddMemoryBreakpoint(const KAVOR_MEMORY_BREAKPOINT& breakpoint) {
    memoryBreakpoints_.insert(memoryBreakpoints_.begin(), breakpoint);
    if (!isMachineKnown(state_)) return;
    debugCommand([this](IKvDebuggee& device) {
        const HRESULT result = device.SetMemoryBreakpoints(memoryBreakpoints_.data(), int(memoryBreakpoints_.size()));
        if (FAILED(result)) memoryBreakpoints_.erase(memoryBreakpoints_.begin());
        return result;
    });
}

static std::optional<State> stateOf(KAVOR_PCODE_MACHINE_MODE mode, bool isTraceFetched) {
    switch (mode) {
    case KPCM_MODE_FILE_ERROR: return State::built;
    case KPCM_MODE_RUNNING: return State::running;
    case KPCM_MODE_RUNNING_TRACE: return isTraceFetched ? State::stopped : State::runningTrace;
    case KPCM_MODE_STOPPED_IDLE: return State::paused;
    case KPCM_MODE_STOPPED_BUSY: return State::stopped;
    case KPCM_MODE_STOPPED_BUSY_TRACE: return isTraceFetched ? State::stopped : State::stoppedTrace;
    default: return std::nullopt;
    }
}

void Session::OnPCodeMachineStateChange() {
    const KAVOR_PCODE_MACHINE_STATE before = machine_;
    if (!isDebugging(state_) || isRestarting_ || FAILED(core_.target.debuggee->GetPCodeMachineState(&machine_))) return;
    // Another debugger may have moved a machine that stands. A new stop code alone is that of a property's getter.
    const bool hasMoved = IsStoppedState(state_) && !std::ranges::equal(machine_.m_Registers, before.m_Registers);
    if (hasMoved) {
        isTraceFetched_ = false;
        arrow_.reset();
    }
    const auto next = stateOf(machine_.m_Mode, isTraceFetched_);
    if (next == State::stopped && passesGate()) return;
    if (hasMoved && next == state_) return machineReported(state_);
    if (next) SetState(*next);
}

// A command would cancel the read of the text.
bool Session::waitsForTrace(std::function<void()> command) {
    const bool waits = (state_ == State::runningTrace || state_ == State::stoppedTrace) && !isTraceFetched_;
    if (waits) afterTrace_ = std::move(command);
    return waits;
}

void Session::fetchTrace() {
    const auto print = CVexaMemoryReader::sink([this](HRESULT result, uint32_t, std::span<const BYTE> string) {
        if (SUCCEEDED(result)) core_.attempt([&] { printTrace(string); });
    });
    if (!core_.database || FAILED(core_.memory->ReadString(core_.database.exchangeAddress(), print.get(), nullptr)))
        printTrace({});
}

static void appendToTraceFile(const Preferences& preferences, std::string_view text) {
    try {
        if (preferences.CanUseDebugTraceFile) files::append(preferences.DebugTraceFilePath, text);
    } catch (const errors::SystemError&) { // the output window has the text
    }
}

// The machine stands behind the print. It goes on as it was last told to, unless the user wants something else by now.
void Session::printTrace(std::span<const BYTE> string) {
    constexpr size_t header = 2; // length and capacity
    if (string.size() > header) {
        core_.output->Print(textOf(string.subspan(header)), OutputCategory::debugPrint);
        appendToTraceFile(core_.preferences, textOf(string.subspan(header)));
    }
    isTraceFetched_ = true;
    const std::function<void()> command = std::exchange(afterTrace_, nullptr);
    if (state_ == State::stoppedTrace) SetState(State::stopped);
    if (command) return command();
    if (state_ != State::runningTrace) return;
    if (isPauseRequested_) return debugCommand(&IKvDebuggee::Break);
    if (errand_.goal != Goal::none) return arrive();
    resume(stepDepth_, &IKvDebuggee::LastRunCommand);
}

}
