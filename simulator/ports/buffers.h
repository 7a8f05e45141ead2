#pragma once
// Ring buffers: all data that flows through sockets, in the pages of data memory that the application leaves free.
//
// Writing and reading take two steps. What has been written counts once it is committed, and what has been read stays
// until that is committed: a datagram that does not fit can be taken back, and TCP sends again what nobody has
// acknowledged. The device's mutex guards every buffer.
//
// A buffer is known by its handle, the data address where it begins:
//    0  after the last committed byte        16  end of the buffer
//    4  after the last written byte          20  capacity: one byte of the ring stays free
//    8  first committed byte                 24  1: a write is in progress
//   12  first byte that has not been read    28  1: a read is in progress
//   32  the ring
// The application can write there, so all of it is checked before it is used. A broken buffer acts like handle 0, which
// is no buffer: it takes nothing and holds nothing.

#include "simulator/device/data_memory.h"
#include "simulator/device/events.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

class Device;

using BufferHandle = uint32_t;

// A socket's buffers.
enum class SocketBuffer : uint8_t { receive, transmit, command, reply, variables, combined };

class BufferMemory {
public:
    explicit BufferMemory(Device& device);

    // Capacity, committed bytes, and room for more; bytes written or read that are not committed yet.
    uint32_t BufferCapacity(BufferHandle buffer) const;
    uint32_t BufferLength(BufferHandle buffer) const;
    uint32_t BufferFree(BufferHandle buffer) const;
    uint32_t BufferPendingWrite(BufferHandle buffer) const;
    uint32_t BufferPendingRead(BufferHandle buffer) const;
    uint32_t BufferPages(BufferHandle buffer) const;
    // Committed bytes that nobody reads yet; bytes written, committed or not; room for more of them.
    uint32_t unread(BufferHandle buffer) const { return BufferLength(buffer) - BufferPendingRead(buffer); }
    uint32_t written(BufferHandle buffer) const { return BufferLength(buffer) + BufferPendingWrite(buffer); }
    uint32_t room(BufferHandle buffer) const { return BufferFree(buffer) - BufferPendingWrite(buffer); }

    // As many bytes as fit or are there; the result is their count.
    uint32_t BufferWrite(BufferHandle buffer, std::span<const uint8_t> bytes);
    uint32_t BufferRead(BufferHandle buffer, std::span<uint8_t> bytes);
    // The same in place, up to the end of the ring.
    std::span<uint8_t> BufferReserve(BufferHandle buffer, uint32_t count);
    std::span<const uint8_t> BufferPeekRegion(BufferHandle buffer, uint32_t count);
    // Replaces the first bytes of the write in progress.
    void overwrite(BufferHandle buffer, std::span<const uint8_t> bytes);

    void BufferCommitWrite(BufferHandle buffer);
    void BufferDiscardWrite(BufferHandle buffer);                // the bytes vanish
    void BufferCommitRead(BufferHandle buffer);                  // the bytes are released
    void BufferDiscardRead(BufferHandle buffer);                 // they will be read again
    void BufferReleasePart(BufferHandle buffer, uint32_t count); // the first of the bytes that have been read
    void BufferClear(BufferHandle buffer);                       // drops all that is committed

    // Both steps at once, for system calls.
    std::string take(BufferHandle buffer, size_t most);
    std::string peek(BufferHandle buffer, size_t most) const;
    bool append(BufferHandle buffer, std::string_view text); // all of it or nothing

    // The buffers of the sockets. What arrives at a redirected socket goes to the buffer from which another object
    // sends.
    BufferHandle of(uint8_t socket, SocketBuffer buffer) const;
    uint8_t redirection(uint8_t socket) const { return redirections_[socket]; }
    static constexpr uint8_t firstRedirectionSocket = 6; // 1 to 4 are serial ports, 0 is no redirection
    uint8_t redirect(uint8_t socket, uint8_t target);    // returns the target, or 0 when there is none such
    BufferHandle wireless() const { return handles_[wirelessSlot]; }
    uint32_t pppFrameSize() const { return BufferPages(handles_[pppSlot]) * DataMemory::pageSize; }

    // Pages of 256 bytes. Requests are granted as far as pages are left, and come true when the buffers are laid out
    // anew.
    uint16_t pages() const;
    uint16_t unrequestedPages() const;
    void reallocate(); // while the main loop stands still

private:
    // The first 10 are never used.
    static constexpr size_t firstSocketSlot = 10, socketBuffers = 6;
    static constexpr size_t wirelessSlot = firstSocketSlot + socketBuffers * socketCount, pppSlot = wirelessSlot + 1;
    static constexpr size_t slots = pppSlot + 1;
    struct Ring;
    class Change;

    std::optional<Ring> ring(BufferHandle buffer) const;
    void BufferInit(BufferHandle buffer, uint32_t bytes);
    void BufferRelocate(std::span<const uint8_t> bytes, BufferHandle from, BufferHandle to);
    static size_t socketSlot(uint8_t socket, SocketBuffer buffer);
    uint16_t request(size_t slot, uint16_t pages);
    void addSyscalls();

    Device& device_;
    DataMemory& memory_;
    std::array<uint16_t, slots> requests_{}; // pages
    std::array<BufferHandle, slots> handles_{};
    std::array<uint8_t, socketCount> redirections_{};
};
