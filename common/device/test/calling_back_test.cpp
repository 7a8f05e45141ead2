// Sinks that call back from their events, and calls and replies in any order: the object survives, whatever was
// accepted ends once, and the object can always be freed for new work.

#include "common/device/test/scripted_device.h"
#include "system/files.h"

#include <random>

namespace {

struct CallingBack : DeviceTest {
    using Step = std::function<void()>;

    void SetUp() override {
        DeviceTest::SetUp();
        files::replace(path, std::string(512, 'x'));
    }
    void TearDown() override {
        reaction = nullptr;
        release();
        files::remove(path);
    }

    static std::string replyTo(const std::string& request) {
        if (request[0] == 'D' || request[0] == 'M') return "A" + request.substr(1, 2);
        std::string tag = request.find('|') == request.npos ? "" : request.substr(request.find('|'));
        if (request[0] == 'Y') return "A0123456789ABCDEF" + tag;
        if (request[0] == 'X') return "A<SIMULATOR-3.60.94>/" + tag;
        if (!request.starts_with("GM")) return std::string(request.starts_with("PO") ? running : stopped) + tag;
        auto address = uint32_t(strtoul(request.c_str() + 2, nullptr, 16));
        std::vector<uint8_t> bytes(strtoul(request.c_str() + request.find(',') + 1, nullptr, 16), 3);
        return protocol::formatMemory({}, address, bytes) + tag;
    }

    // A client's whole day. Each step is one call, or the replies to what has been sent.
    std::vector<Step> day() {
        Step reply = [this] {
            for (const std::string& request : takeSent())
                answer(replyTo(request));
        };
        std::vector<Step> steps{
            [this] { connection->put_Address(Bstr("secret@0.1.2.3.4.5")); },
            [this] { connection->Connect(); },
            reply,
            reply,
            [this] { commands->Command(Bstr("B"), 0); },
            [this] { load(); },
            [this] { debuggee->BeginDebug(); },
        };
        std::vector<Step> work{
            reply,
            [this] { debuggee->ReadMemory(0x100, 20, 1); },
            [this] { debuggee->ReadStringProperty(110, 0x100, 2); },
            [this] { debuggee->ReadMemory(0x100, 0, 3); },
            reply,
            reply,
            [this] { debuggee->CancelRead(2); },
            [this] { loop::MessageLoop::current().dispatchWaiting(); },
            [this] { debuggee->WriteProperty(110, 0x100, 20, bytes); },
            reply,
            reply,
            [this] { debuggee->Run(); },
        };
        for (int i = 0; i < 4; ++i)
            steps.insert(steps.end(), work.begin(), work.end());
        steps.push_back([this] { debuggee->EndDebug(); });
        steps.push_back([this] { loader->Cancel(); });
        steps.push_back([this] { connection->Disconnect(); });
        return steps;
    }
    void live(const std::vector<Step>& steps) {
        for (const Step& step : steps)
            if (device) step();
    }
    HRESULT load() { return loader->Load(Bstr(path), 1); }

