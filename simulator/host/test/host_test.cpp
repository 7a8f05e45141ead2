#include "simulator/device/device_threads.h"
#include "simulator/device/identity.h"
#include "simulator/host/log_reader.h"
#include "simulator/host/storage_folder.h"
#include "simulator/host/udp_transport.h"
#include "system/files.h"
#include "testing/devices/test_device.h"
#include "testing/files/temporary_folder.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace {

class StorageFolderTest : public testing::Test {
protected:
    TemporaryFolder home_;
    std::string path_ = home_ / "storage/";
    std::vector<std::string> log_;
    StorageFolder folder_{path_, [this](std::string_view message) { log_.emplace_back(message); }};
    std::vector<uint8_t> erased_ = std::vector<uint8_t>(2048, 0xFF);
};

TEST_F(StorageFolderTest, CreatesFilesAndKeepsWhatTheyHold) {
    folder_.prepare("eeprom", erased_);
    EXPECT_EQ(files::read(path_ + "kvos/eeprom"), erased_);
    std::array<uint8_t, 3> bytes{1, 2, 3};
    EXPECT_EQ(folder_.write("eeprom", 2045, bytes), 3);
    folder_.prepare("eeprom", erased_);
    bytes = {};
    EXPECT_EQ(folder_.read("eeprom", 2046, bytes), 2);
    EXPECT_EQ(bytes[1], 3);
}

TEST_F(StorageFolderTest, GivesACutFileItsEndBack) {
    folder_.prepare("eeprom", erased_);
    std::filesystem::resize_file(path_ + "kvos/eeprom", 10);
    folder_.prepare("eeprom", erased_);
    EXPECT_EQ(files::read(path_ + "kvos/eeprom"), erased_);
}

TEST_F(StorageFolderTest, WritesAlsoWhenItsFolderHasGone) {
    EXPECT_EQ(folder_.write("eeprom", 0, erased_), erased_.size());
    EXPECT_EQ(files::read(path_ + "kvos/eeprom"), erased_);
}

TEST_F(StorageFolderTest, LogsWhatCantBeWritten) {
    files::makeFolders(path_ + "kvos/eeprom"); // a folder where the file should be
    EXPECT_EQ(folder_.write("eeprom", 0, erased_), 0);
    ASSERT_EQ(log_.size(), 1);
    EXPECT_TRUE(log_[0].starts_with("Failed to create file \"")) << log_[0];
}

TEST_F(StorageFolderTest, LogReaderGivesEachLineOnceAndWhole) {
    using Lines = std::vector<std::string>;
    files::makeFolders(path_);
    LogReader reader(folder_.logFile());
    EXPECT_EQ(reader.newLines(), Lines());
    files::append(folder_.logFile(), "one\ntwo\nth");
    EXPECT_EQ(reader.newLines(), (Lines{"one", "two"}));
    files::append(folder_.logFile(), "ree\n");
    EXPECT_EQ(reader.newLines(), Lines{"three"});
    files::replace(folder_.logFile(), "new\n"); // cleared meanwhile
    EXPECT_EQ(reader.newLines(), Lines{"new"});
}

// A host on a real socket.
class Client {
public:
    explicit Client(uint16_t device) : device_{network::loopbackAddress, device} {}
    void send(std::string_view datagram) { socket_.send(bytesOf(datagram), device_); }
    std::string receive() {
        socket_.wait(2000);
        std::array<uint8_t, 1024> buffer;
        network::Address from;
        auto size = socket_.receive(buffer, from);
        return size ? std::string(textOf(std::span(buffer).first(*size))) : "";
    }
    std::string ask(std::string_view datagram) {
        send(datagram);
        return receive();
    }

private:
    network::Address device_;
    network::UdpSocket socket_{{network::loopbackAddress, 0}};
};

// Who sends from port 0 can't be answered.
TEST(UdpDevice, LogsAFailureThatStrangersRepeatOnce) {
    TestHost log;
    UdpTransport udp(log, 0);
    ASSERT_TRUE(udp.open());
    for (uint32_t ip : {0x7F000001u, 0x7F000002u, 0x7F000003u})
        EXPECT_FALSE(udp.send(bytesOf("A"), {ip, 0}));
    ASSERT_EQ(log.messages.size(), 1u);
    EXPECT_TRUE(log.messages[0].starts_with("Failed to send UDP packet (ip=127.0.0.1, port=0, error="));
}

struct UdpHost : TestHost {
    UdpTransport udp{*this, 0};
    Transport& transport() override { return udp; }
};

TEST(UdpDevice, AnswersEachHostWhateverTheOthersSend) {
    UdpHost host;
    Device device(host);
    storeMacAddress(device.storage, {0, 1, 2, 3, 4, 5});
    DeviceThreads threads(device);
    Client first(host.udp.port()), second(host.udp.port());
    const std::string address = "[000.001.002.003.004.005]";
    EXPECT_EQ(first.ask("_?"), address + "A");
    for (int i = 0; i < 20; ++i) {
        second.send(std::string(3000, '_'));
        second.send("_[0.1.2.3");
        second.send("_[0.1.2.3.4.5]D");
        EXPECT_EQ(second.receive(), address + "C");
        second.send("_[0.1.2.3.4.5]X|00000001");
        EXPECT_EQ(first.ask("_[0.1.2.3.4.5]N|0000002a"), address + "A|0000002a");
        EXPECT_EQ(second.receive(), address + "A<SIMULATOR-3.60.94>/|00000001");
    }
}

}
