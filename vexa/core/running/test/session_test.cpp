// Whole stories with the real tools and the real simulator.

#include "common/device/device_object.h"
#include "common/protocol/messages.h"
#include "norik/udp_port.h"
#include "system/properties.h"
#include "testing/devices/bad_way.h"
#include "testing/devices/fast_clock.h"
#include "testing/devices/simulator_process.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"
#include "testing/network/other_users.h"
#include "testing/projects/project_copy.h"
#include "vexa/core/core.h"

#include <gmock/gmock.h>

using namespace vexa;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

constexpr const char* program = R"(Dim n As Word
Function twice(v As Word) As Word
    twice = v + v
End Function
Sub on_sys_init()
    ' from here
    n = twice(21) + 1
    While True
        sys.debugprint(str(n) + chr(10))
        n = n + 1
    Wend
End Sub
)";

struct DemoProject : OpenProject {
    IPlixFile& file() const override { return *plix; }
    Transport transport() const override { return {"UDP", "no.explorer", ""}; }
    Variant GetBrowseDialogInput() const override { return {}; }
    std::string platformVersion() const override { return {}; }
    size_t maxCodeBreakpoints() const override { return 2; }
    uint64_t sectorSize() const override { return 0; }
    uint64_t ramSize() const override { return 0; }
    void SetModifiedFlag() override {}
    bool IsModified() const override { return false; }
    bool SaveModified() override { return true; }

    Ref<IPlixFile> plix = com::create<IPlixFile>(CLSID_PlixFile);
};

struct SavingCore : Core {
    using Core::Core;
    bool SaveAll() override { return saving(), true; }
    std::function<void()> saving = [] {};
};

class Stories : public testing::Test, User, Output {
protected:
    Stories() {
        settings::useFolder(folder / "settings");
        files::replace(folder / "main.kbs", program);
        files::replace(folder / "demo.kpr", "[project]\nplatform=simulator\nname=demo\ndebug=on\noutput=demo.kpc\n"
                                            "[file1]\npath=main.kbs\ntype=basic\n");
        com::check(project.plix->Load(Bstr(folder / "demo.kpr")));
        project.setTargetAddress(simulator.mac());
        main = project.FindItem("main.kbs");
        core.output = this;
        core.project = &project;
        EXPECT_TRUE(core.target.Connect("norik.udpdevice"));
        session.enterEditing();
    }

    void tell(std::string_view message, Sign) override { told.emplace_back(message); }
    bool ask(std::string_view question, Buttons) override { return told.emplace_back(question), true; }
    std::optional<bool> askOrCancel(std::string_view) override { return std::nullopt; }
    bool askForTrust(std::string_view, std::string_view subject) override {
        told.emplace_back(subject);
        return trusts;
    }
    std::optional<Password> askPassword(std::string_view) override {
        told.push_back("password?");
        return Password{"secret", false};
    }
    void Print(std::string_view text, OutputCategory category) override {
        (category == OutputCategory::debugPrint ? prints : output) += text;
    }
    void Clear() override { output.clear(); }
    bool IsEmpty() override { return output.empty(); }

    void waitFor(const std::function<bool()>& condition, std::chrono::milliseconds limit = std::chrono::seconds(60)) {
        const auto end = std::chrono::steady_clock::now() + limit;
        while (!condition() && std::chrono::steady_clock::now() < end)
            if (!loop::MessageLoop::current().dispatchWaiting())
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    void waitFor(State state) {
        waitFor([&] { return session.state() == state; });
        ASSERT_EQ(session.state(), state) << output;
    }
    void idle() {
        waitFor([] { return false; }, std::chrono::milliseconds(100));
    }
    // Counted from 1.
    int lineOfNextStop() {
        waitFor([&] { return session.state() == State::stopped && core.executionPoint.place(); });
        return session.state() == State::stopped ? core.executionPoint.place()->line.value().line + 1 : -1;
    }

    SimulatorProcess simulator;
    TemporaryFolder folder;
    DemoProject project;
    Ref<IPlixItem> main;
    std::string output, prints;
    std::vector<std::string> told;
    bool trusts = true;
    SavingCore core{parseStartOptions(std::vector<std::string>{"-advanced"}), *this};
    Session& session = core.session;
};

}

