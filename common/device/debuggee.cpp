#include "common/device/debuggee.h"

#include "system/errors.h"
#include "system/text.h"

#include <algorithm>
#include <utility>

using namespace std::chrono_literals;

namespace {

constexpr size_t chunkSize = protocol::longestMemoryRequest;
constexpr auto keepAlivePeriod = 2000ms;
constexpr HRESULT notReady = HRESULT_FROM_WIN32(errors::notReady);
constexpr std::u16string_view done = u"Operation completed successfully", cancelled = u"Operation cancelled";
constexpr size_t stringHeader = 2; // length and capacity

enum Register { pc = 2, callDepth = 3 };

}

// The device goes on reporting a stop code that belongs to where the machine has stopped.
KAVOR_PCODE_MACHINE_STATE CNorikDebuggeeImpl::toRecord(const protocol::MachineState& state) const {
    return {KAVOR_PCODE_MACHINE_MODE(state.mode()),
            isMoved_ ? 0 : state.error,
            {state.a, state.b, state.pc, state.callDepth, state.flags},
            state.ticks};
}

// The session.

HRESULT CNorikDebuggeeImpl::BeginDebug() {
    if (session_ != Session::none) return com::fail(notReady);
    return com::guard([&] {
        channel_.emplace(transport_, [this](std::string_view reply) { handleReply(reply); });
        keepAlive_.startRepeating(keepAlivePeriod, [this] { keepAlive(); });
        session_ = Session::idle;
        lastRunCommand_.clear();
        isMoved_ = isStateDoubtful_ = false;
        return Synchronize();
    });
}

HRESULT CNorikDebuggeeImpl::EndDebug() {
    if (session_ == Session::none) return S_OK;
    dropWork();
    keepAlive_.stop();
    channel_.reset();
    session_ = Session::none;
    fireNews();
    return S_OK;
}

void CNorikDebuggeeImpl::keepAlive() {
    transport_.sendImmediate("PC");
    tellTrace(_IKvTrace::poll, "PC");
    fireNews();
}

HRESULT CNorikDebuggeeImpl::Cancel() {
    if (session_ == Session::none) return S_OK;
    dropWork();
    fireNews();
    return S_OK;
}

void CNorikDebuggeeImpl::dropWork() {
    channel_->withdrawAll();
    chunks_.clear();
    request_ = check_ = {};
    for (Operations dropped = std::exchange(operations_, {}); const MEMORY_OPERATION& operation : dropped)
        tellOperationEnd(operation, errors::cancelled);
    if (session_ == Session::command) tellCommandEnd(errors::cancelled, cancelled);
    session_ = Session::idle;
}

// Commands.

CKvTransport::Request CNorikDebuggeeImpl::send(std::string_view command) {
    CKvTransport::Request request = channel_->sendTagged(command);
    tellTrace(_IKvTrace::request, protocol::tagged(command, request.tag));
    return request;
}

HRESULT CNorikDebuggeeImpl::command(std::string_view text) {
    if (session_ != Session::idle) return com::fail(notReady);
    return com::guard([&] {
        channel_->withdraw(std::exchange(check_, {})); // the reply tells the state too
        isStateDoubtful_ = false;
        request_ = send(text);
        session_ = Session::command;
        fireNews();
    });
}

// "PR+" and "PO0102-4+" are completed by the breakpoints.
HRESULT CNorikDebuggeeImpl::runCommand(std::string text) {
    if (session_ != Session::idle) return com::fail(notReady);
    return com::guard([&] {
        isMoved_ = false;
        lastRunCommand_ = std::move(text);
        return command(lastRunCommand_.ends_with('+') ? lastRunCommand_ + breakpoints_ : lastRunCommand_);
    });
}

HRESULT CNorikDebuggeeImpl::Synchronize() { return command("PC"); }
HRESULT CNorikDebuggeeImpl::Break() { return command("PB"); }
HRESULT CNorikDebuggeeImpl::Restart() {
    isMoved_ = false;
    return command("E");
}

HRESULT CNorikDebuggeeImpl::LastRunCommand() { return lastRunCommand_.empty() ? Run() : runCommand(lastRunCommand_); }
HRESULT CNorikDebuggeeImpl::Run() { return runCommand("PR+"); }
HRESULT CNorikDebuggeeImpl::RunTo(ULONG address) { return runCommand(text::format("PR%04x+", address)); }
HRESULT CNorikDebuggeeImpl::StepInstruction() { return runCommand("PS"); }
HRESULT CNorikDebuggeeImpl::StepInto(ULONG address, ULONG length) {
    return runCommand(text::format("PO%04x-%x+", address, length));
}
HRESULT CNorikDebuggeeImpl::StepOver(ULONG address, ULONG length) {
    return runCommand(text::format("PO%04x-%x,%04x+", address, length, state_.m_Registers[callDepth]));
}
HRESULT CNorikDebuggeeImpl::StepOut() {
    return runCommand(text::format("PO%04x-0,%04x+", state_.m_Registers[pc], state_.m_Registers[callDepth] - 1));
}

