#include "norik/test/listener.h"
#include "simulator/host/udp_transport.h"
#include "system/host.h"
#include "testing/devices/counting_image.h"
#include "testing/devices/fast_clock.h"
#include "testing/devices/restarting_device.h"
#include "testing/devices/serial_line.h"

namespace {

using protocol::serialFrame;

std::string nextBytes(PseudoTerminal& terminal) {
    std::string bytes;
    runUntil([&] { return !(bytes += terminal.read()).empty(); });
    return bytes;
}

void answerTheCall(PseudoTerminal& terminal) {
    EXPECT_EQ(nextBytes(terminal), serialFrame("_?"));
    terminal.write(serialFrame("[000.001.002.003.004.200]A"));
}

TEST(SerialDevice, LoadsTheSimulatorAlsoWithAPasswordAndOnABadLine) {
    FastClock clock;
    HostOverride fast(clock);
    for (unsigned damagedOneIn : {0, 10}) {
        TestHost log;
        UdpTransport udp(log, 0);
        RestartingDevice simulator(udp);
        SerialRelay relay(udp.port(), damagedOneIn);
        Listener device(u"norik.serialdevice");
        auto load = [&](const char* build) { return device.load(textOf(counting(build).build()), 7); };
        const std::string loaded = "0 Application file successfully loaded into the target.";

        EXPECT_EQ(device.connect(relay.path()), "0 Serial connection established");
        EXPECT_EQ(load("build-1"), loaded);
        EXPECT_EQ(device.command("K" + protocol::hexText(protocol::passwordDigest("s3@cret"))), "A");
        EXPECT_EQ(load("build-2"), "5 Target is password-protected");
        EXPECT_EQ(device.connect("wrong@" + relay.path()), "5 Access denied");
        EXPECT_EQ(device.connect("s3@cret@" + relay.path()), "0 Login successful");
        EXPECT_EQ(load("build-2"), loaded);
        EXPECT_EQ(device.command("X"), "A<SIMULATOR-3.60.94>/build-2/demo");
        EXPECT_EQ(relay.damagedFrames() > 4, damagedOneIn != 0);
    }
}

TEST(SerialDevice, AsksUntilAReplyTellsTheAddress) {
    PseudoTerminal terminal;
    Listener device(u"norik.serialdevice");
    device.startConnecting(terminal.path());
    const termios mode = terminal.settings();
    EXPECT_EQ(cfgetospeed(&mode), speed_t(B115200));
    EXPECT_EQ(mode.c_cflag & (CSIZE | PARENB | CSTOPB | CRTSCTS), tcflag_t(CS8));
    EXPECT_EQ(mode.c_iflag & (IXON | IXOFF | ICRNL), 0u);

    EXPECT_EQ(nextBytes(terminal), serialFrame("_?"));
    terminal.write(serialFrame("_?")); // an echo
    answerTheCall(terminal);
    EXPECT_EQ(device.next(), "0 Serial connection established");
    device.as<IKvCmdTarget>()->Command(Bstr("B"), 0);
    EXPECT_EQ(nextBytes(terminal), serialFrame("_[0.1.2.3.4.200]B|00000001"));

    device.reaction = [&](DISPID) { device.release(); };
    terminal.write(serialFrame("[0.1.2.3.4.200]A|00000001") + serialFrame("[0.1.2.3.4.200]A|00000001"));
    EXPECT_EQ(device.next(), "A");
    EXPECT_EQ(device.next(20ms), "nothing");
}

TEST(SerialDevice, SurvivesRandomBytes) {
    PseudoTerminal terminal;
    Listener device(u"norik.serialdevice");
    std::mt19937 random;
    auto makeNoise = [&] {
        for (int i = 0; i < 500; ++i) {
            terminal.write(randomBytes(random, random() % 1000));
            terminal.write(
                serialFrame((device.isConnected() ? "[0.1.2.3.4.200]" : "") + randomBytes(random, random() % 5)));
            loop::MessageLoop::current().dispatchWaiting();
        }
        runFor(50ms);
    };
    device.startConnecting(terminal.path());
    makeNoise();
    terminal.write(serialFrame("[0.1.2.3.4.200]A"));
    EXPECT_EQ(device.next(), "0 Serial connection established");
    device.startLoading(std::string(1280, 'x'));
    makeNoise();
    EXPECT_EQ(device.after(device.as<IKvLoader>()->Cancel()), "1223 Loading is cancelled by user.");
}

class SerialObject : public testing::TestWithParam<const char*> {
protected:
    void connect() {
        object.startConnecting(terminal.path());
        if (object.as<IKvCmdTarget>()) answerTheCall(terminal);
        EXPECT_EQ(object.next(), "0 Serial connection established");
    }

    PseudoTerminal terminal;
    Listener object{text::widen(GetParam())};
};

TEST_P(SerialObject, TellsWhyAPortCannotBeOpened) {
    TemporaryFolder folder;
    files::replace(folder / "file", "");
    Listener other(u"fxd.serialloader");
    other.connect(terminal.path());
    for (auto [path, reason] : {std::pair{folder / "missing", errors::fileNotFound},
                                {folder / "", errors::accessDenied},
                                {folder / "file", errors::generalFailure},
                                {terminal.path(), errors::sharingViolation}}) {
        EXPECT_EQ(object.connect("pw@" + path), "31 " + path + ": " + errors::message(reason));
        EXPECT_FALSE(object.isConnected());
    }
    other.as<IKvConnection>()->Disconnect();
    connect();
}

TEST_P(SerialObject, EndsAnUploadWhenThePortGoesAway) {
    connect();
    object.startLoading(std::string(128, 'x'));
    terminal.unplug();
    EXPECT_EQ(object.next(), firmwareFailed);
    EXPECT_EQ(object.next(), "31 " + terminal.path() + ": The device is not ready.");
    EXPECT_FALSE(object.isConnected());
    EXPECT_FALSE(loop::MessageLoop::current().dispatchWaiting());
}

TEST_P(SerialObject, MayBeReleasedWhenThePortGoesAway) {
    connect();
    object.startLoading(std::string(128, 'x'));
    object.reaction = [&](DISPID) { object.release(); };
    terminal.unplug();
    EXPECT_EQ(object.next(), firmwareFailed);
}

INSTANTIATE_TEST_SUITE_P(Both, SerialObject, testing::Values("norik.serialdevice", "fxd.serialloader"));

TEST(SerialDevice, StopsConnectingWhenThePortGoesAway) {
    PseudoTerminal terminal;
    Listener device(u"norik.serialdevice");
    device.startConnecting(terminal.path());
    terminal.unplug();
    EXPECT_EQ(device.next(), "31 " + terminal.path() + ": The device is not ready.");
}

}
