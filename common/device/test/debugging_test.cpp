#include "common/device/test/scripted_device.h"

namespace {

const std::string commandDone = "OnDebugCommandComplete 0 Operation comlpeted successfully";
const std::string writeDone = "OnDebugCommandComplete 0 Operation completed successfully";
constexpr HRESULT notReady = HRESULT(0x80070015);

struct Debugging : DeviceTest {
    void SetUp() override {
        DeviceTest::SetUp();
        connect();
        com::check(debuggee->BeginDebug());
        answerState(1);
        takeEvents();
        sentFirst = takeSent();
    }
    void answerTo(uint32_t tag, std::string_view text) { answer(text::format("%s|%08x", text, tag)); }
    void answerState(uint32_t tag, std::string_view state = stopped) { answerTo(tag, state); }
    void answerMemory(uint32_t tag, uint32_t address, std::string_view bytes) {
        answerTo(tag, text::format("A**B/00/&h%08X: %s", address, bytes));
    }
    // Without traces, signs of life and progress.
    std::vector<std::string> takeResults() {
        std::vector<std::string> events = takeEvents();
        std::erase_if(events, [](const std::string& event) {
            return event.starts_with("OnTrace") || event == "OnKeepAlive" || event.starts_with("OnMemoryProgress");
        });
        return events;
    }
    std::vector<std::string> sentFirst;
};

TEST_F(Debugging, BeginsWithTheMachinesState) {
    EXPECT_THAT(sentFirst, ElementsAre("PC|00000001"));
    KAVOR_PCODE_MACHINE_STATE state;
    com::check(debuggee->GetPCodeMachineState(&state));
    EXPECT_EQ(state, (KAVOR_PCODE_MACHINE_STATE{KPCM_MODE_STOPPED_BUSY, 0, {0, 0, 0x200, 0x40, 0}, 0}));
    EXPECT_EQ(debuggee->BeginDebug(), notReady);
    debuggee->Synchronize();
    answerState(2);
    std::string state2 = std::string(stopped) + "|00000002";
    EXPECT_THAT(takeEvents(), ElementsAre("OnTrace 3 PC|00000002", "OnKeepAlive", "OnTrace 4 " + state2, commandDone));
}

TEST_F(Debugging, ReadsLongMemoryInPiecesThatComeInAnyOrder) {
    debuggee->ReadMemory(0x100, 40, 7);
    EXPECT_THAT(takeSent(), ElementsAre("GM0100,10|00000002", "GM0110,10|00000003", "GM0120,08|00000004"));
    KAVOR_PCODE_MACHINE_STATE state;
    EXPECT_EQ(debuggee->GetPCodeMachineState(&state), notReady);
    answerMemory(4, 0x120, "20,21,22,23,24,25,26,27");
    answerMemory(3, 0x110, "10,11,12,13,14,15,16,17,18,19,1A,1B,1C,1D,1E,1F");
    answerMemory(2, 0x100, "00,01,02"); // cut: waits for a whole one
    answerMemory(2, 0x101, "00,01,02,03,04,05,06,07,08,09,0A,0B,0C,0D,0E,0F");
    answerTo(2, "A*R*/00");
    EXPECT_THAT(takeResults(), IsEmpty());
    waitUntil([&] { return false; }, std::chrono::milliseconds(750));
    EXPECT_THAT(takeSent(), ElementsAre("GM0100,10|00000002"));
    answerMemory(2, 0x100, "00,01,02,03,04,05,06,07,08,09,0A,0B,0C,0D,0E,0F");
    EXPECT_THAT(takeResults(),
                ElementsAre("OnReadMemoryComplete 0 100 [000102030405060708090a0b0c0d0e0f101112131415161718"
                            "191a1b1c1d1e1f2021222324252627] 7"));
    EXPECT_EQ(debuggee->GetPCodeMachineState(&state), S_OK);
}

TEST_F(Debugging, ReadsStringsByTheirLength) {
    debuggee->ReadString(0x80, 1);
    answerMemory(2, 0x80, "03,0A");
    answerMemory(3, 0x80, "03,0A,61,62,63");
    EXPECT_THAT(takeSent(), ElementsAre("GM0080,02|00000002", "GM0080,05|00000003"));
    EXPECT_THAT(takeResults(), ElementsAre("OnReadMemoryComplete 0 80 [030a616263] 1"));
}

TEST_F(Debugging, PropertiesWaitForEachOtherAndMemoryWaitsForThem) {
    debuggee->ReadMemory(0x10, 1, 1);
    debuggee->ReadProperty(110, 0x20, 1, 2);
    debuggee->ReadMemory(0x30, 1, 3);
    debuggee->ReadStringProperty(111, 0x40, 4);
    EXPECT_THAT(takeSent(), ElementsAre("GM0010,01|00000002"));
    answerMemory(2, 0x10, "0A");
    EXPECT_THAT(takeSent(), ElementsAre("GP110|00000003"));
    EXPECT_EQ(debuggee->Run(), notReady);
    answerState(3);
    EXPECT_THAT(takeSent(), ElementsAre("GM0020,01|00000004", "GM0030,01|00000005"));
    answerMemory(5, 0x30, "0C");
    answerMemory(4, 0x20, "0B");
    EXPECT_THAT(takeSent(), ElementsAre("GP111|00000006"));
    answerState(6);
    answerMemory(7, 0x40, "00,05");
    answerMemory(8, 0x40, "00,05");
    EXPECT_THAT(takeResults(), ElementsAre("OnReadMemoryComplete 0 10 [0a] 1", "OnReadMemoryComplete 0 30 [0c] 3",
                                           "OnReadMemoryComplete 0 20 [0b] 2", "OnReadMemoryComplete 0 40 [0005] 4"));
    EXPECT_EQ(debuggee->Run(), S_OK);
}

TEST_F(Debugging, WritesMemoryAndProperties) {
    uint8_t bytes[17] = {1, 2, 3};
    debuggee->WriteMemory(0x20, 3, bytes);
    EXPECT_EQ(debuggee->ReadMemory(0, 1, 0), notReady);
    answerState(2);
    debuggee->WriteProperty(110, 0x20, 17, bytes);
    answerState(4);
    answerState(3);
    EXPECT_THAT(takeSent(), ElementsAre("SM0020,01,02,03|00000002",
                                        "SM0020,01,02,03,00,00,00,00,00,00,00,00,00,00,00,00,00|00000003",
                                        "SM0030,00|00000004", "SR110|00000005"));
    EXPECT_THAT(takeResults(), ElementsAre(writeDone));
    answerState(5);
    EXPECT_THAT(takeResults(), ElementsAre(writeDone));
}

TEST_F(Debugging, NothingToTransferEndsAfterTheCall) {
    debuggee->ReadMemory(0x100, 0, 1);
    debuggee->ReadProperty(110, 0x100, 0, 2);
    EXPECT_THAT(takeResults(), IsEmpty());
    waitUntil([&] { return debuggee->WriteMemory(0x100, 0, nullptr) == S_OK; });
    EXPECT_THAT(takeResults(), ElementsAre("OnReadMemoryComplete 0 100 [] 1", "OnReadMemoryComplete 0 100 [] 2"));
    waitUntil([&] { return debuggee->WriteProperty(110, 0x100, 0, nullptr) == S_OK; });
    debuggee->Cancel();
    EXPECT_THAT(takeResults(), ElementsAre(writeDone, "OnDebugCommandComplete 1223 Operation cancelled"));
    EXPECT_THAT(takeSent(), IsEmpty());
}

TEST_F(Debugging, CommandsCarryTheBreakpoints) {
    ULONG breakpoints[] = {0x12, 0x34};
    debuggee->SetCodeBreakpoints(breakpoints, 2);
    uint32_t tag = 2;
    struct {
        std::function<HRESULT()> call;
        std::string command;
    } cases[] = {
        {[&] { return debuggee->Run(); }, "PR+0012,0034"},
        {[&] { return debuggee->RunTo(0x102); }, "PR0102+0012,0034"},
        {[&] { return debuggee->StepInto(0x102, 12); }, "PO0102-c+0012,0034"},
        {[&] { return debuggee->StepOver(0x102, 12); }, "PO0102-c,0040+0012,0034"},
        {[&] { return debuggee->StepOut(); }, "PO0200-0,003f+0012,0034"},
        {[&] { return debuggee->SetCodeBreakpoints(breakpoints, 1); }, ""},
        {[&] { return debuggee->LastRunCommand(); }, "PO0200-0,003f+0012"},
        {[&] { return debuggee->StepInstruction(); }, "PS"},
        {[&] { return debuggee->LastRunCommand(); }, "PS"},
        {[&] { return debuggee->Break(); }, "PB"},
        {[&] { return debuggee->Restart(); }, "E"},
        {[&] { return debuggee->SetRegisterValue(0, 0x12345678); }, "SA12345678"},
        {[&] { return debuggee->SetRegisterValue(1, 0x2A); }, "SB002a"},
        {[&] { return debuggee->SetRegisterValue(2, 0x2A); }, "SP002a"},
        {[&] { return debuggee->SetRegisterValue(3, 1); }, "SS0001"},
        {[&] { return debuggee->SetRegisterValue(4, 7); }, "SF0007"},
    };
    for (auto& [call, command] : cases) {
        EXPECT_EQ(call(), S_OK) << command;
        if (command.empty()) continue;
        EXPECT_THAT(takeSent(), ElementsAre(text::format("%s|%08x", command, tag)));
        EXPECT_EQ(debuggee->Run(), notReady);
        answerState(tag++);
        EXPECT_THAT(takeResults(), ElementsAre(commandDone));
    }
    EXPECT_EQ(debuggee->SetRegisterValue(5, 0), E_INVALIDARG);
    EXPECT_EQ(debuggee->SetMemoryBreakpoints(nullptr, 0), E_NOTIMPL);

    debuggee->Run();
    answerState(tag++, running);
    takeSent();
    debuggee->SetCodeBreakpoints(nullptr, 0); // at once while the machine runs
    EXPECT_THAT(takeSent(), ElementsAre(text::format("CB|%08x", tag)));
    debuggee->EndDebug();
    EXPECT_EQ(debuggee->SetCodeBreakpoints(breakpoints, 1), S_OK);
}

// Nobody knows how old a report is, so it only makes the object ask.
TEST_F(Debugging, TheStateIsWhatTheDeviceAnswersBehindAReport) {
    const std::string report = "J" + std::string(stopped.substr(1));
    debuggee->Run();
    answerTo(2, "R");
    answerTo(2, "A**B/00");
    EXPECT_THAT(takeResults(), ElementsAre("OnError 8007000d Invalid PCM state response"));
    answerState(2, running);
    EXPECT_THAT(takeResults(), ElementsAre(commandDone));
    answer(running); // to the keep-alive
    EXPECT_THAT(takeSent(), ElementsAre("PR+|00000002"));
    takeEvents();

    answer(report); // late: the machine has gone on since
    answer(report);
    EXPECT_THAT(takeSent(), ElementsAre("PC|00000003"));
    answerState(3, running);
    EXPECT_THAT(takeResults(), IsEmpty());
    EXPECT_THAT(takeSent(), ElementsAre("PC|00000004")); // the second one may have come behind the answer
    answerState(4);
    EXPECT_THAT(takeResults(), ElementsAre("OnPCodeMachineStateChange"));
    answer(report);
    answer(stopped);
    EXPECT_THAT(takeSent(), IsEmpty());
}

TEST_F(Debugging, ReportsWaitForWhatGoesOn) {
    const std::string report = "J" + std::string(stopped.substr(1));
    debuggee->Run();
    answer(report); // it has overtaken the reply
    answerState(2, running);
    EXPECT_THAT(takeResults(), ElementsAre(commandDone));
    EXPECT_THAT(takeSent(), ElementsAre("PR+|00000002", "PC|00000003"));
    debuggee->ReadMemory(0x10, 1, 1);
    answerState(3); // while nobody may read the state
    answerMemory(4, 0x10, "0A");
    EXPECT_THAT(takeSent(), ElementsAre("GM0010,01|00000004", "PC|00000005"));
    answerState(5);
    EXPECT_THAT(takeResults(), ElementsAre("OnReadMemoryComplete 0 10 [0a] 1", "OnPCodeMachineStateChange"));

    answer(running);
    debuggee->StepInstruction(); // whose reply tells the state too
    answerState(6, running);
    answerState(7);
    EXPECT_THAT(takeResults(), ElementsAre(commandDone));
    debuggee->Run();
    EXPECT_THAT(takeSent(), ElementsAre("PC|00000006", "PS|00000007", "PR+|00000008"));
}

TEST_F(Debugging, TheStopCodeBelongsToWhereTheMachineHasStopped) {
    std::string fault(stopped);
    fault.replace(fault.find("/00"), 3, "/02");
    auto errorAfter = [&, tag = 2u](HRESULT command) mutable {
        EXPECT_EQ(command, S_OK);
        answerState(tag++, fault);
        KAVOR_PCODE_MACHINE_STATE state{};
        EXPECT_EQ(debuggee->GetPCodeMachineState(&state), S_OK);
        return state.m_lError;
    };
    EXPECT_EQ(errorAfter(debuggee->Run()), 2);
    EXPECT_EQ(errorAfter(debuggee->SetRegisterValue(0, 1)), 2);
    EXPECT_EQ(errorAfter(debuggee->SetRegisterValue(2, 0x300)), 0);
    EXPECT_EQ(errorAfter(debuggee->Synchronize()), 0);
    EXPECT_EQ(errorAfter(debuggee->StepInstruction()), 2);
}

TEST_F(Debugging, CancelledReadsMakeWayForTheOthers) {
    debuggee->ReadProperty(110, 0x10, 1, 1);
    debuggee->ReadMemory(0x20, 20, 2);
    debuggee->ReadMemory(0x40, 1, 3);
    EXPECT_EQ(debuggee->CancelRead(9), HRESULT(0x80070002));
    debuggee->CancelRead(1);
    debuggee->CancelRead(2);
    answerMemory(5, 0x40, "0A");
    EXPECT_THAT(takeSent(),
                ElementsAre("GP110|00000002", "GM0020,10|00000003", "GM0030,04|00000004", "GM0040,01|00000005"));
    EXPECT_THAT(takeResults(), ElementsAre("OnReadMemoryComplete 1223 10 [] 1", "OnReadMemoryComplete 1223 20 [] 2",
                                           "OnReadMemoryComplete 0 40 [0a] 3"));
    EXPECT_EQ(debuggee->Run(), S_OK);
    debuggee->EndDebug();
    EXPECT_THAT(takeResults(), ElementsAre("OnDebugCommandComplete 1223 Operation cancelled"));
    EXPECT_EQ(debuggee->Run(), notReady);
    EXPECT_EQ(debuggee->BeginDebug(), S_OK);
}

TEST_F(Debugging, ProgressIsThatOfAllReads) {
    debuggee->ReadMemory(0x100, 32, 1);
    debuggee->ReadMemory(0x200, 33, 2);
    answerMemory(2, 0x100, "00,01,02,03,04,05,06,07,08,09,0A,0B,0C,0D,0E,0F");
    answerMemory(6, 0x220, "00");
    debuggee->CancelRead(2);
    debuggee->CancelRead(1);
    std::vector<std::string> events = takeEvents();
    std::erase_if(events, [](const std::string& event) { return !event.starts_with("OnMemoryProgress"); });
    EXPECT_THAT(events, ElementsAre("OnMemoryProgress 20", "OnMemoryProgress 40", // 2 of 5 pieces
                                    "OnMemoryProgress 60", "OnMemoryProgress 50", "OnMemoryProgress 100"));
}

TEST_F(Debugging, AsksForTheStateEveryTwoSeconds) {
    waitUntil([&] { return !takeSent().empty(); }, std::chrono::milliseconds(2200));
    EXPECT_THAT(takeEvents(), ElementsAre("OnTrace 5 PC"));
    debuggee->EndDebug();
}

}
