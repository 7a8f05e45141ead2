#include "simulator/device/image.h"

#include "common/container/file.h"
#include "simulator/device/data_memory.h"

#include <algorithm>

namespace {

constexpr uint32_t returnAddressSize = 3;

}

ImageState Image::load() {
    ByteReader header(storage_.application());
    auto facts = header.read<MOFA_HEADER>();
    auto sections = header.read<std::array<MOFA_SECTION_DESCRIPTOR, MOFA_SECTION_COUNT_BIN>>();
    uint32_t size = facts.m_dwFileSize;
    if (size < header.position() || size > Storage::applicationSize) return ImageState::invalid;
    if (container::wordSum(storage_.application().first(size))) return ImageState::invalid;
    for (auto& section : sections)
        if (!rangeInside(section.m_dwOffset, section.m_dwSize, size)) return ImageState::invalid;

    const MOFA_ALLOC_INFO& need = facts.m_AllocInfo;
    bool isDebug = facts.m_Flags & MOFA_FLAG_DEBUG;
    uint64_t stack = uint64_t(need.m_dwPlatformSize) + need.m_dwGlobalAllocSize;
    uint64_t stackBytes = need.m_dwStackSize / returnAddressSize * returnAddressSize;
    uint64_t mailboxPlace = stack + stackBytes + need.m_dwLocalAllocSize;
    uint64_t used = mailboxPlace + (isDebug ? MOFA_DEBUG_MAILBOX_SIZE : 0);
    uint64_t pages = (used + DataMemory::pageSize - 1) / DataMemory::pageSize;
    constexpr uint64_t allPages = DataMemory::size / DataMemory::pageSize;
    if (pages > allPages) return ImageState::needsTooMuchMemory;

    sections_ = sections;
    debug = isDebug;
    stackStart = uint32_t(stack);
    stackSize = uint32_t(stackBytes);
    mailbox = isDebug ? uint32_t(mailboxPlace) : 0;
    firstFreePage = uint16_t(pages);
    freePages = uint16_t(allPages - pages);
    loadDescription(facts);
    loadHandlers();
    return ImageState::loaded;
}

void Image::loadDescription(const MOFA_HEADER& facts) {
    buildDay = facts.m_wFileTimeD;
    buildMinute = facts.m_wFileTimeM;
    buildId = text(facts.m_dwBuildId, 36);
    projectName = text(facts.m_dwProjectName, 32);

    auto extra = MOFA_EXTRA{MOFA_NONE, MOFA_NONE, MOFA_NONE};
    if (section(MOFA_SECTION_EXTRA).m_dwSize >= sizeof extra)
        extra = sectionBytes(MOFA_SECTION_EXTRA).read<MOFA_EXTRA>();
    buildTime = text(extra.m_dwFileTimeStr, 36);
    flashDiskSectors = text(extra.m_dwConfigStr, 4) == "<FD>" ? Storage::sectorCount : 0;
}

void Image::loadHandlers() {
    ByteReader directory = sectionBytes(MOFA_SECTION_EVENT_DIR);
    for (EventHandler& handler : handlers) {
        handler = {};
        if (directory.left() < sizeof(MOFA_EVENT_HANDLER_ENTRY)) continue;
        auto entry = directory.read<MOFA_EVENT_HANDLER_ENTRY>();
        handler.entry = entry.m_dwCodeAddress & 0xFFFFFF;
        handler.present = handler.entry != 0xFFFFFF;
        handler.argument = entry.m_dwDataAddress;
    }
}

ByteReader Image::sectionBytes(MOFA_SECTIONS number) const {
    auto [offset, size] = section(number);
    return ByteReader(bytes().subspan(offset, size));
}

std::string Image::text(uint32_t symbol, size_t limit) const {
    auto [offset, size] = section(MOFA_SECTION_SYMBOLS);
    if (symbol >= size) return {};
    auto bytes = storage_.application().subspan(offset + symbol, std::min<size_t>(size - symbol, limit));
    return std::string(bytes.begin(), std::ranges::find_if(bytes, [](uint8_t byte) { return byte < ' '; }));
}

bool Image::ImageRead(uint64_t offset, std::span<uint8_t> bytes) const {
    if (!rangeInside(offset, bytes.size(), Storage::applicationSize - 1)) return false;
    std::ranges::copy(storage_.application().subspan(offset, bytes.size()), bytes.begin());
    return true;
}