TEST_F(Stories, RunStopsAtABreakpointStepsPrintsPausesAndRestarts) {
    core.breakpoints.toggle(*main, 5);
    session.Run();
    EXPECT_EQ(lineOfNextStop(), 7);
    EXPECT_THAT(core.breakpoints.linesOf(*main), ElementsAre(6));
    EXPECT_THAT(output, EndsWith("Build complete.\nLoading program database...\nComplete.\n\nUploading...\n"
                                 "Application file successfully loaded into the target.\nDebug session started...\n"));
    session.StepInto();
    EXPECT_EQ(lineOfNextStop(), 3);
    session.StepOut();
    EXPECT_EQ(lineOfNextStop(), 7);
    session.StepOver();
    EXPECT_EQ(lineOfNextStop(), 9);

    session.Run();
    waitFor([&] { return prints.size() > 30; });
    session.Pause();
    waitFor(State::stopped);
    session.SetRegisterValue(registerA, 7); // whose answer says "debug print" once more
    waitFor(State::stopped);
    std::string expected;
    for (int n = 43; expected.size() < prints.size(); ++n)
        expected += std::to_string(n) + "\n";
    EXPECT_EQ(prints, expected);

    session.Run();
    core.breakpoints.toggle(*main, 9); // while the command is under way
    EXPECT_EQ(lineOfNextStop(), 10);
    EXPECT_EQ(core.breakpoints.toggle(*main, 2), -1);
    session.AddMemoryBreakpoint({KMBP_WRITE, 0, 1});
    EXPECT_EQ(session.state(), State::stopped);
    EXPECT_THAT(told, ElementsAre("You have already set maximum number of breakpoints (2 allowed)\n", testing::_));

    session.Restart();
    waitFor(State::paused);
    EXPECT_FALSE(core.executionPoint.place());
    session.enterEditing();
    EXPECT_THAT(output, EndsWith("Debug session ended.\n"));

    prints.clear();
    core.breakpoints.RemoveAllBreakpoints();
    session.RunToCursor([&] { return core.database.lineFrom(fullPathOf(*main), 9).value().address; });
    EXPECT_EQ(lineOfNextStop(), 10);
    EXPECT_EQ(prints, "43\n");
}

TEST_F(Stories, AFileThatOnlyAnIncludeKnowsIsNamed) {
    files::replace(folder / "once.kbh", "Sub once()\n  sys.debugprint(\"1\")\nEnd Sub\n");
    files::replace(folder / "main.kbs", "Include \"once.kbh\"\nSub on_sys_init()\n  once()\nEnd Sub\n");
    const auto namesake = com::get(*project.plix, &IPlixFile::CreateItem, Bstr("header"));
    com::check(namesake->put_RelativePath(Bstr("another\\once.kbh")));
    core.breakpoints.toggle(*main, 2);
    session.Run();
    EXPECT_EQ(lineOfNextStop(), 3);
    output.clear();
    session.StepInto();
    EXPECT_EQ(lineOfNextStop(), 2);
    const std::string place = folder / "once.kbh" + "(2). To see it there, add that file to the project.\n";
    EXPECT_EQ(output, "The program stands in " + place);
    EXPECT_FALSE(core.executionPoint.place()->item);

    session.SetRegisterValue(registerA, 7);
    waitFor(State::stopped);
    EXPECT_EQ(output, "The program stands in " + place); // which is known
    core.executionPoint.ShowExecutionPoint(core.executionPoint.place()->address + 1, true);
    EXPECT_THAT(output, EndsWith("The call stands in " + place));
}

