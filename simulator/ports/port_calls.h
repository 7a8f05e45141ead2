#pragma once
// The system calls for the data of serial ports and of connection records: the same ones under different numbers.

#include "simulator/ports/ports.h"

#include <cstdint>
#include <functional>

struct PortCalls {
    uint32_t requestReceivePages, requestTransmitPages;
    uint32_t receiveSize, transmitSize; // in bytes
    uint32_t waiting;                   // bytes to be read
    uint32_t committed, uncommitted, room;
    uint32_t read, peek, append, commit, clearTransmit;
    uint32_t blocked, setBlocked;
    uint32_t redirect;
};

// The one that the application has selected. Its sizes and its redirection can't change while it is in use.
struct CurrentPort {
    PortObject& data;
    bool inUse = false;
};

void addPortCalls(Device& device, const PortCalls& calls, std::function<CurrentPort()> current);
