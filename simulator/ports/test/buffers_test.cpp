#include "simulator/ports/buffers.h"
#include "testing/devices/test_device.h"

#include <deque>
#include <gtest/gtest.h>
#include <random>

namespace {

class BuffersTest : public testing::Test {
protected:
    BuffersTest() { device.startWith(TestImage{.code = {pcode::RET}}); }

    BufferHandle make(uint16_t pages) {
        device.call(89, pages, device.valueVariable(uint16_t(0)));
        device.call(82);
        return buffers.of(0, SocketBuffer::receive);
    }

    TestDevice device;
    BufferMemory& buffers = device.part<BufferMemory>();
};

TEST_F(BuffersTest, RingGivesBackWhatWasCommittedInOrder) {
    BufferHandle buffer = make(2);
    EXPECT_EQ(buffers.BufferCapacity(buffer), 479);

    // Random steps, against plain lists of what is committed, written and read.
    std::mt19937 random(1);
    auto upTo = [&](size_t most) { return uint32_t(random() % (most + 1)); };
    std::deque<uint8_t> committed;
    std::vector<uint8_t> written;
    size_t read = 0;
    uint8_t next = 0;
    for (int step = 0; step < 20000; ++step) {
        std::vector<uint8_t> bytes(upTo(200));
        switch (random() % 7) {
        case 0: {
            for (uint8_t& byte : bytes)
                byte = next++;
            uint32_t count = buffers.BufferWrite(buffer, bytes);
            ASSERT_EQ(count, std::min(bytes.size(), 479 - committed.size() - written.size()));
            written.insert(written.end(), bytes.begin(), bytes.begin() + count);
            break;
        }
        case 1:
            buffers.BufferCommitWrite(buffer);
            committed.insert(committed.end(), written.begin(), written.end());
            written.clear();
            break;
        case 2:
            buffers.BufferDiscardWrite(buffer);
            written.clear();
            break;
        case 3: {
            uint32_t count = buffers.BufferRead(buffer, bytes);
            ASSERT_EQ(count, std::min(bytes.size(), committed.size() - read));
            ASSERT_TRUE(std::equal(bytes.begin(), bytes.begin() + count, committed.begin() + read)) << step;
            read += count;
            break;
        }
        case 4:
            buffers.BufferCommitRead(buffer);
            committed.erase(committed.begin(), committed.begin() + read);
            read = 0;
            break;
        case 5:
            buffers.BufferDiscardRead(buffer);
            read = 0;
            break;
        case 6: {
            size_t part = std::min<size_t>(bytes.size(), read);
            buffers.BufferReleasePart(buffer, uint32_t(bytes.size()));
            committed.erase(committed.begin(), committed.begin() + part);
            read -= part;
            break;
        }
        }
        ASSERT_EQ(buffers.BufferLength(buffer), committed.size());
        ASSERT_EQ(buffers.BufferPendingWrite(buffer), written.size());
        ASSERT_EQ(buffers.BufferPendingRead(buffer), read);
    }
}

TEST_F(BuffersTest, RingThatTheApplicationHasDamagedIsNone) {
    BufferHandle buffer = make(1), behind = buffer + 256;
    buffers.append(buffer, "text");
    auto sound = device.memory.read<std::array<uint32_t, 8>>(buffer);
    struct {
        size_t field;
        uint32_t value;
    } damages[] = {{0, 0},          {0, behind},     {0, 0xFFFFFFFF}, {2, buffer + 31}, {2, behind},
                   {4, buffer},     {4, 0xFFFFFFFF}, {4, behind + 1}, {5, 0},           {5, 0xFFFFFFFF},
                   {4, 0x7FFFFFFF}, {6, 1},          {7, 1}}; // in progress, at a position that was never set
    device.memory.write(buffer + 4, 0xFFFFFFFF);
    device.memory.write(buffer + 12, buffer);
    auto prepared = device.memory.read<std::array<uint32_t, 8>>(buffer);
    for (auto [field, value] : damages) {
        auto damaged = prepared;
        damaged[field] = value;
        device.memory.write(buffer, damaged);
        std::array<uint8_t, 10> bytes{};
        EXPECT_EQ(buffers.BufferCapacity(buffer), 0) << field << ' ' << value;
        EXPECT_EQ(buffers.BufferWrite(buffer, bytes), 0);
        EXPECT_EQ(buffers.BufferRead(buffer, bytes), 0);
        buffers.BufferClear(buffer);
        EXPECT_EQ((device.memory.read<std::array<uint32_t, 8>>(buffer)), damaged);
    }
    device.memory.write(buffer, sound);
    EXPECT_EQ(buffers.take(buffer, 99), "text");
}

TEST_F(BuffersTest, RequestsAreGrantedAsFarAsPagesAreLeft) {
    auto request = [&](uint32_t call, uint16_t pages) { return device.result<uint16_t>(call, pages); };
    auto all = device.result<uint16_t>(83);
    ASSERT_GT(all, 200);
    EXPECT_EQ(request(89, uint16_t(all - 4)), all - 4);
    EXPECT_EQ(request(90, 10), 4);
    EXPECT_EQ(request(90, 12), 4);
    EXPECT_EQ(buffers.unrequestedPages(), 0);
    EXPECT_EQ(request(89, 2), 2);
    EXPECT_EQ(request(371, 300), std::min(all - 6, 255));
    EXPECT_EQ(request(503, 0), 0);
}

TEST_F(BuffersTest, BuffersThatKeepTheirSizeKeepTheirContent) {
    auto request = [&](uint32_t call, uint16_t pages) { device.result<uint16_t>(call, pages); };
    request(89, 3), request(90, 2), request(92, 1);
    device.call(82);
    buffers.append(buffers.of(0, SocketBuffer::receive), "lost");
    buffers.append(buffers.of(0, SocketBuffer::transmit), std::string(300, 'x') + "kept");
    buffers.take(buffers.of(0, SocketBuffer::transmit), 300);
    buffers.append(buffers.of(0, SocketBuffer::transmit), std::string(300, 'y')); // around the end
    buffers.append(buffers.of(0, SocketBuffer::reply), "too");
    for (uint16_t pages : {9, 1, 0}) {
        request(89, pages);
        device.call(82);
        EXPECT_EQ(buffers.BufferPages(buffers.of(0, SocketBuffer::receive)), pages);
        EXPECT_EQ(buffers.BufferLength(buffers.of(0, SocketBuffer::receive)), 0);
        EXPECT_EQ(buffers.peek(buffers.of(0, SocketBuffer::transmit), 400), "kept" + std::string(300, 'y'));
        EXPECT_EQ(buffers.peek(buffers.of(0, SocketBuffer::reply), 9), "too");
        uint32_t page = device.valueVariable(0u);
        EXPECT_EQ(device.result<uint32_t>(628, uint8_t(11), page), 2);
        EXPECT_EQ(device.memory.read<uint32_t>(page), uint32_t(device.image.firstFreePage + pages));
    }
}

}
