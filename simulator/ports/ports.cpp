#include "simulator/ports/ports.h"

#include "simulator/device/data_memory.h"
#include "system/bytes.h"

#include <algorithm>

void PortObject::PortRecreateBuffers() {
    receiveSize_ = receivePages * DataMemory::pageSize;
    transmitSize_ = transmitPages * DataMemory::pageSize;
    PortClearTransmit();
    receive_.clear();
    queued_.clear();
    current_ = {};
}

void PortObject::PortSetDatagramMode(bool mode) {
    if (mode == datagramMode_) return;
    PortClearReceive();
    PortClearTransmit();
    datagramMode_ = mode;
}

// Receiving.

bool PortObject::PortDeliver(std::span<const uint8_t> bytes) {
    if (blocked_ || bytes.empty()) return false;
    if (target_) {
        uint32_t before = target_->written();
        target_->PortAppend(textOf(bytes));
        target_->PortCommit();
        return target_->written() > before;
    }
    auto stored = textOf(bytes).substr(0, receiveFree());
    if (stored.empty()) return false;
    receive_ += stored;
    if (datagramMode_) queued_.push_back({.length = uint32_t(stored.size()), .info = {}});
    return true;
}

void PortObject::PortAttachInfo(const DatagramInfo& info) {
    if (!queued_.empty()) queued_.back().info = info;
}

uint32_t PortObject::receiveCount() const { return target_ ? target_->committed_ : uint32_t(receive_.size()); }

std::string PortObject::PortPeek(size_t most) const {
    return receive_.substr(0, datagramMode_ ? std::min<size_t>(most, current_.length) : most);
}

std::string PortObject::PortRead(size_t most) {
    std::string bytes = PortPeek(most);
    receive_.erase(0, bytes.size());
    if (datagramMode_) current_.length -= uint32_t(bytes.size());
    return bytes;
}

bool PortObject::PortNextDatagram() {
    receive_.erase(0, current_.length);
    current_ = {};
    if (queued_.empty()) return false;
    current_ = queued_.front();
    queued_.pop_front();
    return true;
}

void PortObject::PortClearReceive() {
    if (target_) return target_->PortClearTransmit();
    receive_.clear();
    queued_.clear();
    current_.length = 0;
}

// Sending.

void PortObject::PortAppend(std::string_view bytes) { transmit_ += bytes.substr(0, transmitSize_ - transmit_.size()); }

void PortObject::PortCommit() {
    uint32_t fresh = written() - committed_;
    if (datagramMode_ && fresh) committedDatagrams_.push_back(fresh);
    committed_ = written();
}

uint32_t PortObject::PortNextSendLength() const {
    if (!datagramMode_) return committed_;
    return committedDatagrams_.empty() ? 0 : committedDatagrams_.front();
}

std::span<const uint8_t> PortObject::nextToSend() const { return bytesOf(transmit_).first(PortNextSendLength()); }

void PortObject::PortReleaseSent(uint32_t count) {
    if (count > committed_) return;
    transmit_.erase(0, count);
    committed_ -= count;
    while (count && !committedDatagrams_.empty()) {
        uint32_t part = std::min(count, committedDatagrams_.front());
        count -= part;
        if (!(committedDatagrams_.front() -= part)) committedDatagrams_.pop_front();
    }
}

void PortObject::PortClearTransmit() {
    transmit_.clear();
    committed_ = 0;
    committedDatagrams_.clear();
}

// All of them.

uint8_t Ports::redirect(PortObject& port, uint8_t target) {
    constexpr uint8_t firstSerial = 1, firstConnection = 22, connectionTargets = 16;
    PortObject* found = nullptr;
    if (target >= firstSerial && target < firstSerial + serial.size())
        found = &serial[size_t(target - firstSerial)];
    else if (target >= firstConnection && target < firstConnection + connectionTargets)
        found = &connections[size_t(target - firstConnection)];
    port.PortRedirect(found);
    return found ? target : 0;
}

void Ports::recreateBuffers() {
    for (PortObject& port : serial)
        port.PortRecreateBuffers();
    for (PortObject& port : connections)
        port.PortRecreateBuffers();
}