    uint8_t bytes[20] = {};
    std::string path = testing::TempDir() + text::format("calling-back-%d.kpc", getpid());
};

TEST_F(CallingBack, MayReleaseTheObjectInAnyEvent) {
    live(day());
    size_t count = takeEvents().size();
    ASSERT_GT(count, 100u);
    for (size_t last = 0; last < count; ++last) {
        create();
        takeSent();
        size_t heard = 0;
        reaction = [&](const std::string&) {
            if (heard++ == last) release();
        };
        live(day());
        EXPECT_FALSE(device) << last;
    }
}

// More of it: --gtest_filter=*AnyOrderOf* --gtest_shuffle --gtest_repeat=1000 tries other sequences each time.
TEST_F(CallingBack, AnyOrderOfCallsAndRepliesCanBeEnded) {
    std::mt19937 random(unsigned(testing::UnitTest::GetInstance()->random_seed()));
    auto below = [&](size_t limit) { return random() % limit; };

    // What the object has accepted, and what has ended.
    std::map<std::string, int> begun, ended;
    auto begin = [&](const char* end, HRESULT result) { begun[end] += result == S_OK; };
    const char *commandEnd = "OnDebugCommandComplete", *readEnd = "OnReadMemoryComplete", *loadEnd = "OnLoadComplete",
               *otherEnd = "OnCommandComplete";
    connection->put_Address(Bstr("0.1.2.3.4.5"));
    const std::vector<Step> calls{
        [&] { connection->Connect(); },
        [&] { connection->Disconnect(); },
        [&] { connection->put_Address(Bstr(below(2) ? "secret@0.1.2.3.4.5" : "0.1.2.3.4.5")); },
        [&] { adapters = below(3); },
        [&] { begin(otherEnd, commands->Command(Bstr("B"), 0)); },
        [&] { commands->Cancel(); },
        [&] { begin(loadEnd, load()); },
        [&] { loader->put_CacheUnit(LONG(below(3) * 128)); },
        [&] { loader->Cancel(); },
        [&] { begin(commandEnd, debuggee->BeginDebug()); },
        [&] { debuggee->EndDebug(); },
        [&] { debuggee->Cancel(); },
        [&] { begin(commandEnd, debuggee->StepOver(0x100, 4)); },
        [&] { begin(commandEnd, debuggee->LastRunCommand()); },
        [&] { begin(commandEnd, debuggee->WriteMemory(0x100, ULONG(below(20)), bytes)); },
        [&] { begin(commandEnd, debuggee->WriteProperty(110, 0x100, ULONG(below(20)), bytes)); },
        [&] { begin(readEnd, debuggee->ReadMemory(0x100, ULONG(below(40)), LONG_PTR(below(3)))); },
        [&] { begin(readEnd, debuggee->ReadString(0x100, LONG_PTR(below(3)))); },
        [&] { begin(readEnd, debuggee->ReadProperty(110, 0x100, ULONG(below(20)), LONG_PTR(below(3)))); },
        [&] { begin(readEnd, debuggee->ReadStringProperty(110, 0x100, LONG_PTR(below(3)))); },
        [&] { debuggee->CancelRead(LONG_PTR(below(3))); },
    };
    std::vector<std::string> sent;
    auto reply = [&] {
        for (std::string& request : takeSent())
            sent.push_back(std::move(request));
        if (sent.empty()) return;
        std::string text = replyTo(sent[sent.size() - 1 - below(std::min<size_t>(sent.size(), 4))]);
        switch (below(10)) {
        case 0: text[0] = "ABCDFJORS"[below(9)]; break;
        case 1: text.resize(below(text.size())); break;
        case 2: text[below(text.size())] = char(random()); break;
        }
        answer(text);
    };
    int depth = 0;
    reaction = [&](const std::string& event) {
        ++ended[event.substr(0, event.find(' '))];
        if (depth >= 3 || below(8)) return;
        ++depth;
        calls[below(calls.size())]();
        --depth;
    };

    for (int round = 0; round < 300; ++round) {
        for (int step = 0; step < 100; ++step) {
            if (below(3))
                reply();
            else
                calls[below(calls.size())]();
            if (!below(10)) loop::MessageLoop::current().dispatchWaiting();
        }
        depth = 3; // sinks only listen now
        commands->Cancel();
        loader->Cancel();
        debuggee->EndDebug();
        connection->Disconnect();
        for (const char* end : {commandEnd, readEnd, loadEnd, otherEnd})
            ASSERT_EQ(begun[end], ended[end]) << end << " in round " << round;
        ASSERT_FALSE(isConnected());

        adapters = 1;
        int connected = ended["OnConnectComplete"];
        connect();
        ASSERT_EQ(ended["OnConnectComplete"], connected + 1);
        begin(loadEnd, load());
        begin(commandEnd, debuggee->BeginDebug());
        ASSERT_EQ(begun[loadEnd] + begun[commandEnd], ended[loadEnd] + ended[commandEnd] + 2);
        depth = 0;
    }
}

}
