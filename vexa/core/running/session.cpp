#include "vexa/core/running/session.h"

#include "common/model/buffer.h"
#include "common/pcode/instructions.h"
#include "system/errors.h"
#include "vexa/core/core.h"

namespace vexa {

Session::Session(Core& core) : core_(core) {
    // A failure in an event's handler has no command whose edge would tell of it.
    const auto listen = [this]<class... Arguments>(Notification<Arguments...>& event, auto handler) {
        event.listen(listening_, [=, this](Arguments... arguments) {
            core_.attempt([&] { std::invoke(handler, this, arguments...); });
        });
    };
    CTargetDevice& target = core.target;
    listen(target.connectComplete, &Session::OnConnectComplete);
    listen(target.loadComplete, &Session::OnLoadComplete);
    listen(target.commandComplete, &Session::OnCommandComplete);
    listen(target.trace, &Session::OnTrace);
    listen(target.machineStateChanged, &Session::OnPCodeMachineStateChange);
    listen(target.debugCommandComplete, [](Session* session, LONG error) {
        if (!error) session->OnPCodeMachineStateChange();
    });
    listen(core.breakpoints.addressesChanged, &Session::SendCodeBreakpoints);
    target.progress.listen(listening_, [this](int percentage) {
        awaitDevice();
        core_.progress(percentage);
    });
    listen(target.disconnected, &Session::OnDisconnect);
    target.keepAlive.listen(listening_, [this] {
        if (isMachineKnown(state_)) awaitDevice();
    });
    target.gone.listen(listening_, [this] { isConnected_ = false; });
    // A road that has failed behind its login leaves the connection open, perhaps to what is no longer the target.
    core.projectEvents.settingsChanged.listen(listening_, [this] {
        if (isConnected_ && isAtRest(state_)) disconnect();
    });
}

StatusText Session::statusText() const {
    return statusTextOf(state_, machine_, core_.project && state_ != State::noProject && !core_.project->isDebug());
}

void Session::enterEditing() {
    if (state_ != State::noProject && !isAtRest(state_)) Stop();
    SetState(State::editing);
}

void Session::enterNoProject() {
    if (state_ != State::noProject) Stop();
    SetState(State::noProject);
    core_.database.clear();
}

bool Session::ConfirmStop() {
    if (state_ == State::noProject || isAtRest(state_)) return true;
    const char* question = isDebugging(state_)          ? "This will end the debug session, are you sure?"
                           : state_ == State::building  ? "This will cancel the build process, are you sure?"
                           : state_ == State::uploading ? "This will terminate the upload process, are you sure?"
                                                        : "This will terminate current operation, are you sure?";
    if (!core_.user.ask(question)) return false;
    Stop();
    if (state_ == State::building) SetState(State::editing); // the caller won't wait for the make utility's end
    return true;
}

bool Session::isEnabled(Command command) const {
    // A program that prints all the time is being told to go on half of the time. For the user it just runs.
    const bool isPassingPrint =
        state_ == State::debugCommand && machine_.m_Mode == KPCM_MODE_RUNNING_TRACE && !isRestarting_;
    const bool isFree = isAtRest(state_) || isMachineKnown(state_) || isPassingPrint;
    switch (command) {
    case Command::stop: return state_ != State::noProject && !isAtRest(state_);
    case Command::selectTarget: return state_ == State::noProject || isAtRest(state_);
    case Command::pause: return isDebugging(state_) && !hasStopped(state_);
    case Command::run: return isAtRest(state_) || hasStopped(state_);
    case Command::syncDebug: return isFree && core_.project->isDebug();
    case Command::stepInto:
    case Command::stepOver:
    case Command::stepInstruction:
    case Command::jumpToCursor: return isInCode(state_);
    case Command::stepOut: return isInCode(state_) && machine_.m_Registers[registerCallDepth];
    case Command::runToCursor: return CanRunToCursor();
    case Command::removeAllBreakpoints: return isFree && !core_.breakpoints.isEmpty();
    case Command::restart:
    case Command::addToWatch:
    case Command::dumpMemory:
    case Command::addMemoryBreakpoint:
    case Command::findInFiles: return isFree;
    default: return isAtRest(state_);
    }
}

bool Session::CanRunToCursor() const {
    return (isAtRest(state_) || (isMachineStanding(state_) && core_.database)) && core_.project->isDebug();
}

void Session::SetState(State next) {
    const State old = std::exchange(state_, next);
    if (old == next) return;
    if (isAtRest(old)) stateAtRest_ = old;
    awaitDevice();
    stateChanged(old);
    if (state_ == next) OnStateChanged(old);
}

void Session::OnStateChanged(State old) {
    if (isDebugging(old) && !isDebugging(state_)) return endSession();
    if (!isDebugging(old) && isDebugging(state_)) return beginSession();
    if (isMachineKnown(state_)) machineReported(old);
}

void Session::beginSession() {
    isTraceFetched_ = false;
    arrow_.reset();
    deviceBreakpoints_.forget();
    core_.output->Print("Debug session started...\n");
    sessionChanged(true);
}

void Session::endSession() {
    if (state_ == State::built) dropErrand(); // in other states a new login or a build lead on
    afterTrace_ = nullptr;
    questionTimer_.stop();
    core_.output->EnsureTrailingNewline();
    core_.output->Print("Debug session ended.\n");
    applicationTimer_.stop();
    nextLook_.stop();
    isRestarting_ = false;
    core_.target.commands->Cancel(); // an unanswered restart would hit the next upload
    core_.target.debuggee->EndDebug();
    disconnect();
    core_.executionPoint.ClearExecutionPoint();
    sessionChanged(false);
}

// Where the machine stands, but for a halt or a fault: that is shown at the instruction that has led to it. A stop code
// lasts until the next system call, so a breakpoint may still have that of an earlier fault, and the instruction must
// fit it. None of them can be read backwards, only from where their line begins.
static uint32_t placeOfStop(const ProgramDatabase& database, const KAVOR_PCODE_MACHINE_STATE& machine) {
    using namespace pcode;
    enum StopCode : LONG { divisionByZero = 2, badStore = 4, halted = 5, fullStack = 6, firstOfSyscalls = 10 };
    const uint32_t counter = machine.m_Registers[registerPc];
    const LONG reason = machine.m_lError;
    if ((reason < divisionByZero || reason > fullStack) && reason < firstOfSyscalls) return counter;

    const auto line = counter ? database.lineAt(counter - 1) : std::nullopt;
    if (!line) return counter;
    const Ref<IKvBuffer> section = database.code();
    const std::span<const BYTE> code = bytesOf(*section);
    const AddressWidths widths{uint8_t(database.codeAddressSize()), uint8_t(database.dataAddressSize())};
    Instruction last;
    uint32_t place = line->address;
    while (place < std::min<size_t>(counter, code.size()) && (last = decode(code.subspan(place), widths)).size)
        place += last.size;
    if (place != counter || !last.size) return counter;

    const auto isOneOf = [&](std::initializer_list<uint8_t> opcodes) {
        return std::ranges::any_of(
            opcodes, [&](uint8_t opcode) { return ((opcode ^ last.opcode) & operationBits) == 0; }); // in any form
    };
    const bool hasFailed =
        isOneOf({SYSCALL, SYSCALL2}) || (reason == divisionByZero && isOneOf({DIV, DIVI, MOD, MODI})) ||
        (reason == badStore && isOneOf({STO8, STO16, STO32, STOAB32})) || (reason == fullStack && isOneOf({CALL}));
    return hasFailed ? counter - last.size : counter;
}

// A command has ended, or the machine has stopped by itself.
void Session::machineReported(State old) {
    using namespace std::chrono_literals;
    if (!applicationTimer_.active())
        applicationTimer_.startOnce(100ms, [this] { core_.attempt([this] { askForApplication(); }); });
    const State now = state_;
    const bool hasSynchronized = old == State::synchronizing;
    if (hasSynchronized && errand_.goal == Goal::synchronize) errand_ = {};
    const bool hasArrived = cursor_ && (hasSynchronized || IsStoppedState(now));
    if (hasArrived) cursor_.reset();
    if (now == State::stopped) {
        if (!arrow_) arrow_ = placeOfStop(core_.database, machine_);
        deviceBreakpoints_.noteStop(machine_.m_Registers[registerPc], callDepth());
    } else {
        arrow_.reset();
    }
    if (now == State::stopped || hasSynchronized || hasArrived || areBreakpointsDue_) SendCodeBreakpoints();
    if (state_ != now) return; // which took a command: its end leads here again

    if (now == State::runningTrace) core_.executionPoint.ClearExecutionPoint(); // it may never be seen running
    if (now == State::runningTrace || now == State::stoppedTrace) return fetchTrace();
    if (now == State::running && isPauseRequested_) return Pause();
    isPauseRequested_ = false;
    if (hasSynchronized && errand_.goal != Goal::none && now != State::running) return PostPendingAction();

    // A caller's frame is still chosen only behind a command that has not moved the machine: its variables are in view.
    const auto& place = core_.executionPoint.place();
    const bool keepsCaller = old == State::debugCommand && place && place->isCallerFrame;
    if (now == State::stopped)
        core_.executionPoint.ShowExecutionPoint(keepsCaller ? place->address : *arrow_, keepsCaller);
    else
        core_.executionPoint.ClearExecutionPoint();
    machineChanged();
    PostPendingAction();
}

// Not from inside the event that has ended a leg of the road. While something else goes on, its end leads here again.
void Session::PostPendingAction() {
    if (errand_.goal == Goal::none) return;
    pendingTimer_.startOnce({}, [this] {
        if (isMachineKnown(state_))
            core_.attempt([this] { arrive(); });
        else if (isAtRest(state_))
            core_.attempt([this] { goOn(); });
    });
}

void Session::StartDebugAction(Errand errand) {
    errand_ = std::move(errand);
    goOn();
}

// The next leg of the road.
void Session::goOn() {
    const Goal goal = errand_.goal;
    if (goal == Goal::none) return; // the user has dropped it meanwhile
    if (goal != Goal::restart && !EnsureBuilt()) return;
    if (!EnsureConnected()) return;
    if (goal == Goal::restart) return sendRestart();
    // Nothing watches a release build: each run uploads it, and restarts the device.
    const bool isWatched = goal != Goal::run || core_.project->isDebug();
    if (!isUploaded(state_) || !(isWatched || errand_.isUploaded)) return Upload();
    if (!isWatched) {
        if (!core_.breakpoints.isEmpty())
            core_.output->Print("A release build stops at no breakpoint. For that choose Debug in the tool bar.\n");
        return sendRestart();
    }
    synchronize();
}

// The road has led into a session.
void Session::arrive() {
    const Errand errand = std::exchange(errand_, {});
    switch (errand.goal) {
    case Goal::run: return Run();
    case Goal::runToCursor: return RunToCursor(errand.cursorAddress);
    case Goal::restart:
    case Goal::restartInSession: return Restart();
    default: return;
    }
}

void Session::dropErrand() {
    errand_ = {};
    isPauseRequested_ = false;
}

// A call to the device that fails at once is the failed end of the operation that it was to begin.
void Session::expect(HRESULT result) {
    try {
        com::check(result);
    } catch (const com::ComError& error) {
        switch (state_) {
        case State::connecting: return OnConnectComplete(errors::generalFailure, error.what());
        case State::uploading: return OnLoadComplete(errors::generalFailure, error.what());
        case State::synchronizing: SetState(State::built); break;
        default: endCommand();
        }
        core_.user.tell(error.what(), User::Sign::error);
    }
}

void Session::Stop() {
    dropErrand();
    questionTimer_.stop();
    switch (state_) {
    case State::noProject:
    case State::editing:
    case State::built:
    case State::uploaded: return;
    case State::connecting: disconnect(); return OnConnectComplete(errors::cancelled, "operation cancelled by user");
    case State::commanding:
        isRestarting_ = false;
        core_.target.commands->Cancel();
        return endCommand();
    case State::building:
        if (!build_.isStopping()) core_.output->Print("Stopping build...\n");
        return build_.stop();
    case State::uploading: core_.target.loader->Cancel(); return failUpload();
    default: return SetState(State::built);
    }
}

}