TEST_F(Stories, TheArrowIsWhereTheProgramStandsWhateverTheNetworkDoes) {
    FastClock clock;
    HostOverride fast(clock);
    BadNetwork network{.every = 5};
    const network::Address device{network::loopbackAddress, protocol::devicePort};
    const DeviceAdapter way = adapterWith<BadWay>(&network, adapterWith<UdpPort>(device.ip, device));
    const auto object = com::make<CNorikDevice>(DeviceTransport{"UDP", [way] { return std::vector{way}; }});
    ASSERT_TRUE(core.target.Connect(*object.as<IUnknown>(), "norik.udpdevice"));
    core.breakpoints.toggle(*main, 8);
    session.Run();
    int line = lineOfNextStop();
    EXPECT_EQ(line, 9);
    for (int step = 0; step < 12; ++step) {
        step % 3 ? session.StepOver() : session.StepInto();
        line = line == 11 ? 9 : line + 1;
        EXPECT_EQ(lineOfNextStop(), line) << step;
        const auto machine = protocol::parseState(simulator.command("PC")); // of another client
        ASSERT_TRUE(machine);
        EXPECT_EQ(core.executionPoint.place()->address, machine->pc) << step;
        EXPECT_EQ(core.database.lineAt(machine->pc)->address, machine->pc) << step;
    }

    // Another debugger's step.
    simulator.command("PS");
    const auto machine = protocol::parseState(simulator.command("PC"));
    waitFor([&] { return core.executionPoint.place()->address == machine->pc; }, std::chrono::seconds(20));
    EXPECT_EQ(core.executionPoint.place()->address, machine->pc);
    EXPECT_EQ(session.state(), State::stopped);
}

TEST_F(Stories, ADeviceThatTheUserHasNeverChosenIsAskedAboutOnce) {
    Listening listening;
    bool hasConnected = false;
    session.stateChanged.listen(listening, [&](State) { hasConnected |= session.state() == State::connecting; });
    project.setTargetAddress("secret@0.1.2.3.4.5");
    trusts = false;
    for (size_t refusal = 1; refusal <= 2; ++refusal) { // F5 is a new wish
        session.Run();
        waitFor([&] { return told.size() == refusal; });
        EXPECT_EQ(told.back(), "0.1.2.3.4.5");
        EXPECT_EQ(session.state(), State::built);
    }
    EXPECT_FALSE(hasConnected);

    trusts = true;
    for (int turn = 0; turn < 2; ++turn) {
        session.Run();
        waitFor(State::connecting);
        session.Stop();
    }
    EXPECT_EQ(told.size(), 3u);
}

// All users of a computer have it as their target.
TEST_F(Stories, TheSimulatorOfAnotherUserIsAskedAboutOnce) {
    if (!hasOtherUsers()) GTEST_SKIP() << "needs the right to be another user";
    simulator.kill();
    const auto port = madeBy(anna, [] { return network::UdpSocket({network::anyAddress, protocol::devicePort}); });
    Listening listening;
    session.stateChanged.listen(listening, [&](State) { actFor(session.state() == State::built ? ben : root); });
    trusts = false;
    session.Run();
    waitFor([&] { return !told.empty(); });
    EXPECT_EQ(session.state(), State::built);

    trusts = true;
    for (int turn = 0; turn < 2; ++turn) {
        session.Run();
        waitFor(State::connecting);
        session.Stop();
    }
    EXPECT_THAT(told, ElementsAre(project.GetTargetAddress(), project.GetTargetAddress()));
    actFor(root);
}

TEST_F(Stories, PauseWhileSynchronizingDropsTheRun) {
    Listening listening;
    session.sessionChanged.listen(listening, [&](bool) { session.Pause(); });
    session.Run();
    waitFor(State::paused);
    idle();
    EXPECT_EQ(session.state(), State::paused);
    EXPECT_EQ(prints, "");
}