HRESULT CNorikDebuggeeImpl::SetCodeBreakpoints(ULONG* addresses, int count) {
    if (count < 0) return com::fail(E_INVALIDARG);
    if (count && !addresses) return com::fail(E_POINTER);
    return com::guard([&] {
        breakpoints_.clear();
        for (int i = 0; i < count; ++i)
            breakpoints_ += text::format(i ? ",%04x" : "%04x", addresses[i]);
        // A machine that stands still, or that nobody debugs, gets them with the next run command.
        bool isWatched = session_ != Session::none && state_.m_Mode == KPCM_MODE_RUNNING;
        return isWatched ? command("CB" + breakpoints_) : S_OK;
    });
}

HRESULT CNorikDebuggeeImpl::SetMemoryBreakpoints(KAVOR_MEMORY_BREAKPOINT*, int) {
    return com::fail(E_NOTIMPL, u"This target has no memory breakpoints.");
}

HRESULT CNorikDebuggeeImpl::SetRegisterValue(int index, int value) {
    constexpr std::string_view names = "ABPSF";
    if (index < 0 || size_t(index) >= names.size()) return com::fail(E_INVALIDARG);
    const HRESULT result = command(text::format("S%c%04x", names[size_t(index)], value));
    isMoved_ = isMoved_ || (SUCCEEDED(result) && index == pc);
    return result;
}

HRESULT CNorikDebuggeeImpl::GetPCodeMachineState(KAVOR_PCODE_MACHINE_STATE* state) {
    if (!state) return com::fail(E_POINTER);
    if (session_ != Session::idle) return com::fail(notReady);
    *state = state_;
    return S_OK;
}

// Memory and properties.

HRESULT CNorikDebuggeeImpl::ReadMemory(ULONG address, ULONG length, LONG_PTR value) {
    return read(MEMORY_OPERATION::read, std::nullopt, address, length, value);
}
HRESULT CNorikDebuggeeImpl::ReadString(ULONG address, LONG_PTR value) {
    return read(MEMORY_OPERATION::readString, std::nullopt, address, stringHeader, value);
}
HRESULT CNorikDebuggeeImpl::ReadProperty(int syscall, ULONG address, ULONG length, LONG_PTR value) {
    return read(MEMORY_OPERATION::read, syscall, address, length, value);
}
HRESULT CNorikDebuggeeImpl::ReadStringProperty(int syscall, ULONG address, LONG_PTR value) {
    return read(MEMORY_OPERATION::readString, syscall, address, stringHeader, value);
}
HRESULT CNorikDebuggeeImpl::WriteMemory(ULONG address, ULONG length, void* bytes) {
    return write(std::nullopt, address, length, bytes);
}
HRESULT CNorikDebuggeeImpl::WriteProperty(int syscall, ULONG address, ULONG length, void* bytes) {
    return write(syscall, address, length, bytes);
}

HRESULT CNorikDebuggeeImpl::read(MEMORY_OPERATION::Type type, std::optional<int> getter, ULONG address, ULONG length,
                                 LONG_PTR value) {
    if (session_ != Session::idle && session_ != Session::reading && session_ != Session::getter)
        return com::fail(notReady);
    return com::guard([&] {
        add({type, getter, address, std::vector<uint8_t>(length), value});
        startReads();
        fireNews();
    });
}

HRESULT CNorikDebuggeeImpl::write(std::optional<int> setter, ULONG address, ULONG length, const void* bytes) {
    if (session_ != Session::idle) return com::fail(notReady);
    if (length && !bytes) return com::fail(E_POINTER);
    return com::guard([&] {
        auto first = static_cast<const uint8_t*>(bytes);
        auto operation = add({MEMORY_OPERATION::write, setter, address, std::vector<uint8_t>(first, first + length)});
        session_ = Session::writing;
        issueChunks(operation);
        fireNews();
    });
}

CNorikDebuggeeImpl::Operations::iterator CNorikDebuggeeImpl::add(MEMORY_OPERATION operation) {
    // The device isn't asked for nothing, but the caller hears of the end only after the call.
    operation.isStarted = operation.bytes.empty();
    if (operation.isStarted) empty_.startOnce(0ms, [this] { finishEmpty(); });
    return operations_.insert(operations_.end(), std::move(operation));
}

void CNorikDebuggeeImpl::finishEmpty() {
    auto isEmpty = [](const MEMORY_OPERATION& operation) { return operation.bytes.empty(); };
    auto operation = std::ranges::find_if(operations_, isEmpty);
    if (operation == operations_.end()) return;
    if (std::ranges::count_if(operations_, isEmpty) > 1) empty_.startOnce(0ms, [this] { finishEmpty(); });
    finish(operation);
    fireNews();
}

