#include "common/device/loader.h"

#include "common/device/load_texts.h"
#include "system/bytes.h"
#include "system/dual.h"
#include "system/files.h"
#include "system/host.h"
#include "system/text.h"

#include <cstdlib>
#include <utility>

using protocol::blockSize;

namespace {

constexpr size_t mostBlocks = 0xFFFF; // their numbers have 16 bits
constexpr int64_t progressPeriod = 50'000'000;

std::string bigEndian(uint32_t number) { return {char(number >> 8), char(number)}; }

// "A<SIMULATOR-3.60.94>/build-1/demo"
struct VersionReply {
    std::string_view version, buildId;
};
std::optional<VersionReply> parseVersion(std::string_view reply) {
    size_t slash = reply.find('/');
    if (!reply.starts_with(protocol::accepted) || slash == reply.npos) return std::nullopt;
    std::string_view rest = reply.substr(slash + 1);
    return VersionReply{reply.substr(1, slash - 1), rest.substr(0, rest.find('/'))};
}

// "SIMULATOR-3.60" of "<SIMULATOR-3.60.94>"; another bracket may stand at the beginning
std::optional<std::string_view> releaseOf(std::string_view version) {
    size_t bracket = version.find('<');
    size_t start = bracket == version.npos ? 1 : bracket + 1;
    size_t firstDot = version.find('.', start);
    size_t secondDot = firstDot == version.npos ? version.npos : version.find('.', firstDot + 1);
    if (secondDot == version.npos) return std::nullopt;
    return version.substr(start, secondDot - start);
}

// Two files without a build identifier need not be the same.
bool isSameBuild(std::string_view a, std::string_view b) { return !a.empty() && a == b; }

}

HRESULT CKvLoaderImpl::Load(BSTR path, int flags) {
    if (upload_) return com::fail(HRESULT_FROM_WIN32(errors::notReady));
    return com::guard([&]() -> HRESULT {
        std::vector<uint8_t> image = files::read(bstrUtf8(path));
        dropUnevenEnd(image);
        bool isWhole = !image.empty() && image.size() % blockSize == 0 && image.size() / blockSize <= mostBlocks;
        if (!isWhole) return com::fail(HRESULT_FROM_WIN32(errors::badFormat));
        upload_.emplace(transport_, [this](std::string_view reply) { handleReply(reply); });
        upload_->flags = flags;
        upload_->image = std::move(image);
        if (isApplication() && flags & (KLOAD_UNLESS_LOADED | KLOAD_CHECK_FIRMWARE))
            ask(Stage::version, "X");
        else
            start();
        return S_OK;
    });
}

void CKvLoaderImpl::ask(Stage stage, std::string_view command) {
    upload_->stage = stage;
    upload_->request = upload_->channel.sendTagged(command);
}

void CKvLoaderImpl::start() {
    upload_->channel.withdrawAll();
    upload_->runs.clear();
    upload_->sent.clear();
    upload_->nextBlock = upload_->requests = upload_->acknowledged = 0;
    upload_->refusals = 0;
    ask(Stage::start, isApplication() ? "Q" : "QF");
}

void CKvLoaderImpl::handleReply(std::string_view reply) {
    if (reply.empty()) return;
    if (upload_->stage == Stage::blocks) return handleBlockReply(reply);
    auto [text, tag] = protocol::splitTag(reply);
    if (tag != upload_->request.tag || text.empty()) return;
    upload_->channel.withdraw(upload_->request);
    switch (upload_->stage) {
    case Stage::version: return handleVersion(text);
    case Stage::start: return handleStart(text);
    case Stage::blocks: return;
    case Stage::applicationEnd: return handleApplicationEnd(text);
    case Stage::confirmation: return handleConfirmation(text);
    case Stage::firmwareEnd: return handleFirmwareEnd(text);
    case Stage::restart: return handleRestart(text);
    }
}