TEST_F(Stories, StopEndsTheRoadInEveryState) {
    for (const State state : {State::building, State::built, State::connecting, State::uploading, State::uploaded,
                              State::synchronizing, State::debugCommand}) {
        Listening listening;
        bool hasStopped = false;
        loop::Timer stop;
        if (state == State::connecting) simulator.kill();
        if (state == State::connecting)
            project.setTargetAddress("secret@" + project.GetTargetAddress()); // waits for a login
        session.stateChanged.listen(listening, [&](State) {
            EXPECT_TRUE(!hasStopped || isAtRest(session.state())) << int(state);
            if (session.state() == state) stop.startOnce({}, [&] { session.Stop(), hasStopped = true; });
        });
        session.enterEditing();
        session.Run();
        waitFor([&] { return hasStopped && isAtRest(session.state()); });
        idle();
        const State end = state == State::building   ? State::editing
                          : state == State::uploaded ? State::uploaded
                                                     : State::built;
        EXPECT_EQ(session.state(), end) << int(state) << output;
        if (state == State::building) {
            EXPECT_THAT(output, EndsWith("Build stopped.\n"));
        }
        if (state == State::connecting) project.setTargetAddress(project.GetTargetAddress().substr(7));
        if (state == State::connecting) simulator.start();
    }
    EXPECT_THAT(told, ElementsAre());
}

TEST_F(Stories, AnEditDuringABuildLeavesNothingBehind) {
    session.Run();
    session.enterEditing();
    waitFor([&] { return output.ends_with("Build stopped.\n"); });
    EXPECT_EQ(session.state(), State::editing);
    session.Build();
    waitFor(State::built);
    idle();
    EXPECT_THAT(output, Not(HasSubstr("Uploading")));
}

TEST_F(Stories, FailuresEndTheirOperation) {
    core.attempt([&] { session.SelectTarget(); });
    EXPECT_THAT(told, ElementsAre(StartsWith("Unable to open the device explorer.")));

    project.setTargetAddress("192.168.1.5");
    session.Run();
    waitFor([&] { return output.find("Unable to communicate with the target device: ") != output.npos; });
    EXPECT_EQ(session.state(), State::built);

    files::replace(folder / "main.kbs", "wrong");
    session.enterEditing();
    session.Run();
    waitFor(State::editing);
    EXPECT_THAT(output, HasSubstr("main.kbs(1): error"));
}

TEST_F(Stories, ALostPortEndsTheDebugSession) {
    session.Run();
    waitFor(State::running);
    core.target.disconnected(errors::generalFailure, "/dev/ttyUSB0: The device is not ready.");
    EXPECT_EQ(session.state(), State::built);
    EXPECT_THAT(output, HasSubstr("The target device has gone: /dev/ttyUSB0: The device is not ready.\n"));
}

TEST_F(Stories, ADeviceThatDoesNotAnswerIsNamedAndWaitedFor) {
    const auto isTold = [&] { return output.find("does not answer") != output.npos; };
    const std::string waits =
        "The target device UDP://" + simulator.mac() +
        " does not answer. VEXA goes on trying.\n"
        "Debug > Start KvOS Simulator starts the simulated one.\n"
        "Shift+F5 stops the trying. Debug > Select/Manage Target finds the devices that answer.\n";
    core.breakpoints.toggle(*main, 5);
    simulator.kill();
    session.Run();
    waitFor(isTold);
    EXPECT_THAT(output, EndsWith(waits));
    simulator.start();
    EXPECT_EQ(lineOfNextStop(), 7);

    for (const State state : {State::stopped, State::debugCommand}) { // its window was closed, and then a key pressed
        output.clear();
        simulator.kill();
        if (state == State::debugCommand) session.StepOver();
        waitFor(isTold);
        EXPECT_EQ(output, waits);
        EXPECT_EQ(session.state(), state);
    }
}

