#include "simulator/ports/buffers.h"

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "simulator/ports/ports.h"

#include <algorithm>
#include <numeric>
#include <utility>
#include <vector>

namespace {

constexpr uint16_t mostPages = 255; // of one buffer, so that its free bytes fit a TCP window

}

// The record at a buffer's beginning.
struct BufferMemory::Ring {
    uint32_t writeEnd, tentativeWrite, readStart, tentativeRead, end, capacity, writing, reading;

    uint32_t distance(uint32_t from, uint32_t to) const { return to >= from ? to - from : to - from + capacity + 1; }
    uint32_t length() const { return distance(readStart, writeEnd); }
    uint32_t pendingWrite() const { return writing ? distance(writeEnd, tentativeWrite) : 0; }
    uint32_t pendingRead() const { return reading ? distance(readStart, tentativeRead) : 0; }
    void advance(uint32_t& position, uint32_t count) const {
        position += count;
        if (position >= end) position -= capacity + 1;
    }
    bool isSound(BufferHandle buffer) const {
        uint32_t start = buffer + sizeof(Ring);
        if (end <= start || end > DataMemory::size || capacity != end - start - 1) return false;
        for (uint32_t position :
             {writeEnd, readStart, writing ? tentativeWrite : start, reading ? tentativeRead : start})
            if (position < start || position >= end) return false;
        return length() + pendingWrite() <= capacity && pendingRead() <= length();
    }
};

// Changes a buffer's record, if it is a sound one.
class BufferMemory::Change {
public:
    Change(BufferMemory& memory, BufferHandle buffer)
        : memory_(memory.memory_), buffer_(buffer), ring_(memory.ring(buffer)) {}
    ~Change() {
        if (ring_) memory_.write(buffer_, *ring_);
    }
    explicit operator bool() const { return ring_.has_value(); }
    Ring* operator->() { return &*ring_; }

private:
    DataMemory& memory_;
    BufferHandle buffer_;
    std::optional<Ring> ring_;
};

BufferMemory::BufferMemory(Device& device) : device_(device), memory_(device.memory) { addSyscalls(); }

std::optional<BufferMemory::Ring> BufferMemory::ring(BufferHandle buffer) const {
    if (!buffer || !memory_.contains(buffer, sizeof(Ring))) return std::nullopt;
    Ring ring = memory_.read<Ring>(buffer);
    return ring.isSound(buffer) ? std::optional(ring) : std::nullopt;
}

void BufferMemory::BufferInit(BufferHandle buffer, uint32_t bytes) {
    uint32_t start = buffer + sizeof(Ring);
    memory_.write(buffer, Ring{start, start, start, start, buffer + bytes, bytes - uint32_t(sizeof(Ring)) - 1, 0, 0});
}

uint32_t BufferMemory::BufferCapacity(BufferHandle buffer) const {
    auto found = ring(buffer);
    return found ? found->capacity : 0;
}

uint32_t BufferMemory::BufferLength(BufferHandle buffer) const {
    auto found = ring(buffer);
    return found ? found->length() : 0;
}

uint32_t BufferMemory::BufferFree(BufferHandle buffer) const {
    auto found = ring(buffer);
    return found ? found->capacity - found->length() : 0;
}

uint32_t BufferMemory::BufferPendingWrite(BufferHandle buffer) const {
    auto found = ring(buffer);
    return found ? found->pendingWrite() : 0;
}

uint32_t BufferMemory::BufferPendingRead(BufferHandle buffer) const {
    auto found = ring(buffer);
    return found ? found->pendingRead() : 0;
}

uint32_t BufferMemory::BufferPages(BufferHandle buffer) const {
    auto found = ring(buffer);
    return found ? found->capacity / DataMemory::pageSize + 1 : 0;
}

// Writing.

std::span<uint8_t> BufferMemory::BufferReserve(BufferHandle buffer, uint32_t count) {
    Change ring(*this, buffer);
    if (!ring) return {};
    if (!std::exchange(ring->writing, 1)) ring->tentativeWrite = ring->writeEnd;
    uint32_t room = ring->capacity - ring->length() - ring->pendingWrite();
    auto place = memory_.range(ring->tentativeWrite, std::min({count, room, ring->end - ring->tentativeWrite}));
    ring->advance(ring->tentativeWrite, uint32_t(place.size()));
    return place;
}

