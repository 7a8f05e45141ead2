#include "norik/test/listener.h"
#include "norik/xmodem.h"
#include "testing/devices/serial_line.h"

#include <sys/wait.h>

namespace {

const std::string EOT = "\x04", ACK = "\x06", NAK = "\x15", CAN = "\x18";

// With pipes between rx and the line: right on a pseudo-terminal its last ACK is often lost when it ends.
std::string receiveWithRx(PseudoTerminal& terminal, const std::string& options, const std::function<void()>& send) {
    TemporaryFolder folder;
    std::string command = text::format("cd '%s' && cat | rx -q -b %s received 2>/dev/null | cat", folder / "", options);
    pid_t child = fork();
    if (!child) {
        setpgid(0, 0);
        dup2(terminal.descriptor(), 0);
        dup2(terminal.descriptor(), 1);
        fcntl(0, F_SETFL, O_RDWR); // blocking
        execl("/bin/sh", "sh", "-c", command.c_str(), nullptr);
        _exit(127);
    }
    setpgid(child, child);
    send();
    kill(-child, SIGKILL);
    waitpid(child, nullptr, 0);
    return files::readText(folder / "received");
}

TEST(Xmodem, IsUnderstoodByRx) {
    std::mt19937 random;
    for (auto [options, size] : {std::pair{"", 1000u}, {"-c", 1000u}, {"", 300 * 128u}}) {
        const std::string file = randomBytes(random, size);
        PseudoTerminal terminal;
        Listener loader(u"fxd.serialloader");
        EXPECT_EQ(loader.connect(terminal.path()), "0 Serial connection established");
        std::string received = receiveWithRx(terminal, options, [&] { EXPECT_EQ(loader.load(file), firmwareDone); });
        EXPECT_TRUE(received == file + std::string(-size % 128, '\x1A')) << options << " " << received.size();
        EXPECT_TRUE(std::ranges::is_sorted(loader.progress));
        EXPECT_EQ(loader.progress.back(), 100);
    }
}

// The receiver's words, and what comes of each: "1+" is block 1 with checksum, "1c" with CRC.
TEST(Xmodem, DoesWhatTheReceiverSays) {
    using Words = std::vector<std::string>;
    auto times = [](size_t count, Words words, const std::string& word) {
        words.insert(words.end(), count, word);
        return words;
    };
    const std::string quiet; // until the sender goes on by itself
    const std::pair<Words, std::string> cases[] = {
        {{NAK, ACK, ACK, ACK}, "1+ 2+ 50% EOT 100% sent"},
        {{"C", NAK, ACK, "C", ACK, NAK, ACK}, "1c 1c 2c 50% EOT 100% EOT sent"},
        {{"CCC", "C", ACK + ACK}, "1c 1c 2c 50%"},
        {{"C", "C", ACK, ACK, quiet, NAK, ACK, NAK, ACK}, "1c 1c 2c 50% 2c EOT 100% EOT sent"},
        {{"C", "C", NAK, ACK, quiet, ACK, ACK}, "1c 1c 2c 50% EOT 100% sent"},
        {{"Copyright", ACK, "boot\r\n" + NAK}, "1+"},
        {{NAK, "C", "noise"}, "1+ 1c"},
        {{CAN}, "failed"},
        {{NAK, ACK, CAN + CAN + "\b\b"}, "1+ 2+ 50% failed"},
        {times(10, {NAK}, NAK), "1+ 1+ 1+ 1+ 1+ 1+ 1+ 1+ 1+ 1+ CAN failed"},
        {times(9, {NAK, NAK, ACK}, NAK), "1+ 1+ 2+ 50% 2+ 2+ 2+ 2+ 2+ 2+ 2+ 2+ 2+"},
    };
    for (const auto& [words, expected] : cases) {
        std::string log;
        auto write = [&](std::string_view packet) {
            log += packet == EOT         ? " EOT"
                   : packet == CAN + CAN ? " CAN"
                                         : text::format(" %d%c", packet[1], packet.size() == 133 ? 'c' : '+');
        };
        XmodemSender sender(std::string(129, 'x'),
                            {write, [&](int percentage) { log += text::format(" %d%%", percentage); },
                             [&](bool isSent) { log += isSent ? " sent" : " failed"; }});
        for (const std::string& word : words) {
            if (word == quiet)
                runUntil([&] { return log.ends_with("%"); });
            else
                sender.receive(word);
            runUntil([&] { return !log.empty(); }, 100ms);
        }
        runUntil([&] { return log == " " + expected; }, 2s);
        EXPECT_EQ(log, " " + expected);
    }
}

TEST(Xmodem, WaitsForTheReceiverWithoutLimitButNotForAnAnswer) {
    int packets = 0;
    std::optional<bool> outcome;
    XmodemSender sender(
        "x",
        {[&](std::string_view packet) { packets += packet.size() > 128; }, {}, [&](bool isSent) { outcome = isSent; }},
        2ms);
    runFor(100ms);
    EXPECT_EQ(outcome, std::nullopt);
    sender.receive("C");
    runUntil([&] { return outcome.has_value(); });
    EXPECT_EQ(outcome, false);
    EXPECT_EQ(packets, 10);
}

TEST(Xmodem, EndsAlsoWithAReceiverThatRefusesWithoutPause) {
    std::optional<bool> outcome;
    XmodemSender sender("x", {[](std::string_view) {}, {}, [&](bool isSent) { outcome = isSent; }}, 200ms);
    sender.receive("C");
    runFor(100ms);
    sender.receive("C"); // has crossed the first block, which is now twice on its way
    for (int i = 0; i < 300 && !outcome; ++i) {
        sender.receive(NAK);
        runFor(10ms);
    }
    EXPECT_EQ(outcome, false);
}

class SerialLoader : public testing::Test {
protected:
    std::string nextBytes(size_t count) {
        std::string bytes;
        runUntil([&] { return (bytes += terminal.read()).size() >= count; });
        return bytes;
    }