void CKvLoaderImpl::handleVersion(std::string_view reply) {
    auto device = parseVersion(reply);
    if (!device) return finish(errors::invalidData, "Invalid response to X request");
    if (upload_->flags & KLOAD_UNLESS_LOADED) {
        if (isSameBuild(device->buildId, buildId(upload_->image))) return ask(Stage::restart, "E");
        if (!isSameBuild(device->buildId, buildId(cachedImage_))) cachedImage_.clear();
    }
    if (upload_->flags & KLOAD_CHECK_FIRMWARE && !std::getenv("KVLOADER_SKIP_PLATFORM_VERSION_CHECK")) {
        std::string mismatch = firmwareMismatch(device->version);
        if (!mismatch.empty()) return finish(errors::invalidData, mismatch);
    }
    start();
}

std::string CKvLoaderImpl::firmwareMismatch(std::string_view version) const {
    auto release = releaseOf(version);
    if (!release) return "Firmware version check failed (invalid version string format)";
    std::string required = requiredFirmware(upload_->image);
    if (*release == required) return {};
    return text::format("Firmware version mismatch (platform requires: <%s.xx>, target runs: %s).\n"
                        "Update the KvOS firmware of your target (main menu: Debug -> Select/Manage Target).",
                        required, version);
}

void CKvLoaderImpl::handleStart(std::string_view reply) {
    if (reply[0] != protocol::accepted) return fail(reply[0]);
    if (reply.size() > 1 && reply[1] >= '1' && reply[1] <= '9') window_ = uint32_t(reply[1] - '0');
    std::span<const uint8_t> held;
    if (isApplication()) held = cachedImage_;
    upload_->runs = planUpload(upload_->image, held, cacheUnit_);
    for (const BlockRun& run : upload_->runs)
        upload_->requests += run.isKept ? 1 : run.count;
    upload_->stage = Stage::blocks;
    fillWindow();
}

void CKvLoaderImpl::fillWindow() {
    Upload& upload = *upload_;
    while (upload.sent.size() < window_ && !upload.runs.empty()) {
        BlockRun& run = upload.runs.front();
        uint32_t block = upload.nextBlock, count = run.count;
        std::string command = "M" + bigEndian(block) + bigEndian(count);
        // Devices look for a tag in "M", even among its numbers. Then the run's first block is sent after all.
        bool looksTagged = run.isKept && command.find('|') != command.npos;
        if (looksTagged && count > 1) ++upload.requests;
        if (looksTagged || !run.isKept) {
            command = "D" + bigEndian(block);
            command += textOf(upload.image).substr(block * blockSize, blockSize);
            count = 1;
        }
        upload.sent[block] = upload.channel.sendTracked(command);
        upload.nextBlock += count;
        run.count -= count;
        if (!run.count) upload.runs.pop_front();
    }
}

// The status and the block's number in two bytes. Anything longer answers somebody else.
void CKvLoaderImpl::handleBlockReply(std::string_view reply) {
    if (reply.size() > 3 || reply[0] == protocol::machineReport) return;
    uint32_t block = reply.size() < 3 ? mostBlocks : uint32_t(uint8_t(reply[1]) << 8 | uint8_t(reply[2]));
    if (upload_->flags & KLOAD_NEXT_BLOCK_REPLIES && block) --block;
    if (reply[0] == protocol::sequenceError) return handleRefusedBlock(block);
    if (reply[0] != protocol::accepted) return fail(reply[0]);
    if (!upload_->sent.contains(block)) return;

    upload_->refusals = 0;
    while (!upload_->sent.empty() && upload_->sent.begin()->first <= block) {
        CKvTransport::Request request = upload_->sent.begin()->second;
        upload_->sent.erase(upload_->sent.begin());
        ++upload_->acknowledged;
        upload_->channel.withdraw(request);
    }
    fillWindow();
    int percentage = int(upload_->acknowledged * 100 / upload_->requests);
    if (upload_->sent.empty())
        ask(isApplication() ? Stage::applicationEnd : Stage::firmwareEnd, isApplication() ? "T" : "N");
    fireProgress(percentage);
}

// A block that came too early is sent again, after the one that is missing. When the device keeps refusing the first
// one of all, it has forgotten those before: it was switched off and on.
void CKvLoaderImpl::handleRefusedBlock(uint32_t block) {
    constexpr int mostRefusals = 3;
    if (!upload_->sent.empty() && upload_->sent.begin()->first == block && ++upload_->refusals == mostRefusals) start();
}