TEST_F(Stories, ADeviceThatAnotherProgramHasTakenEndsTheSession) {
    const std::string other = folder / "other/";
    files::makeFolders(other);
    files::replace(other + "main.kbs", "Sub on_sys_init()\nEnd Sub\n");
    const auto take = [&](const char* isDebug) {
        files::replace(other + "other.kpr", text::format("[project]\nplatform=simulator\nname=other\ndebug=%s\n"
                                                         "output=other.kpc\n[file1]\npath=main.kbs\ntype=basic\n",
                                                         isDebug));
        ASSERT_EQ(make(other + "other.kpr").exitCode, 0);
        simulator.launch({other + "other.kpc"});
    };
    files::replace(folder / "main.kbs", "Sub on_sys_init()\n    While True\n    Wend\nEnd Sub\n");
    for (const State state : {State::running, State::stopped}) {
        if (state == State::stopped) core.breakpoints.toggle(*main, 1);
        for (const char* isDebug : {"off", "on"}) {
            output.clear();
            session.Run();
            waitFor(state);
            idle();
            idle(); // it has looked, and found its own
            take(isDebug);
            waitFor(State::built);
            EXPECT_THAT(output, EndsWith("Another program has put its own application on the target device UDP://" +
                                         simulator.mac() + ".\nDebug session ended.\n"));
        }
    }
}

TEST_F(Stories, APasswordIsAskedForOnceAndNotStoredUnasked) {
    ASSERT_EQ(simulator.command("K" + protocol::hexText(protocol::passwordDigest("secret"))), "A");
    CPasswordCache saved;
    saved.Open(CPasswordCache::devices);
    ASSERT_TRUE(saved.Write(simulator.mac(), "wrong"));
    core.breakpoints.toggle(*main, 6);
    session.Run();
    EXPECT_EQ(lineOfNextStop(), 7);
    session.Restart();
    waitFor(State::paused);
    EXPECT_THAT(told, ElementsAre("password?"));
    EXPECT_TRUE(saved.IsEmpty());
}

TEST_F(Stories, AReleaseBuildIsUploadedAndRestarted) {
    project.plix->put_DebugMode(VARIANT_FALSE);
    core.breakpoints.setLines(*main, {900});
    session.Run();
    waitFor(State::commanding);
    waitFor(State::uploaded);
    EXPECT_THAT(output, HasSubstr("A release build stops at no breakpoint."));
    EXPECT_THAT(core.breakpoints.linesOf(*main), ElementsAre(900)); // a debug build may have code there
    files::remove(folder / "demo.kpc");
    session.Run();
    EXPECT_EQ(session.state(), State::building);
}

TEST_F(Stories, EveryReadEndsOnceHoweverItEnds) {
    CVexaMemoryReader& reader = *core.memory;
    std::vector<HRESULT> results;
    const auto sink = CVexaMemoryReader::sink([&](HRESULT result, uint32_t, std::span<const BYTE>) {
        results.push_back(result);
        throw std::runtime_error("which keeps no read pending");
    });
    const auto read = [&] {
        ULONG_PTR handle = 0;
        EXPECT_EQ(reader.ReadMemory(0, 2, sink.get(), &handle), S_OK);
        return handle;
    };
    const auto ended = [&] { return reader.isReading() ? std::vector<HRESULT>{E_FAIL} : std::exchange(results, {}); };
    const HRESULT notReady = HRESULT(0x80070015), cancelled = HRESULT(0x800704C7);

    EXPECT_EQ(reader.ReadString(0, sink.get(), nullptr), notReady); // outside a session
    EXPECT_THAT(ended(), ElementsAre());
    core.breakpoints.toggle(*main, 6);
    core.preferences.pcmtrace = true;
    session.Run();
    ASSERT_EQ(lineOfNextStop(), 7);

    const ULONG_PTR first = read(), second = read();
    EXPECT_EQ(second, first + 1);
    EXPECT_EQ(reader.Cancel(first), S_OK);
    EXPECT_EQ(reader.Cancel(first), S_FALSE);
    waitFor([&] { return !reader.isReading(); });
    EXPECT_THAT(ended(), ElementsAre(S_OK));
    idle();
    idle(); // it has asked whose application it is, which is polling
    EXPECT_THAT(output, HasSubstr("<< A**B/00/&h00000000: "));
    EXPECT_THAT(output, Not(HasSubstr("<< A<")));

    read(), read(), read();
    reader.CancelAll();
    EXPECT_THAT(ended(), ElementsAre(cancelled, cancelled, cancelled));

    const LONG_PTR denied = LONG_PTR(read()), failed = LONG_PTR(read());
    core.target.readComplete(5, 0, {}, denied);
    core.target.readComplete(5, 0, {}, denied);
    core.target.readComplete(E_NOTIMPL, 0, {}, failed);
    EXPECT_THAT(ended(), ElementsAre(HRESULT(0x80070005), E_NOTIMPL));

    read();
    core.target.Disconnect();
    EXPECT_EQ(reader.ReadMemory(0, 2, sink.get(), nullptr), notReady);
    EXPECT_THAT(ended(), ElementsAre(cancelled));
}