    PseudoTerminal terminal;
    Listener loader{u"fxd.serialloader"};
};

TEST_F(SerialLoader, RefusesWhatItCannotSend) {
    EXPECT_EQ(loader.load("not connected"), "refused 80070015");
    loader.connect(terminal.path());
    EXPECT_EQ(loader.load(""), "refused 8007000B");
    EXPECT_EQ(loader.after(loader.as<IKvLoader>()->Load(Bstr("/no-such-file"), 0)), "refused 80070002");
    EXPECT_EQ(loader.startLoading("first"), S_OK);
    EXPECT_EQ(loader.load("second"), "refused 80070015");
    EXPECT_EQ(loader.after(loader.as<IKvConnection>()->Disconnect()), "1223 Loading is cancelled by user.");
    EXPECT_EQ(loader.next(), "0 Connection closed");
}

TEST_F(SerialLoader, RemembersAnEarlyRequestAndTellsTheReceiverOfACancel) {
    loader.connect(terminal.path());
    terminal.write(NAK);
    runFor(50ms);
    loader.startLoading(std::string(129, '\x01'));
    EXPECT_EQ(nextBytes(132), "\x01\x01\xFE" + std::string(128, '\x01') + "\x80");
    EXPECT_THAT(loader.progress, IsEmpty());
    loader.reaction = [&](DISPID event) {
        event == _IKvLoaderEvents::OnLoadProgress ? void(loader.as<IKvLoader>()->Cancel()) : loader.release();
    };
    terminal.write(ACK);
    EXPECT_EQ(loader.next(), "1223 Loading is cancelled by user.");
    EXPECT_THAT(loader.progress, ElementsAre(50));
    EXPECT_EQ(nextBytes(134).substr(132), CAN + CAN);
}

TEST_F(SerialLoader, SurvivesRandomBytes) {
    loader.connect(terminal.path());
    std::mt19937 random;
    for (int upload = 0; upload < 10; ++upload) {
        terminal.read();
        loader.startLoading(std::string(1000, 'x'));
        terminal.write("C");
        runUntil([&] { return !terminal.read().empty(); }, 100ms);
        std::string outcome;
        do
            terminal.write(randomBytes(random, 1 + random() % 40));
        while ((outcome = loader.next(1ms)) == "nothing");
        EXPECT_THAT(outcome, testing::AnyOf(firmwareDone, firmwareFailed));
    }
}

}
