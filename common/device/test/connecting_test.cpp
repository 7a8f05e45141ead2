#include "common/device/test/scripted_device.h"

namespace {

using Connecting = DeviceTest;

TEST_F(Connecting, UsesTheOnlyAdapterWithoutAsking) {
    connect();
    EXPECT_TRUE(isConnected());
    EXPECT_THAT(takeEvents(), ElementsAre("OnConnectComplete 0 Test connection established"));
    connection->Connect();
    EXPECT_THAT(takeEvents(), IsEmpty());
    EXPECT_THAT(takeSent(), IsEmpty());

    connection->Disconnect();
    connection->Disconnect();
    EXPECT_FALSE(isConnected());
    EXPECT_THAT(takeEvents(), ElementsAre("OnDisconnect 0 Connection closed"));
}

TEST_F(Connecting, TellsWhatIsWrongWithTheAdapters) {
    adapters = 0;
    connect();
    brokenPorts = {1};
    adapters = 1;
    connect(); // opens one port to see whether the adapter is usable, and one to work with
    EXPECT_THAT(takeEvents(),
                ElementsAre("OnConnectComplete 31 Test failed (could not find a suitable network interface).",
                            "OnConnectComplete 31 Test failed (could not connect to the network interface)."));
    EXPECT_FALSE(isConnected());
}

TEST_F(Connecting, TakesTheAdapterThroughWhichTheDeviceAnswers) {
    adapters = 3;
    brokenPorts = {0, 3};
    connect();
    EXPECT_THAT(takeSent(), ElementsAre("X", "X"));
    receive("[000.001.002.003.004.006]A<OTHER-1.2.3>/", 1);
    receive("nonsense", 1);
    waitUntil([&] { return openedPorts() > 3; }, std::chrono::milliseconds(1100));
    EXPECT_THAT(takeSent(), ElementsAre("X", "X"));
    EXPECT_THAT(takeEvents(), IsEmpty());

    receive("[000.001.002.003.004.005]A<SIMULATOR-3.60.94>/", 2);
    EXPECT_TRUE(isConnected());
    commands->Command(Bstr("B"), 0);
    EXPECT_THAT(takeSent(), ElementsAre("B|00000001"));
    takeEvents();
    receive("[000.001.002.003.004.005]A|00000001", 1); // closed
    EXPECT_THAT(takeEvents(), IsEmpty());
}

// As with a computer that isn't in its network yet.
TEST_F(Connecting, FindsTheDeviceBehindAnAdapterThatComesLater) {
    needsAnswer = true;
    create();
    connect();
    EXPECT_FALSE(isConnected());
    adapters = 2;
    waitUntil([&] { return openedPorts() > 2; }, std::chrono::milliseconds(1500));
    EXPECT_THAT(takeSent(), ElementsAre("X", "X", "X"));
    receive("[000.001.002.003.004.005]A<SIMULATOR-3.60.94>/", 2);
    EXPECT_TRUE(isConnected());
}

TEST_F(Connecting, DisconnectEndsAChoiceAndALogin) {
    adapters = 2;
    connect(u"secret@0.1.2.3.4.5");
    connection->Disconnect();
    receive("[000.001.002.003.004.005]A<SIMULATOR-3.60.94>/", 0);
    EXPECT_FALSE(isConnected());

    adapters = 1;
    takeSent();
    connection->Connect();
    EXPECT_THAT(takeSent(), ElementsAre("Y|00000001"));
    connection->Disconnect();
    answer("C|00000001");
    EXPECT_FALSE(isConnected());
    EXPECT_THAT(takeEvents(), IsEmpty());

    connection->Connect();
    commands->Cancel();
    connection->Connect();
    answer("C|00000003");
    EXPECT_THAT(takeEvents(), ElementsAre("OnConnectComplete 1223 Operation cancelled", //
                                          "OnConnectComplete 0 Login successful"));
}

TEST_F(Connecting, ProvesThePasswordAndReadsTheOutcome) {
    // printf 'p@ss' | openssl md5 -binary > key; printf 0123456789ABCDEF | cat key - | md5sum
    const std::string login = "L" + protocol::loginText(protocol::passwordDigest("p@ss"), "0123456789ABCDEF");
    struct {
        std::string challenge, outcome; // no outcome: nothing more is asked
        std::string event;
    } cases[] = {
        {"A0123456789ABCDEF", "A", "0 Login successful"},
        {"A0123456789ABCDEF", "B", "2404 Device in use"},
        {"A0123456789ABCDEF", "D", "5 Access denied"},
        {"A0123456789ABCDEF", "F", "13 Login failed"},
        {"C", "", "0 Login successful"}, // it has no passwords
        {"B", "", "2404 Device in use"},
    };
    for (LONG flags : {0, 2}) {
        commands->put_Flags(flags);
        uint32_t tag = 0;
        for (auto& [challenge, outcome, event] : cases) {
            auto tagged = [&](const std::string& text) { return flags ? text : text + text::format("|%08x", tag); };
            auto nextTag = [&] {
                std::vector<std::string> sent = takeSent();
                std::string last = sent.empty() ? "" : sent.back();
                tag = protocol::splitTag(last).tag;
                return last.substr(0, last.find('|'));
            };
            connect(u"p@ss@0.1.2.3.4.5");
            EXPECT_EQ(nextTag(), "Y");
            answer(tagged(challenge));
            if (!outcome.empty()) {
                EXPECT_EQ(nextTag(), login);
                answer(tagged(outcome));
            }
            EXPECT_THAT(takeEvents(), ElementsAre("OnConnectComplete " + event));
            EXPECT_EQ(isConnected(), event[0] == '0');
            connection->Disconnect();
            takeEvents();
            takeSent();
        }
    }
}

TEST_F(Connecting, AddressesAreCheckedAndKept) {
    struct {
        std::u16string_view text;
        HRESULT result;
    } cases[] = {
        {u"0.1.2.3.4.5", S_OK},         {u"a@b@0.1.2.3.4.5", S_OK},    {u"@256.257.2.3.4.5.9", S_OK},
        {u"0.1.2.3.4", E_INVALIDARG},   {u"0.1.2.3.4.", E_INVALIDARG}, {u"x@", E_INVALIDARG},
        {u"0.1.2.3.4.x", E_INVALIDARG},
    };
    std::u16string_view kept;
    for (auto& [text, result] : cases) {
        EXPECT_EQ(connection->put_Address(Bstr(text)), result) << text::narrow(text);
        if (result == S_OK) kept = text;
        Bstr stored;
        connection->get_Address(stored.put());
        EXPECT_EQ(stored.view(), kept);
    }
    connection->put_Address(nullptr);
    Bstr stored;
    EXPECT_EQ(connection->get_Address(stored.put()), S_OK);
    EXPECT_EQ(stored.get(), nullptr);
}

TEST_F(Connecting, EveryFaceBelongsToTheObject) {
    EXPECT_EQ(device.as<IKvLoader>().get(), device.as<IKvCachingLoader>().get());
    EXPECT_EQ(device.as<IDispatch>().get(), connection.get());
    EXPECT_EQ(commands.as<IUnknown>(), debuggee.as<IUnknown>());
    EXPECT_TRUE(loader.as<IKvSendImmediate>());

    connection->put_Address(Bstr("0.1.2.3.4.5"));
    com::check(invoke(connection.get(), 153, DISPATCH_METHOD, {}));
    EXPECT_TRUE(isConnected());
    com::check(invoke(commands.get(), 170, DISPATCH_METHOD, {u"B", device.as<IUnknown>().get()}));
    takeEvents();
    answer("A|00000001");
    EXPECT_THAT(takeEvents(), ElementsAre("OnCommandComplete 0 Operation completed successfully A object"));
    const uint8_t command[] = {'E'};
    device.as<IKvSendImmediate>()->SendImmediate(command, 1);
    EXPECT_THAT(takeSent(), ElementsAre("B|00000001", "E"));
}

}
