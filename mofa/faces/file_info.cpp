#include "mofa/faces/file_info.h"

#include "system/bytes.h"
#include "system/files.h"

#include <algorithm>
#include <memory>

using namespace mofa;

namespace {

// Reads parts of a file; a part that isn't there in full is an error.
class PartReader {
public:
    explicit PartReader(const std::string& path) : path_(path) {
        try {
            input_.emplace(path);
            start_ = {buffer_.get(), input_->read(0, {buffer_.get(), startSize})};
        } catch (const errors::SystemError& error) {
            fail(error.code(), "unable to open file '%s'", path);
        }
    }

    template <class Record> Record record(uint64_t offset) const {
        Record record{};
        if (!read(offset, {reinterpret_cast<uint8_t*>(&record), sizeof record})) refuse();
        return record;
    }
    MOFA_SECTION_DESCRIPTOR descriptor(MOFA_SECTIONS section) const {
        return record<MOFA_SECTION_DESCRIPTOR>(sizeof(MOFA_HEADER) + sizeof(MOFA_SECTION_DESCRIPTOR) * section);
    }
    std::vector<uint8_t> section(MOFA_SECTIONS number) const {
        MOFA_SECTION_DESCRIPTOR place = descriptor(number);
        if (!isAtStart(place.m_dwOffset, place.m_dwSize) && place.m_dwSize &&
            !rangeInside(place.m_dwOffset, place.m_dwSize, input_->size()))
            refuse();
        std::vector<uint8_t> bytes(place.m_dwSize);
        if (!read(place.m_dwOffset, bytes)) refuse();
        return bytes;
    }
    bool read(uint64_t offset, std::span<uint8_t> bytes) const {
        if (isAtStart(offset, bytes.size())) {
            std::copy_n(start_.begin() + ptrdiff_t(offset), bytes.size(), bytes.begin());
            return true;
        }
        try {
            return input_->read(offset, bytes) == bytes.size();
        } catch (const errors::SystemError&) {
            return false;
        }
    }

private:
    [[noreturn]] void refuse() const { fail(errors::invalidData, "error reading file '%s'", path_); }
    bool isAtStart(uint64_t offset, uint64_t size) const { return rangeInside(offset, size, start_.size()); }

    const std::string& path_;
    std::optional<files::Input> input_;
    static constexpr size_t startSize = 32 << 10; // read at once: most objects are no longer
    const std::unique_ptr<uint8_t[]> buffer_ = std::make_unique_for_overwrite<uint8_t[]>(startSize);
    std::span<const uint8_t> start_;
};

}

HRESULT CMofaFileInfo::Load(BSTR strName) {
    return com::guard([&] {
        const std::string path = bstrUtf8(strName);
        PartReader file(path);
        auto header = file.record<MOFA_HEADER>(0);
        if (!container::sectionCount(header.m_dwSignature))
            fail(errors::invalidData, "'%s' is not valid object file (invalid signature)", path);
        if (header.m_wVersion != MOFA_VERSION) fail(errors::invalidData, "'%s' has unsupported version", path);
        flags_ = header.m_Flags;
        allocation_ = header.m_AllocInfo;

        MOFA_SECTION_DESCRIPTOR extraPlace = file.descriptor(MOFA_SECTION_EXTRA);
        std::vector<uint8_t> symbols = file.section(MOFA_SECTION_SYMBOLS);
        auto name = [&](DWORD symbol) { return std::string(container::symbolAt(symbols, symbol).value_or("")); };
        std::vector<uint8_t> resourceFiles = file.section(MOFA_SECTION_RES_FILE_DIR);
        if (header.m_dwSignature != MOFA_SIGNATURE_BIN) {
            std::vector<uint8_t> names = file.section(MOFA_SECTION_INC_NAME_DIR);
            includeNames_.clear();
            for (ByteReader reader(names); reader.left() >= sizeof(DWORD);)
                includeNames_.push_back(name(reader.read<DWORD>()));
        }

        projectName_ = name(header.m_dwProjectName);
        buildId_ = name(header.m_dwBuildId);
        firmwareVersion_ = name(header.m_dwFirmwareVer);
        MOFA_EXTRA extra{};
        auto extraBytes = std::span(reinterpret_cast<uint8_t*>(&extra), sizeof extra);
        bool hasExtra = extraPlace.m_dwSize >= sizeof extra && file.read(extraPlace.m_dwOffset, extraBytes);
        sourcePath_ = name(hasExtra ? extra.m_dwSrcFilePath : none);
        configuration_ = name(hasExtra ? extra.m_dwConfigStr : none);
        resourceFiles_.clear();
        for (ByteReader reader(resourceFiles); reader.left() >= sizeof(MOFA_FILE_DIR_ENTRY);) {
            if (reader.position() > 0) resourceFiles_ += ';';
            resourceFiles_ += name(reader.read<MOFA_FILE_DIR_ENTRY>().m_dwFileName);
        }
    });
}

HRESULT CMofaFileInfo::get_Flags(LONG* pnFlags) { return returnValue(flags_, pnFlags); }
HRESULT CMofaFileInfo::get_ProjectName(BSTR* pstrName) { return returnName(projectName_, pstrName); }
HRESULT CMofaFileInfo::get_BuildId(BSTR* pstrBuildId) { return returnName(buildId_, pstrBuildId); }
HRESULT CMofaFileInfo::get_FirmwareVer(BSTR* pstrVersion) { return returnName(firmwareVersion_, pstrVersion); }
HRESULT CMofaFileInfo::get_PlatformAllocSize(LONG* pnSize) { return returnValue(allocation_.m_dwPlatformSize, pnSize); }
HRESULT CMofaFileInfo::get_GlobalAllocSize(LONG* pnSize) {
    return returnValue(allocation_.m_dwGlobalAllocSize, pnSize);
}
HRESULT CMofaFileInfo::get_LocalAllocSize(LONG* pnSize) { return returnValue(allocation_.m_dwLocalAllocSize, pnSize); }
HRESULT CMofaFileInfo::get_StackSize(LONG* pnSize) { return returnValue(allocation_.m_dwStackSize, pnSize); }
HRESULT CMofaFileInfo::get_ResFileList(BSTR* pstrNames) { return returnName(resourceFiles_, pstrNames); }
HRESULT CMofaFileInfo::get_IncNameCount(LONG* pnCount) { return returnValue(includeNames_.size(), pnCount); }
HRESULT CMofaFileInfo::get_IncName(LONG nIdx, BSTR* pstrName) { return returnNameAt(includeNames_, nIdx, pstrName); }
HRESULT CMofaFileInfo::get_SrcFilePath(BSTR* pstrPath) { return returnName(sourcePath_, pstrPath); }
HRESULT CMofaFileInfo::get_ConfigString(BSTR* pstrConfig) { return returnName(configuration_, pstrConfig); }
