#include "common/device/upload_plan.h"

#include "common/protocol/messages.h"
#include "interfaces/mofa.h"
#include "system/bytes.h"

#include <algorithm>

namespace {

std::string headerText(std::span<const uint8_t> image, DWORD MOFA_HEADER::* name) {
    ByteReader reader(image);
    auto header = reader.read<MOFA_HEADER>();
    reader.skip(sizeof(MOFA_SECTION_DESCRIPTOR) * MOFA_SECTION_SYMBOLS);
    auto symbols = reader.read<MOFA_SECTION_DESCRIPTOR>();
    if (reader.failed() || header.*name >= symbols.m_dwSize) return {};
    reader.seek(uint64_t(symbols.m_dwOffset) + header.*name);
    std::string_view text = textOf(reader.readBytes(std::min<size_t>(reader.left(), symbols.m_dwSize - header.*name)));
    return std::string(text.substr(0, text.find('\0')));
}

}

std::deque<BlockRun> planUpload(std::span<const uint8_t> image, std::span<const uint8_t> held, size_t unit) {
    std::deque<BlockRun> runs;
    auto add = [&](bool isKept, size_t size) {
        if (runs.empty() || runs.back().isKept != isKept) runs.push_back({isKept, 0});
        runs.back().count += uint32_t(size / protocol::blockSize);
    };
    size_t common = unit ? std::min(image.size(), held.size()) : 0;
    for (size_t place = 0; place < common; place += unit) {
        size_t size = std::min(unit, common - place);
        add(std::ranges::equal(image.subspan(place, size), held.subspan(place, size)), size);
    }
    if (image.size() > common) add(false, image.size() - common);
    return runs;
}

void dropUnevenEnd(std::vector<uint8_t>& image) {
    const auto header = ByteReader(image).read<MOFA_HEADER>();
    if (image.size() % protocol::blockSize && header.m_dwSignature == MOFA_SIGNATURE_BIN)
        image.resize(std::min<size_t>(image.size(), header.m_dwFileSize));
}

std::string buildId(std::span<const uint8_t> image) { return headerText(image, &MOFA_HEADER::m_dwBuildId); }
std::string requiredFirmware(std::span<const uint8_t> image) {
    return headerText(image, &MOFA_HEADER::m_dwFirmwareVer);
}