void CKvLoaderImpl::handleApplicationEnd(std::string_view reply) {
    if (reply[0] == protocol::accepted) return finish(errors::success, applicationLoaded);
    // A device that has accepted the image restarts and forgets who is logged in. When its reply is lost, it refuses
    // the repeated request, but it still tells which application it has.
    if (reply[0] == protocol::denied) return ask(Stage::confirmation, "X");
    if (reply[0] != protocol::failed || cachedImage_.empty()) return fail(reply[0]);
    cachedImage_.clear(); // the device held something else
    start();
}

void CKvLoaderImpl::handleConfirmation(std::string_view reply) {
    auto device = parseVersion(reply);
    if (device && isSameBuild(device->buildId, buildId(upload_->image)))
        return finish(errors::success, applicationLoaded);
    fail(protocol::denied);
}

void CKvLoaderImpl::handleFirmwareEnd(std::string_view reply) {
    if (reply[0] != protocol::accepted) return fail(reply[0]);
    if (!(upload_->flags & KLOAD_NEXT_BLOCK_REPLIES)) return ask(Stage::restart, "EC");
    for (int i = 0; i < 3; ++i)
        transport_.sendImmediate("E");
    finish(errors::success, firmwareLoaded);
}

void CKvLoaderImpl::handleRestart(std::string_view reply) {
    // Who could end a firmware upload was logged in: the device has restarted already, and its first reply was lost.
    bool hasRestarted = !isApplication() && reply[0] == protocol::denied;
    if (reply[0] != protocol::accepted && !hasRestarted) return fail(reply[0]);
    finish(errors::success, isApplication() ? "Application file is already loaded into the target." : firmwareLoaded);
}

void CKvLoaderImpl::fail(char status) {
    bool isChecking = upload_->stage == Stage::applicationEnd;
    switch (status) {
    case protocol::busy: return finish(errors::deviceInUse, "Target is in use");
    case protocol::denied: return finish(errors::accessDenied, "Target is password-protected");
    case protocol::failed:
        return finish(errors::writeFault, isChecking ? "Target reported checksum error in uploaded application file"
                                                     : "Target reported FLASH write failure, upload failed");
    case protocol::noRoom:
        return finish(errors::notEnoughMemory,
                      "Target does not have enough ROM (application memory) to run this application");
    default: return giveUp();
    }
}

void CKvLoaderImpl::giveUp() {
    if (upload_) finish(errors::generalFailure, isApplication() ? applicationNotLoaded : firmwareNotLoaded);
}

void CKvLoaderImpl::finish(LONG error, std::string_view details) {
    if (error && upload_->requests) cachedImage_.clear();
    if (!error && cacheUnit_ && isApplication()) cachedImage_ = std::move(upload_->image);
    std::u16string text = text::widen(details);
    upload_.reset();
    Ref<IUnknown> alive(this);
    events.fire(_IKvLoaderEvents::OnLoadComplete, {error, text});
}

void CKvLoaderImpl::fireProgress(int percentage) {
    int64_t now = Host::current().steadyTime();
    if (now - lastProgress_ <= progressPeriod) return;
    lastProgress_ = now;
    Ref<IUnknown> alive(this);
    events.fire(_IKvLoaderEvents::OnLoadProgress, {LONG(percentage)});
}

HRESULT CKvLoaderImpl::Cancel() {
    if (upload_) finish(errors::cancelled, loadCancelled);
    return S_OK;
}

HRESULT CKvLoaderImpl::get_CacheUnit(LONG* size) {
    if (!size) return com::fail(E_POINTER);
    *size = LONG(cacheUnit_);
    return S_OK;
}

HRESULT CKvLoaderImpl::put_CacheUnit(LONG size) {
    cacheUnit_ = size < 0 ? 0 : uint32_t(size) / blockSize * blockSize;
    return size ? S_OK : ClearCache();
}

HRESULT CKvLoaderImpl::ClearCache() {
    cachedImage_.clear();
    return S_OK;
}

std::span<const com::Member<CKvLoaderImpl>> CKvLoaderImpl::members() {
    using Self = CKvLoaderImpl;
    static const com::Member<Self> table[] = {
        com::method<Self, &IKvLoader::Load>(190),
        com::method<Self, &IKvLoader::Cancel>(192),
    };
    return table;
}
