#include "common/device/test/scripted_device.h"

namespace {

struct Commanding : DeviceTest {
    void SetUp() override {
        DeviceTest::SetUp();
        connect();
        takeEvents();
    }
    void command(const char* text) { com::check(commands->Command(Bstr(text), 0)); }
};

TEST_F(Commanding, RepliesFindTheirCommands) {
    command("B");
    command("K");
    EXPECT_THAT(takeSent(), ElementsAre("B|00000001", "K|00000002"));
    answer("C|00000002");
    answer("A|00000007");
    answer("A");
    answer("A1/a|b|00000001");
    answer("A1/a|b|00000001");
    EXPECT_THAT(takeEvents(), ElementsAre("OnCommandComplete 0 Device returned error code C",
                                          "OnCommandComplete 0 Operation completed successfully A1/a|b"));
}

TEST_F(Commanding, WithoutTagsOneRunsAtATime) {
    commands->put_Flags(2);
    command("B");
    command("K");
    EXPECT_THAT(takeSent(), ElementsAre("B"));
    answer("A");
    answer("A");
    command("K");
    EXPECT_THAT(takeSent(), ElementsAre("K"));
    EXPECT_THAT(takeEvents(), ElementsAre("OnCommandComplete 0 Operation completed successfully A"));
}

TEST_F(Commanding, WhenTheLastOneEndsTheOtherPartsAskAgain) {
    debuggee->BeginDebug();
    command("B");
    command("K");
    takeSent();
    answer("A|00000002");
    EXPECT_THAT(takeSent(), IsEmpty());
    answer("A|00000003");
    EXPECT_THAT(takeSent(), ElementsAre("PC|00000001"));
    debuggee->EndDebug();
}

TEST_F(Commanding, FourAreOnTheWireUntilTheyAreAnswered) {
    for (const char* text : {"a", "b", "c", "d", "e", "f"})
        command(text);
    EXPECT_THAT(takeSent(), ElementsAre("a|00000001", "b|00000002", "c|00000003", "d|00000004"));
    answer("A|00000002");
    answer("A|00000003");
    EXPECT_THAT(takeSent(), ElementsAre("e|00000005", "f|00000006"));

    waitUntil([&] { return false; }, std::chrono::milliseconds(400));
    EXPECT_THAT(takeSent(), IsEmpty());
    waitUntil([&] { return false; }, std::chrono::milliseconds(350));
    EXPECT_THAT(takeSent(), ElementsAre("a|00000001", "d|00000004", "e|00000005", "f|00000006"));

    takeEvents();
    commands->Cancel();
    EXPECT_EQ(takeEvents(), std::vector<std::string>(4, "OnCommandComplete 1223 Operation cancelled "));
    waitUntil([&] { return false; }, std::chrono::milliseconds(750));
    EXPECT_THAT(takeSent(), IsEmpty());
}

}