uint32_t BufferMemory::BufferWrite(BufferHandle buffer, std::span<const uint8_t> bytes) {
    uint32_t done = 0;
    while (done < bytes.size()) {
        auto place = BufferReserve(buffer, uint32_t(bytes.size() - done));
        if (place.empty()) break;
        std::ranges::copy(bytes.subspan(done, place.size()), place.begin());
        done += uint32_t(place.size());
    }
    return done;
}

void BufferMemory::overwrite(BufferHandle buffer, std::span<const uint8_t> bytes) {
    auto found = ring(buffer);
    if (!found || bytes.size() > found->pendingWrite()) return;
    uint32_t position = found->writeEnd;
    for (uint8_t byte : bytes) {
        memory_.write(position, byte);
        found->advance(position, 1);
    }
}

void BufferMemory::BufferCommitWrite(BufferHandle buffer) {
    Change ring(*this, buffer);
    if (ring && std::exchange(ring->writing, 0)) ring->writeEnd = ring->tentativeWrite;
}

void BufferMemory::BufferDiscardWrite(BufferHandle buffer) {
    if (Change ring(*this, buffer); ring) ring->writing = 0;
}

// Reading.

std::span<const uint8_t> BufferMemory::BufferPeekRegion(BufferHandle buffer, uint32_t count) {
    Change ring(*this, buffer);
    if (!ring) return {};
    if (!std::exchange(ring->reading, 1)) ring->tentativeRead = ring->readStart;
    uint32_t left = ring->length() - ring->pendingRead();
    auto place = memory_.range(ring->tentativeRead, std::min({count, left, ring->end - ring->tentativeRead}));
    ring->advance(ring->tentativeRead, uint32_t(place.size()));
    return place;
}

uint32_t BufferMemory::BufferRead(BufferHandle buffer, std::span<uint8_t> bytes) {
    uint32_t done = 0;
    while (done < bytes.size()) {
        auto place = BufferPeekRegion(buffer, uint32_t(bytes.size() - done));
        if (place.empty()) break;
        std::ranges::copy(place, bytes.begin() + done);
        done += uint32_t(place.size());
    }
    return done;
}

void BufferMemory::BufferCommitRead(BufferHandle buffer) {
    Change ring(*this, buffer);
    if (ring && std::exchange(ring->reading, 0)) ring->readStart = ring->tentativeRead;
}

void BufferMemory::BufferDiscardRead(BufferHandle buffer) {
    if (Change ring(*this, buffer); ring) ring->reading = 0;
}

void BufferMemory::BufferReleasePart(BufferHandle buffer, uint32_t count) {
    Change ring(*this, buffer);
    if (!ring) return;
    uint32_t pending = ring->pendingRead();
    ring->advance(ring->readStart, std::min(count, pending));
    if (count >= pending) ring->reading = 0;
}

void BufferMemory::BufferClear(BufferHandle buffer) {
    Change ring(*this, buffer);
    if (!ring) return;
    ring->readStart = ring->tentativeWrite = ring->writeEnd;
    ring->reading = 0;
}

// Both steps at once.

std::string BufferMemory::peek(BufferHandle buffer, size_t most) const {
    std::string bytes;
    auto found = ring(buffer);
    if (!found) return bytes;
    bytes.resize(std::min<size_t>(most, found->length() - found->pendingRead()));
    uint32_t position = found->reading ? found->tentativeRead : found->readStart;
    for (char& byte : bytes) {
        byte = char(memory_.read<uint8_t>(position));
        found->advance(position, 1);
    }
    return bytes;
}

std::string BufferMemory::take(BufferHandle buffer, size_t most) {
    std::string bytes = peek(buffer, most);
    if (bytes.empty()) return bytes;
    BufferRead(buffer, {reinterpret_cast<uint8_t*>(bytes.data()), bytes.size()});
    BufferCommitRead(buffer);
    return bytes;
}

bool BufferMemory::append(BufferHandle buffer, std::string_view text) {
    bool whole = BufferWrite(buffer, bytesOf(text)) == text.size();
    if (whole)
        BufferCommitWrite(buffer);
    else
        BufferDiscardWrite(buffer);
    return whole;
}

// Who has which buffer.

