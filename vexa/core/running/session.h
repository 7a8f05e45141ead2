#pragma once
// The state machine that drives make utility and device. One command may need a whole road: save, build, connect,
// upload, synchronise, run. Each leg ends with an event, and the errand then takes the next one (`goOn`).
//
// Events come from inside calls to the device, so states nest: read `state_` again after every such call.

#include "vexa/core/commands.h"
#include "vexa/core/notification.h"
#include "vexa/core/running/build_runner.h"
#include "vexa/core/running/device_breakpoints.h"
#include "vexa/core/running/device_passwords.h"
#include "vexa/core/running/state.h"

namespace vexa {

class Core;

class Session {
public:
    explicit Session(Core& core);

    State state() const { return state_; }
    const KAVOR_PCODE_MACHINE_STATE& machine() const { return machine_; }
    StatusText statusText() const;

    // The make utility is asked whether it would find work, which it mostly answers at once.
    bool isFindingWork() const { return state_ == State::building && isFindingWork_; }

    // Whatever is under way is stopped first.
    void enterEditing();
    void enterNoProject();

    bool ConfirmStop(); // true when nothing is under way any more

    // The commands below, those that change the project and those that only need a state.
    bool isEnabled(Command command) const;
    bool CanRunToCursor() const;

    // building.cpp
    void Build();
    void RebuildAll();
    void BuildAndUpload();
    void RebuildAllAndUpload();

    // connecting.cpp
    bool SelectTarget(); // true when the project has got an address
    bool isSelectingTarget() const { return isSelectingTarget_; }

    // debugging.cpp
    void Run();
    void Pause();
    void Restart();
    void SyncDebug();
    void StepInto();
    void StepOver();
    void StepOut();
    void StepInstruction();
    // The address is asked for when the program is ready to run: a build may lie between.
    void RunToCursor(std::function<std::optional<uint32_t>()> address);
    void Stop();

    int resumes = 0; // of the machine, by the user

    // When they are done the stop is entered again.
    void WriteTargetMemory(uint32_t address, std::vector<BYTE> bytes);
    void WriteTargetProperty(int setter, std::vector<BYTE> bytes);
    void WriteTargetStringProperty(int setter, std::vector<BYTE> string); // length, capacity and characters
    void SetRegisterValue(Register which, uint32_t value);

    bool hasRoomForMemoryBreakpoint(); // or tells that there is none
    void AddMemoryBreakpoint(const KAVOR_MEMORY_BREAKPOINT& breakpoint);

    Notification<State /*old*/> stateChanged;
    Notification<bool> sessionChanged; // a debug session has begun or ended
    // The machine runs, pauses or has stopped, and the execution point is set: time for the views to read.
    Notification<> machineChanged;
    Notification<> buildStarting, runStarting;
    Notification<bool /*succeeded*/> uploadEnded;
    Notification<> selectingTarget;
    Notification<bool /*chosen*/> targetSelected;

private:
    enum class Goal { none, upload, run, runToCursor, restart, restartInSession, synchronize };
    struct Errand { // a command that needs a road
        Goal goal = Goal::none;
        std::function<std::optional<uint32_t>()> cursorAddress = {};
        bool isBuilt = false, isUploaded = false; // on this road; what an earlier one has left may be old
    };
    using DebugCall = std::function<HRESULT(IKvDebuggee&)>;

    // session.cpp
    void SetState(State next);
    void OnStateChanged(State old);
    void beginSession();
    void endSession();
    void machineReported(State old);
    void PostPendingAction();
    void StartDebugAction(Errand errand);
    void goOn();
    void arrive();
    void dropErrand();
    void expect(HRESULT result);

    // building.cpp
    void StartBuild(bool rebuild);
    void buildEnded(int status, const std::vector<std::string>& command);
    bool EnsureBuilt();
    bool savesAll();
    void findWork();
    void workFound(int status);
    std::vector<std::string> makeCommand() const;

    // connecting.cpp
    bool EnsureConnected();
    bool isTargetWanted(); // asks about one that the user has never chosen
    std::string deviceName() const;
    void connect(const std::string& address);
    void disconnect();
    void awaitDevice();
    void endPatience();
    void askPasswordThen(std::function<void(const std::optional<std::string>&)> next);
    void OnConnectComplete(LONG error, std::string_view details);
    void OnDisconnect(LONG error, std::string_view details);
    void Upload();
    void OnLoadComplete(LONG error, std::string_view details);
    void failUpload();
    void sendRestart();
    void OnCommandComplete(std::string_view reply);
    void restartRefused();
    void endCommand();
    void askForApplication();
    void OnApplicationNamed(std::string_view reply);
    void OnTrace(LONG kind, std::string_view text);

    // debugging.cpp
    void synchronize();
    bool leadsToCounter();
    bool standsBeforeStop();
    int callDepth() const { return int(machine_.m_Registers[registerCallDepth]); }
    void step(int depth, HRESULT (IKvDebuggee::*kind)(ULONG, ULONG));
    void resume(int stepDepth, DebugCall call);
    void debugCommand(DebugCall call);
    void BeginDebugCommand();
    bool waitsForTrace(std::function<void()> command);
    void SendCodeBreakpoints();
    HRESULT giveBreakpoints(IKvDebuggee& device);
    bool passesGate();
    void OnPCodeMachineStateChange();
    void fetchTrace();
    void printTrace(std::span<const BYTE> string);

    Core& core_;
    State state_ = State::noProject;
    State stateAtRest_ = State::noProject; // the last one, to which an operation that changes nothing returns
    KAVOR_PCODE_MACHINE_STATE machine_{};

    Errand errand_;
    loop::Timer pendingTimer_, questionTimer_;
    bool isFindingWork_ = false;
    bool isPauseRequested_ = false;

    BuildRunner build_;

    bool isConnected_ = false, isRestarting_ = false, isSelectingTarget_ = false;
    bool mayShareSimulator_ = false; // with another user of this computer
    loop::Timer patience_, applicationTimer_, nextLook_;
    bool isRefused_ = false; // what the device has last answered to the command that it is asked to carry out
    std::string address_;
    DevicePasswords passwords_;

    // The device goes on reporting a debug print until it is told to run.
    bool isTraceFetched_ = false;
    std::function<void()> afterTrace_;
    bool areBreakpointsDue_ = false;
    DeviceBreakpoints deviceBreakpoints_{core_};
    // Where the user sees the machine while it stands: at its program counter, but for a halt or a fault, which is
    // shown at the instruction that has led to it.
    std::optional<uint32_t> arrow_;
    std::optional<uint32_t> cursor_; // the program runs there, and hasn't stopped yet
    int stepDepth_ = 0; // the last step also ends where an event begins, unless more calls than these are open there
    std::vector<KAVOR_MEMORY_BREAKPOINT> memoryBreakpoints_; // the newest first

    Listening listening_;
};

}