TEST_F(Stories, ANewAddressCountsAfterARoadThatFailedBehindItsConnection) {
    Listening listening;
    session.stateChanged.listen(listening, [&](State old) {
        if (old != State::connecting) return;
        files::remove(folder / "demo.kpc");
        files::replace(folder / "main.kbs", "wrong");
    });
    session.Run();
    waitFor(State::editing);
    listening.end();

    files::replace(folder / "main.kbs", program);
    project.setTargetAddress("no address");
    core.projectEvents.settingsChanged();
    session.Run();
    waitFor([&] { return output.find("Unable to communicate") != output.npos || isDebugging(session.state()); });
    EXPECT_EQ(session.state(), State::built);
}

TEST_F(Stories, WhatRunsIsWhatTheFilesSay) {
    files::replace(folder / "limit.kbh", "Const LIMIT = 1\n");
    files::replace(folder / "main.kbs", std::string("Include \"limit.kbh\"\n") + program);
    const auto change = [&] { files::replace(folder / "limit.kbh", "Const LIMIT = 2\n"); };
    const auto address = [&] { return core.database.lineFrom(fullPathOf(*main), 9).value().address; };
    const std::pair<std::function<void()>, State> commands[] = {
        {[&] { session.BuildAndUpload(); }, State::uploaded},
        {[&] { session.Run(); }, State::running},
        {[&] { session.SyncDebug(); }, State::running},
        {[&] { session.RunToCursor(address); }, State::stopped},
    };
    session.Build();
    waitFor(State::built);
    core.saving = change; // as by a form that had not told its last entry
    output.clear();
    session.BuildAndUpload();
    waitFor(State::uploaded);
    EXPECT_THAT(output, StartsWith("Building...\n"));
    core.saving = [] {};
    session.Build();
    waitFor(State::built);
    for (const auto& [command, end] : commands)
        for (const bool isChanged : {true, false}) {
            if (isChanged) change();
            output.clear();
            command();
            waitFor([&] { return end == State::running ? isMachineKnown(session.state()) : session.state() == end; });
            EXPECT_EQ(output.starts_with("Building...\n"), isChanged) << output;
            if (!isChanged) {
                EXPECT_THAT(output, StartsWith("Uploading...\nApplication file")) << output;
            }
            change(); // a session keeps its program
            output.clear();
            if (isDebugging(session.state())) session.SyncDebug();
            idle();
            EXPECT_THAT(output, Not(HasSubstr("Building...")));
            session.Stop();
            session.Build();
            waitFor(State::built);
        }
}

TEST_F(Stories, AProgramThatWasBuiltInATerminalIsDebuggedWithItsOwnDatabase) {
    const std::string programs = files::programFolder();
    core.breakpoints.toggle(*main, 8);
    for (const State rest : {State::built, State::uploaded}) {
        rest == State::built ? session.Build() : session.BuildAndUpload();
        waitFor(rest);
        files::replace(folder / "main.kbs", (rest == State::built ? "\n\n" : "\n'\n") + std::string(program));
        const std::vector<std::string> command{
            programs + "forj", folder / "demo.kpr", "-b" + std::string(path::withoutEndSeparators(programs)),
            "-p" + std::string(path::withoutEndSeparators(core.preferences.platforms.GetCurrent()))};
        ASSERT_THAT(process::run(command).output, HasSubstr("Linking..."));
        session.Run();
        EXPECT_EQ(lineOfNextStop(), 9) << output;
        idle(); // the device is asked for its application
        idle();
        EXPECT_EQ(session.state(), State::stopped) << output;
        session.Stop();
    }
}
