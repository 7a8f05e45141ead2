#pragma once
// Drives the device's P-code machine for a debugger: runs, stops and steps it, reads and writes its memory and its
// objects' properties.
//
// One thing goes on at a time, but for reads of memory: they run all at once, in pieces of 16 bytes. A property is read
// by running its getter, which leaves the value in memory, and written by running its setter over a value in memory.

#include "common/device/transport.h"
#include "interfaces/norpak.h"
#include "system/events.h"
#include "system/object.h"

#include <list>
#include <optional>

struct MEMORY_OPERATION {
    enum Type { read, readString, write };
    Type type;
    std::optional<int> syscall; // the getter that has to run first, or the setter that has to run at the end
    uint32_t address;
    std::vector<uint8_t> bytes;
    LONG_PTR value = 0; // the caller's
    bool isStarted = false;
    size_t chunksIssued = 0, chunksDone = 0;
};

class CNorikDebuggeeImpl : public com::Part<IKvDebuggee> {
public:
    CNorikDebuggeeImpl(IUnknown& object, CKvTransport& transport) : Part(object), transport_(transport) {}
    com::SinkList events{_IKvDebuggeeEvents::iid}, traceEvents{_IKvTrace::iid};

    HRESULT BeginDebug() override;
    HRESULT EndDebug() override;
    HRESULT Cancel() override;
    HRESULT GetPCodeMachineState(KAVOR_PCODE_MACHINE_STATE* state) override;
    HRESULT Synchronize() override;
    HRESULT LastRunCommand() override;
    HRESULT Run() override;
    HRESULT Break() override;
    HRESULT RunTo(ULONG address) override;
    HRESULT Restart() override;
    HRESULT StepInstruction() override;
    HRESULT StepInto(ULONG address, ULONG length) override;
    HRESULT StepOver(ULONG address, ULONG length) override;
    HRESULT StepOut() override;
    HRESULT SetCodeBreakpoints(ULONG* addresses, int count) override;
    HRESULT SetMemoryBreakpoints(KAVOR_MEMORY_BREAKPOINT* breakpoints, int count) override;
    HRESULT SetRegisterValue(int index, int value) override;
    HRESULT ReadMemory(ULONG address, ULONG length, LONG_PTR value) override;
    HRESULT ReadString(ULONG address, LONG_PTR value) override;
    HRESULT ReadProperty(int syscall, ULONG address, ULONG length, LONG_PTR value) override;
    HRESULT ReadStringProperty(int syscall, ULONG address, LONG_PTR value) override;
    HRESULT CancelRead(LONG_PTR value) override;
    HRESULT WriteMemory(ULONG address, ULONG length, void* bytes) override;
    HRESULT WriteProperty(int syscall, ULONG address, ULONG length, void* bytes) override;

private:
    enum class Session { none, idle, command, reading, getter, writing, setter };
    using Operations = std::list<MEMORY_OPERATION>; // the oldest first
    struct Chunk {
        Operations::iterator operation;
        uint32_t address;
        std::span<uint8_t> bytes; // the operation's
        CKvTransport::Request request;
    };

    void keepAlive();
    void dropWork();
    KAVOR_PCODE_MACHINE_STATE toRecord(const protocol::MachineState& state) const;
    CKvTransport::Request send(std::string_view command);
    HRESULT command(std::string_view text);
    HRESULT runCommand(std::string text);

    HRESULT read(MEMORY_OPERATION::Type type, std::optional<int> getter, ULONG address, ULONG length, LONG_PTR value);
    HRESULT write(std::optional<int> setter, ULONG address, ULONG length, const void* bytes);
    Operations::iterator add(MEMORY_OPERATION operation);
    void finishEmpty();
    void startReads();
    void issueChunks(Operations::iterator operation);
    void finish(Operations::iterator operation, LONG error = 0);

    void handleReply(std::string_view reply);
    void handleReport(std::string_view report);
    void checkState();
    void handleCheck(std::string_view reply);
    void handleRequestReply(std::string_view reply);
    void handleChunkReply(const Chunk& chunk, std::string_view reply);
    bool countChunk(MEMORY_OPERATION& counted);
    void handleLastChunk(Operations::iterator operation);

    // What the sinks are to hear once the object's state is settled: they may call back at once.
    template <class Event> void tell(Event event);
    void tellTrace(_IKvTrace::Kind kind, std::string_view text);
    void tellCommandEnd(LONG error, std::u16string_view details);
    void tellOperationEnd(MEMORY_OPERATION operation, LONG error);
    void fireNews();

    CKvTransport& transport_;
    Session session_ = Session::none;
    std::optional<CKvTransport::Channel> channel_;
    loop::Timer keepAlive_, empty_;
    KAVOR_PCODE_MACHINE_STATE state_{};
    bool isMoved_ = false;          // to another instruction, since it was last told to run
    CKvTransport::Request request_; // of a command, a getter or a setter
    bool isStateDoubtful_ = false;  // a report tells something else, which may be older than what is known
    CKvTransport::Request check_;   // asks how it really is, beside whatever else goes on
    std::string breakpoints_;       // "0012,0034"
    std::string lastRunCommand_;    // "PR+", which the breakpoints complete, or "PS"
    Operations operations_;
    std::map<uint32_t, Chunk> chunks_; // in flight or waiting, by their tag
    std::vector<std::function<void()>> news_;
};
