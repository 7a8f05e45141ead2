#pragma once
// A device whose socket 0 listens on port 80, sends a text and collects what comes back.

#include "simulator/network/network.h"
#include "testing/devices/test_device.h"

#include <random>
#include <string>
#include <string_view>

struct Station {
    // 10.0.0.`number`, on a network of its own or on a list of packets.
    Station(uint8_t number, std::string sentText, Transport* line = nullptr) : text(std::move(sentText)) {
        device.testHost().network.raw = true;
        device.testHost().otherNetwork = line;
        device.startWith(TestImage{.code = {pcode::RET}});
        device.macAddress = {2, 0, 0, 0, 0, number};
        network.links.ip = 0x0A000000u + number;
        socket.protocol = tcpSocket;
        socket.incomingMode = 3;
        socket.listeningPorts = "80";
        socket.dataNotices = 0;
        for (uint32_t buffer : {89, 90})
            device.result<uint16_t>(buffer, uint16_t(device.image.freePages / 2)); // almost 32 KB each
        device.call(82);
    }

    // One step of an application that does nothing else.
    void work() {
        BufferHandle transmit = buffers.of(0, SocketBuffer::transmit);
        auto part = std::string_view(text).substr(sent, buffers.room(transmit));
        sent += buffers.BufferWrite(transmit, bytesOf(part));
        buffers.BufferCommitWrite(transmit);
        received += buffers.take(buffers.of(0, SocketBuffer::receive), text.max_size());
        device.settle();
    }

    std::string text, received;
    size_t sent = 0;
    TestDevice device;
    Network& network = device.part<Network>();
    BufferMemory& buffers = device.part<BufferMemory>();
    Socket& socket = network.table.sockets[0];
};

inline std::string randomMegabyte(unsigned seed) {
    std::mt19937 random(seed);
    std::string text(1 << 20, '\0');
    for (char& byte : text)
        byte = char(random());
    return text;
}