// Starts what may go on now: the getter of the first property, or all reads of memory before the next property.
void CNorikDebuggeeImpl::startReads() {
    if (session_ == Session::getter) return;
    session_ = operations_.empty() ? Session::idle : Session::reading;
    for (auto operation = operations_.begin(); operation != operations_.end(); ++operation) {
        if (operation->isStarted) continue;
        if (operation->syscall) {
            if (operation != operations_.begin()) return;
            request_ = send(text::format("GP%d", *operation->syscall));
            session_ = Session::getter;
            return;
        }
        issueChunks(operation);
    }
}

// "GM0100,10" for 16 bytes, "SM0100,01,02,ff" with three
void CNorikDebuggeeImpl::issueChunks(Operations::iterator operation) {
    std::span all(operation->bytes);
    operation->isStarted = true;
    operation->chunksIssued = (all.size() + chunkSize - 1) / chunkSize;
    for (size_t place = 0; place < all.size(); place += chunkSize) {
        auto bytes = all.subspan(place, std::min(chunkSize, all.size() - place));
        uint32_t address = operation->address + uint32_t(place);
        std::string command;
        if (operation->type == MEMORY_OPERATION::write) {
            command = text::format("SM%04x", address);
            for (uint8_t byte : bytes)
                command += text::format(",%02x", byte);
        } else {
            command = text::format("GM%04x,%02x", address, bytes.size());
        }
        CKvTransport::Request request = send(command);
        chunks_[request.tag] = {operation, address, bytes, request};
    }
}

HRESULT CNorikDebuggeeImpl::CancelRead(LONG_PTR value) {
    auto operation = std::ranges::find_if(operations_, [&](const MEMORY_OPERATION& each) {
        return each.type != MEMORY_OPERATION::write && each.value == value;
    });
    if (operation == operations_.end()) return com::fail(HRESULT_FROM_WIN32(errors::fileNotFound));
    return com::guard([&] {
        finish(operation, errors::cancelled);
        fireNews();
    });
}

void CNorikDebuggeeImpl::finish(Operations::iterator operation, LONG error) {
    if (session_ == Session::getter && operation == operations_.begin()) {
        channel_->withdraw(std::exchange(request_, {}));
        session_ = Session::reading;
    }
    std::erase_if(chunks_, [&](auto& chunk) {
        if (chunk.second.operation != operation) return false;
        channel_->withdraw(chunk.second.request);
        countChunk(*operation);
        return true;
    });
    MEMORY_OPERATION finished = std::move(*operation);
    operations_.erase(operation);
    startReads();
    tellOperationEnd(std::move(finished), error);
}

// Replies.

void CNorikDebuggeeImpl::handleReply(std::string_view reply) {
    if (reply.empty()) return;
    const uint32_t tag = protocol::splitTag(reply).tag;
    tell([](_IKvDebuggeeEvents& sink) { sink.OnKeepAlive(); });
    if (tag) tellTrace(_IKvTrace::reply, reply);
    fireNews();

    // Only now: a sink may have ended what the reply was for.
    if (!tag)
        handleReport(reply);
    else if (tag == request_.tag)
        handleRequestReply(reply);
    else if (tag == check_.tag)
        handleCheck(reply);
    else if (auto chunk = chunks_.find(tag); chunk != chunks_.end())
        handleChunkReply(Chunk(chunk->second), reply);
    checkState();
    fireNews();
}

// The machine has stopped, or the device answers the keep-alive. Nothing says how old that is: it may have waited
// somewhere while the machine went on. So the device is asked, at once or behind what goes on now.
void CNorikDebuggeeImpl::handleReport(std::string_view report) {
    bool isReport = report.starts_with(protocol::machineReport);
    auto state = protocol::parseState(report);
    if (!state || !(isReport || report.starts_with(protocol::accepted))) return;
    if (session_ != Session::idle) {
        isStateDoubtful_ = isStateDoubtful_ || isReport;
        return;
    }
    tellTrace(isReport ? _IKvTrace::report : _IKvTrace::pollReply, report);
    const KAVOR_PCODE_MACHINE_STATE now = toRecord(*state);
    const bool stillRuns = now.m_Mode == KPCM_MODE_RUNNING && state_.m_Mode == KPCM_MODE_RUNNING;
    isStateDoubtful_ = isStateDoubtful_ || (now != state_ && !stillRuns);
}

void CNorikDebuggeeImpl::checkState() {
    if (session_ != Session::idle || !isStateDoubtful_ || check_.tag) return;
    isStateDoubtful_ = false;
    check_ = send("PC");
}

