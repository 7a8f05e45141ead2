#include "common/container/file.h"

#include "system/bytes.h"
#include "system/files.h"
#include "system/host.h"
#include "system/text.h"

#include <algorithm>
#include <cstring>
#include <ctime>

namespace container {

namespace {

constexpr size_t descriptorsStart = sizeof(MOFA_HEADER);
constexpr size_t imageUnit = 128;

// The order of the sections' bytes in a file. An image ends after CODE.
constexpr MOFA_SECTIONS placement[] = {
    MOFA_SECTION_EXTRA,        MOFA_SECTION_EVENT_DIR, MOFA_SECTION_SYMBOLS,      MOFA_SECTION_RES_FILE_DIR,
    MOFA_SECTION_LIB_FILE_DIR, MOFA_SECTION_FILE_DATA, MOFA_SECTION_RDATA,        MOFA_SECTION_CODE,
    MOFA_SECTION_INIT,         MOFA_SECTION_ADDRESSES, MOFA_SECTION_FUNCTIONS,    MOFA_SECTION_SCOPES,
    MOFA_SECTION_VARIABLES,    MOFA_SECTION_OBJECTS,   MOFA_SECTION_SYSCALLS,     MOFA_SECTION_TYPES,
    MOFA_SECTION_RDATA_DIR,    MOFA_SECTION_LINE_INFO, MOFA_SECTION_LIB_NAME_DIR, MOFA_SECTION_INC_NAME_DIR,
};
static_assert(std::size(placement) == MOFA_SECTION_COUNT_OBJ);

bool isStored(MOFA_SECTIONS section, Kind kind) {
    return kind != Kind::image || (section < MOFA_SECTION_COUNT_BIN && section != MOFA_SECTION_INIT);
}

struct FileTime {
    WORD days, minutes; // since 1 January 2000, 00:00 local standard time
    char text[64];      // "Sat, 26-Dec-26 05:52:11 261226055211"
};

FileTime currentFileTime() {
    constexpr int64_t second = 1'000'000'000;
    constexpr int64_t start = 946'684'800; // 1 January 2000, UTC
    Host& host = Host::current();
    int64_t now = host.time();
    std::tm local = host.localTime(now);
    std::tm zone = host.localTime(start * second);
    int64_t standardOffset = zone.tm_gmtoff - (zone.tm_isdst > 0 ? 3600 : 0);
    int64_t elapsed = now / second - (start - standardOffset);

    FileTime time{WORD(elapsed / 86400), WORD(elapsed % 86400 / 60), {}};
    std::strftime(time.text, sizeof time.text, "%a, %d-%b-%y %H:%M:%S %y%m%d%H%M%S", &local);
    return time;
}

template <class Record> void put(std::vector<uint8_t>& file, size_t offset, const Record& record) {
    std::memcpy(file.data() + offset, &record, sizeof record);
}

}

uint16_t wordSum(std::span<const uint8_t> bytes) {
    uint64_t sum = 0; // of which only the low 16 bits count
    size_t at = 0;
    for (; at + 8 <= bytes.size(); at += 8) {
        uint64_t words;
        std::memcpy(&words, bytes.data() + at, sizeof words);
        sum += words + (words >> 16) + (words >> 32) + (words >> 48);
    }
    for (; at + 1 < bytes.size(); at += 2)
        sum += bytes[at] | bytes[at + 1] << 8;
    if (at < bytes.size()) sum += bytes[at];
    return uint16_t(sum);
}

// Whether the file's first bytes are there and sum to 0.
static bool isWhole(const files::Input& file, uint64_t size) {
    std::vector<uint8_t> piece(64 << 10);
    uint16_t sum = 0;
    for (uint64_t at = 0; at < size;) {
        const size_t length = file.read(at, std::span(piece).first(std::min<uint64_t>(piece.size(), size - at)));
        if (length == 0) return false;
        sum += wordSum(std::span(piece).first(length));
        at += length;
    }
    return sum == 0;
}

std::optional<std::string> buildIdOf(std::string_view path, Kind kind) {
    constexpr size_t longestId = 36;
    try {
        const files::Input file(path);
        std::vector<uint8_t> start(sizeof(MOFA_HEADER) + sizeof(MOFA_SECTION_DESCRIPTOR) * MOFA_SECTION_COUNT_BIN);
        ByteReader reader{std::span(start).first(file.read(0, start))};
        const auto header = reader.read<MOFA_HEADER>();
        reader.skip(sizeof(MOFA_SECTION_DESCRIPTOR) * MOFA_SECTION_SYMBOLS);
        const auto symbols = reader.read<MOFA_SECTION_DESCRIPTOR>();
        const bool isOfKind = !reader.failed() && header.m_dwSignature == DWORD(kind);
        if (!isOfKind || header.m_dwFileSize < start.size() || !isWhole(file, header.m_dwFileSize)) return {};

        std::vector<uint8_t> id(longestId);
        id.resize(file.read(uint64_t(symbols.m_dwOffset) + header.m_dwBuildId, id));
        return std::string(symbolAt(id, 0).value_or(""));
    } catch (const errors::SystemError&) {
        return {};
    }
}

// Of pieces that follow each other. One that begins in the middle of a word starts with that word's high byte.
static uint16_t wordSum(const std::vector<std::span<const uint8_t>>& pieces) {
    uint16_t sum = 0;
    size_t position = 0;
    for (std::span<const uint8_t> piece : pieces) {
        const bool isInWord = position % 2 && !piece.empty();
        sum += isInWord ? uint16_t((piece[0] << 8) + wordSum(piece.subspan(1))) : wordSum(piece);
        position += piece.size();
    }
    return sum;
}

// What fills an image's last unit behind this many bytes.
static std::vector<uint8_t> imageEnd(size_t size) {
    const size_t whole = (size + sizeof(MOFA_BIN_TERMINATOR) + imageUnit - 1) / imageUnit * imageUnit;
    std::vector<uint8_t> end(whole - size);
    put(end, end.size() - sizeof(MOFA_BIN_TERMINATOR), MOFA_BIN_TERMINATOR{DWORD(whole), MOFA_SIGNATURE_BIN});
    return end;
}

std::optional<std::string_view> symbolAt(std::span<const uint8_t> symbols, DWORD offset) {
    if (offset >= symbols.size()) return std::nullopt;
    const std::string_view texts = textOf(symbols.subspan(offset));
    return texts.substr(0, texts.find('\0'));
}

Diagnosis File::load(std::span<const uint8_t> bytes) {
    if (wordSum(bytes) != 0) return {Defect::checksum};
    ByteReader reader(bytes);
    auto header = reader.read<MOFA_HEADER>();
    if (reader.failed()) return {Defect::tooSmall};
    if (header.m_dwFileSize != bytes.size()) return {Defect::fileSize};
    if (header.m_wVersion != MOFA_VERSION) return {Defect::version};
    std::optional<int> count = sectionCount(header.m_dwSignature);
    if (!count) return {Defect::signature};

    MOFA_SECTION_DESCRIPTOR descriptors[MOFA_SECTION_COUNT_OBJ]{};
    for (int i = 0; i < *count; ++i) {
        descriptors[i] = reader.read<MOFA_SECTION_DESCRIPTOR>();
        if (reader.failed() || !rangeInside(descriptors[i].m_dwOffset, descriptors[i].m_dwSize, bytes.size()))
            return {Defect::section, i};
    }

    clear();
    loadedKind = Kind(header.m_dwSignature);
    flags = header.m_Flags;
    allocation = header.m_AllocInfo;
    for (int i = 0; i < *count; ++i) {
        auto content = bytes.subspan(descriptors[i].m_dwOffset, descriptors[i].m_dwSize);
        sections[i] = {{content.begin(), content.end()}, descriptors[i].m_dwOffset};
    }
    areSymbolsIndexed_ = false;
    projectName = name(header.m_dwProjectName);
    buildId = name(header.m_dwBuildId);
    firmwareVersion = name(header.m_dwFirmwareVer);
    ByteReader extraReader(this->bytes(MOFA_SECTION_EXTRA));
    auto extra = extraReader.read<MOFA_EXTRA>();
    if (!extraReader.failed()) {
        sourcePath = name(extra.m_dwSrcFilePath);
        configuration = name(extra.m_dwConfigStr);
    }
    return {};
}

void File::save(Kind kind, const Output& write) {
    MOFA_HEADER header = makeHeader(kind);
    const size_t startSize = descriptorsStart + sizeof(MOFA_SECTION_DESCRIPTOR) * *sectionCount(header.m_dwSignature);
    std::vector<uint8_t> start(startSize);
    std::vector<std::span<const uint8_t>> pieces{start};
    size_t size = startSize;
    for (MOFA_SECTIONS section : placement) {
        if (!isStored(section, kind)) continue;
        const std::vector<uint8_t>& content = bytes(section);
        put(start, descriptorsStart + sizeof(MOFA_SECTION_DESCRIPTOR) * size_t(section),
            MOFA_SECTION_DESCRIPTOR{DWORD(size), DWORD(content.size())});
        pieces.push_back(content);
        size += content.size();
    }
    std::vector<uint8_t> end;
    if (kind == Kind::image) {
        end = imageEnd(size);
        pieces.push_back(end);
        size += end.size();
    }
    if (size > UINT32_MAX) throw std::bad_alloc();

    header.m_dwFileSize = DWORD(size);
    put(start, 0, header);
    header.m_wCheckSum = WORD(-wordSum(pieces));
    put(start, 0, header);
    for (std::span<const uint8_t> piece : pieces)
        write(piece);
}

std::vector<uint8_t> File::save(Kind kind) {
    std::vector<uint8_t> file;
    save(kind, [&](std::span<const uint8_t> piece) { appendBytes(file, piece); });
    return file;
}

void File::saveAs(Kind kind, const std::string& path) {
    std::optional<files::Replacement> output;
    try {
        // Only an image is where the user wants it; a build makes the others for itself.
        output.emplace(path, kind == Kind::image ? files::Links::follow : files::Links::replace);
        save(kind, [&](std::span<const uint8_t> piece) { output->write(piece); });
        // A build writes many objects, and compiles a damaged one again.
        using Content = files::Replacement::Content;
        output->commit(kind == Kind::object ? Content::renewable : Content::unique);
    } catch (const errors::SystemError& error) {
        const char* format = output ? "error writing file '%s'" : "unable to create file '%s': %S (%d)";
        throw com::ComError(HRESULT_FROM_WIN32(error.code()),
                            text::formatWide(format, path, errors::message(error.code()), error.code()));
    }
}

MOFA_HEADER File::makeHeader(Kind kind) {
    FileTime time = currentFileTime();
    MOFA_HEADER header{};
    header.m_dwSignature = DWORD(kind);
    header.m_wVersion = MOFA_VERSION;
    header.m_AllocInfo = allocation;
    header.m_Flags = flags;
    header.m_wFileTimeD = time.days;
    header.m_wFileTimeM = time.minutes;

    MOFA_EXTRA extra{};
    extra.m_dwSrcFilePath = addSymbol(sourcePath.value_or(""));
    extra.m_dwConfigStr = addSymbol(configuration.value_or(""));
    header.m_dwProjectName = addSymbol(projectName.value_or(""));
    header.m_dwBuildId = addSymbol(buildId.value_or(""));
    header.m_dwFirmwareVer = addSymbol(firmwareVersion.value_or(""));
    extra.m_dwFileTimeStr = addSymbol(time.text);
    bytes(MOFA_SECTION_EXTRA).clear();
    appendBytes(bytes(MOFA_SECTION_EXTRA), extra);
    return header;
}

void File::clear() {
    for (Section& section : sections)
        section.bytes.clear();
    symbolIndex_.clear();
    allocation = {};
    for (auto* text : {&projectName, &buildId, &firmwareVersion})
        text->reset();
}

DWORD File::addSymbol(std::string_view text) {
    text = text.substr(0, text.find('\0'));
    if (text.empty()) return MOFA_NONE;
    if (!std::exchange(areSymbolsIndexed_, true)) indexSymbols();
    std::vector<uint8_t>& symbols = bytes(MOFA_SECTION_SYMBOLS);
    DWORD& offset = symbolIndex_.offsetOf(text, symbols);
    if (offset == MOFA_NONE) {
        offset = DWORD(symbols.size());
        symbols.insert(symbols.end(), text.begin(), text.end());
        symbols.push_back(0);
    }
    return offset;
}

void File::clearSymbols() {
    bytes(MOFA_SECTION_SYMBOLS).clear();
    symbolIndex_.clear();
}

std::optional<std::string> File::name(DWORD offset) const {
    auto text = symbol(offset);
    return text ? std::optional<std::string>(*text) : std::nullopt;
}

void File::indexSymbols() {
    DWORD offset = 0;
    while (auto text = symbol(offset)) {
        symbolIndex_.offsetOf(*text, bytes(MOFA_SECTION_SYMBOLS)) = offset;
        offset += DWORD(text->size()) + 1;
    }
}

}