size_t BufferMemory::socketSlot(uint8_t socket, SocketBuffer buffer) {
    return firstSocketSlot + socketBuffers * socket + size_t(buffer);
}

BufferHandle BufferMemory::of(uint8_t socket, SocketBuffer buffer) const {
    uint8_t target = buffer == SocketBuffer::receive ? redirections_[socket] : 0;
    if (!target) return handles_[socketSlot(socket, buffer)];
    if (target < firstRedirectionSocket) return 0; // serial ports keep their data elsewhere
    return handles_[socketSlot(uint8_t(target - firstRedirectionSocket), SocketBuffer::transmit)];
}

uint8_t BufferMemory::redirect(uint8_t socket, uint8_t target) {
    bool isSerial = target >= 1 && target <= 4;
    bool isSocket = target >= firstRedirectionSocket && target < firstRedirectionSocket + redirections_.size();
    if (target && !isSerial && !isSocket) return 0;
    return redirections_[socket] = target;
}

uint16_t BufferMemory::pages() const { return device_.image.freePages; }

uint16_t BufferMemory::unrequestedPages() const {
    return uint16_t(std::max(0, pages() - std::accumulate(requests_.begin(), requests_.end(), 0)));
}

uint16_t BufferMemory::request(size_t slot, uint16_t pages) {
    uint16_t& current = requests_[slot];
    return current = uint16_t(std::min({int(pages), current + unrequestedPages(), int(mostPages)}));
}

// Buffers follow one another in the order of their slots. One that keeps its size keeps what it holds.
void BufferMemory::reallocate() {
    std::lock_guard lock(device_.mutex);
    std::vector<uint8_t> before(DataMemory::size);
    std::ranges::copy(memory_.range(0, DataMemory::size), before.begin());
    std::array<bool, slots> stays{};
    for (size_t slot = 0; slot < slots; ++slot)
        stays[slot] = BufferPages(handles_[slot]) == requests_[slot];

    BufferHandle next = device_.image.firstFreePage * DataMemory::pageSize;
    for (size_t slot = 0; slot < slots; ++slot) {
        uint32_t size = requests_[slot] * DataMemory::pageSize;
        BufferHandle old = std::exchange(handles_[slot], size ? next : 0);
        if (size && stays[slot])
            BufferRelocate(std::span(before).subspan(old, size), old, next);
        else if (size)
            BufferInit(next, size);
        next += size;
    }
    device_.part<Ports>().recreateBuffers();
}

void BufferMemory::BufferRelocate(std::span<const uint8_t> bytes, BufferHandle from, BufferHandle to) {
    std::ranges::copy(bytes, memory_.range(to, uint32_t(bytes.size())).begin());
    Ring ring = memory_.read<Ring>(to);
    for (uint32_t* address : {&ring.writeEnd, &ring.tentativeWrite, &ring.readStart, &ring.tentativeRead, &ring.end})
        *address += to - from;
    memory_.write(to, ring);
}

// System calls.

void BufferMemory::addSyscalls() {
    SyscallTable& syscalls = device_.syscalls;
    auto requestCall = [&](uint32_t number, auto slot) {
        syscalls.add(number, [this, slot](Syscall& call) {
            std::lock_guard lock(device_.mutex);
            call.SetResultWord(2, request(slot(), call.ArgWord(0)));
        });
    };
    for (uint8_t buffer = 0; buffer < socketBuffers; ++buffer)
        requestCall(89 + buffer, [=, this] { return socketSlot(device_.selected.socket, SocketBuffer(buffer)); });
    requestCall(371, [] { return pppSlot; });
    requestCall(503, [] { return wirelessSlot; });
    syscalls.add(82, [this](Syscall&) { device_.holdMainLoop([this] { reallocate(); }); });
    syscalls.getter(83, [this] { return pages(); });
    syscalls.getter(355, [this] { return pppFrameSize(); });
    syscalls.add(628, [this](Syscall& call) {
        BufferHandle buffer = call.ArgByte(0) < slots ? handles_[call.ArgByte(0)] : 0;
        call.SetResultDword(1, buffer / DataMemory::pageSize);
        call.SetResultDword(5, BufferPages(buffer));
    });
}

void registerBufferServices(Device& device) { device.part<BufferMemory>(); }