void CNorikDebuggeeImpl::handleCheck(std::string_view reply) {
    channel_->withdraw(std::exchange(check_, {}));
    auto state = reply.starts_with(protocol::accepted) ? protocol::parseState(reply) : std::nullopt;
    if (!state || toRecord(*state) == state_) return;
    isStateDoubtful_ = session_ != Session::idle; // then nobody could read it
    if (isStateDoubtful_) return;
    state_ = toRecord(*state);
    tell([](_IKvDebuggeeEvents& sink) { sink.OnPCodeMachineStateChange(); });
}

// What the device refuses stays pending and is sent again until it is cancelled.
void CNorikDebuggeeImpl::handleRequestReply(std::string_view reply) {
    if (!reply.starts_with(protocol::accepted)) return;
    if (session_ == Session::command) {
        auto state = protocol::parseState(reply);
        if (!state)
            return tell([](_IKvDebuggeeEvents& sink) {
                sink.OnError(HRESULT_FROM_WIN32(errors::invalidData), Bstr(u"Invalid PCM state response"));
            });
        state_ = toRecord(*state);
    }
    channel_->withdraw(std::exchange(request_, {}));
    switch (std::exchange(session_, Session::idle)) {
    case Session::command: return tellCommandEnd(errors::success, u"Operation comlpeted successfully");
    case Session::getter: operations_.front().syscall.reset(); return startReads();
    case Session::setter: return finish(operations_.begin());
    default: return;
    }
}

void CNorikDebuggeeImpl::handleChunkReply(const Chunk& chunk, std::string_view reply) {
    if (chunk.operation->type == MEMORY_OPERATION::write) {
        if (!reply.starts_with(protocol::accepted)) return;
    } else {
        auto bytes = protocol::parseMemory(reply, chunk.address);
        if (!bytes || bytes->size() != chunk.bytes.size()) return;
        std::ranges::copy(*bytes, chunk.bytes.begin());
    }
    channel_->withdraw(chunk.request);
    chunks_.erase(chunk.request.tag);
    if (countChunk(*chunk.operation)) handleLastChunk(chunk.operation);
}

// Whether it was the operation's last one. Progress is that of all operations that have chunks left.
bool CNorikDebuggeeImpl::countChunk(MEMORY_OPERATION& counted) {
    bool isLast = ++counted.chunksDone == counted.chunksIssued;
    if (isLast) counted.chunksIssued = counted.chunksDone = 0;
    size_t issued = 0, finished = 0;
    for (const MEMORY_OPERATION& operation : operations_) {
        issued += operation.chunksIssued;
        finished += operation.chunksDone;
    }
    int percentage = issued ? int(finished * 100 / issued) : 100;
    tell([percentage](_IKvDebuggeeEvents& sink) { sink.OnMemoryProgress(percentage); });
    return isLast;
}

void CNorikDebuggeeImpl::handleLastChunk(Operations::iterator operation) {
    if (operation->type == MEMORY_OPERATION::readString) {
        operation->type = MEMORY_OPERATION::read;
        operation->bytes.resize(operation->bytes[0] + stringHeader);
        return issueChunks(operation);
    }
    if (!operation->syscall) return finish(operation);
    request_ = send(text::format("SR%d", *operation->syscall));
    session_ = Session::setter;
}

// Events.

template <class Event> void CNorikDebuggeeImpl::tell(Event event) {
    news_.push_back([this, event = std::move(event)]() mutable { events.fire<_IKvDebuggeeEvents>(event); });
}

void CNorikDebuggeeImpl::tellTrace(_IKvTrace::Kind kind, std::string_view text) {
    news_.push_back([this, kind, text = text::widen(text)] { traceEvents.fire(_IKvTrace::OnTrace, {kind, text}); });
}

void CNorikDebuggeeImpl::tellCommandEnd(LONG error, std::u16string_view details) {
    tell([error, details = Bstr(details)](_IKvDebuggeeEvents& sink) { sink.OnDebugCommandComplete(error, details); });
}

void CNorikDebuggeeImpl::tellOperationEnd(MEMORY_OPERATION operation, LONG error) {
    std::u16string_view details = error ? cancelled : done;
    if (operation.type == MEMORY_OPERATION::write) return tellCommandEnd(error, details);
    if (error) operation.bytes.clear();
    tell([=, details = Bstr(details), operation = std::move(operation)](_IKvDebuggeeEvents& sink) mutable {
        void* bytes = operation.bytes.empty() ? nullptr : operation.bytes.data();
        sink.OnReadMemoryComplete(error, details, operation.address, ULONG(operation.bytes.size()), bytes,
                                  operation.value);
    });
}

void CNorikDebuggeeImpl::fireNews() {
    if (news_.empty()) return;
    Ref<IUnknown> alive(this);
    for (auto& event : std::exchange(news_, {}))
        event();
}
