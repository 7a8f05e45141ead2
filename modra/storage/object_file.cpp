#include "modra/storage/object_file.h"

#include "common/model/buffer.h"
#include "common/model/methods.h"
#include "system/bytes.h"
#include "system/files.h"

namespace modra {

namespace {

class SectionBuffer final : public Part<IKvBufferImpl> {
public:
    SectionBuffer(Owner& owner, container::Section& section) : Part(owner), section_(section) {}
    std::vector<BYTE>& bytes() override { return section_.bytes; }

private:
    container::Section& section_;
};

HRESULT giveName(const std::optional<std::string>& name, BSTR* result) {
    return returnText(name ? std::string_view(*name) : "", result);
}

HRESULT takeName(std::optional<std::string>& name, BSTR argument) {
    return com::guard([&] { name = text::narrow(terminatedText(argument)); });
}

std::span<const BYTE> readFile(const std::string& path, Arena& memory) {
    std::optional<files::Input> input;
    try {
        input.emplace(path);
        const size_t size = input->size();
        const std::span bytes(static_cast<BYTE*>(memory.allocate(size)), size);
        return bytes.first(input->read(0, bytes));
    } catch (const errors::SystemError& error) {
        if (!input) ThrowError(error.code(), "cannot open file '%S'", path);
        ThrowError(errors::invalidData, "cannot read file '%S'", path);
    }
}

void refuseDefect(const container::Diagnosis& diagnosis, const std::string& path) {
    using container::Defect;
    switch (diagnosis.defect) {
    case Defect::none: return;
    case Defect::tooSmall: ThrowError(errors::invalidData, "file '%S' is too small", path);
    case Defect::checksum: ThrowError(errors::invalidData, "checksum mismatch in file '%S'", path);
    case Defect::fileSize: ThrowError(errors::invalidData, "file size mismatch in file '%S'", path);
    case Defect::version: ThrowError(errors::invalidData, "version mismatch in file '%S'", path);
    case Defect::signature: ThrowError(errors::invalidData, "invalid signature in file '%S'", path);
    case Defect::section:
        ThrowError(errors::invalidData, "invalid offset/size of section [%d] in file '%S'", diagnosis.section, path);
    }
}

container::Kind containerKind(EKvObjFileSave kind) {
    switch (kind) {
    case EKvObjFileSave_Kpc: return container::Kind::image;
    case EKvObjFileSave_Obj: return container::Kind::object;
    case EKvObjFileSave_Pdb: return container::Kind::database;
    }
    ThrowError(E_INVALIDARG, "invalid saving options");
}

}

HRESULT CKvObjFileHdr::get_ProjectName(BSTR* name) { return giveName(file_.projectName, name); }
HRESULT CKvObjFileHdr::put_ProjectName(BSTR name) { return takeName(file_.projectName, name); }
HRESULT CKvObjFileHdr::get_BuildId(BSTR* id) { return giveName(file_.buildId, id); }
HRESULT CKvObjFileHdr::put_BuildId(BSTR id) { return takeName(file_.buildId, id); }
HRESULT CKvObjFileHdr::get_FirmwareVersion(BSTR* version) { return giveName(file_.firmwareVersion, version); }
HRESULT CKvObjFileHdr::put_FirmwareVersion(BSTR version) { return takeName(file_.firmwareVersion, version); }

HRESULT CKvObjFileExtra::get_Timestamp(BSTR* time) { return giveName(timestamp, time); }
HRESULT CKvObjFileExtra::put_Timestamp(BSTR time) { return takeName(timestamp, time); }
HRESULT CKvObjFileExtra::get_SrcFilePath(BSTR* path) { return giveName(sourcePath, path); }
HRESULT CKvObjFileExtra::put_SrcFilePath(BSTR path) { return takeName(sourcePath, path); }
HRESULT CKvObjFileExtra::get_ConfigString(BSTR* text) { return giveName(configuration, text); }
HRESULT CKvObjFileExtra::put_ConfigString(BSTR text) { return takeName(configuration, text); }

CKvObjFile::CKvObjFile() : Owner(static_cast<IKvObjFile&>(*this), nullptr) {
    for (size_t index = 0; index < std::size(sections_); ++index)
        sections_[index] = &make<SectionBuffer>(content.sections[index]);
}

HRESULT CKvObjFile::Clear() {
    return com::guard([&] { clear(); });
}

void CKvObjFile::clear() {
    content.clear();
    content.flags = 0;
    header.allocInfo.Clear();
}

HRESULT CKvObjFile::Load(BSTR path) {
    return com::guard([&] { load(text::narrow(terminatedText(path))); });
}

void CKvObjFile::load(const std::string& path) {
    clear();
    Arena scratch;
    const std::span<const BYTE> bytes = readFile(path, scratch);
    ByteReader reader(bytes);
    const auto stored = reader.read<MOFA_HEADER>();
    refuseDefect(reader.failed() ? container::Diagnosis{container::Defect::tooSmall} : content.load(bytes), path);

    for (DWORD name : {stored.m_dwProjectName, stored.m_dwBuildId, stored.m_dwFirmwareVer}) {
        if (name == MOFA_NONE || content.symbol(name)) continue;
        clear();
        ThrowError(E_INVALIDARG, "invalid name in the header of file '%S'", path);
    }
    header.allocInfo.platformSize = stored.m_AllocInfo.m_dwPlatformSize;
    header.allocInfo.globalSize = stored.m_AllocInfo.m_dwGlobalAllocSize;
    header.allocInfo.stackSize = stored.m_AllocInfo.m_dwStackSize;
    header.allocInfo.localSize = stored.m_AllocInfo.m_dwLocalAllocSize;
}

HRESULT CKvObjFile::Save(BSTR path, EKvObjFileSave kind) {
    return com::guard([&] {
        const CKvAllocInfo& sizes = header.allocInfo;
        content.allocation = {.m_dwPlatformSize = sizes.platformSize,
                              .m_dwGlobalAllocSize = sizes.globalSize,
                              .m_dwStackSize = sizes.stackSize,
                              .m_dwLocalAllocSize = sizes.localSize};
        content.sourcePath = extra_.sourcePath;
        content.configuration = extra_.configuration;
        content.saveAs(containerKind(kind), text::narrow(terminatedText(path)));
    });
}

HRESULT CKvObjFile::get_Section(ULONG_PTR index, IKvBuffer** result) {
    return index < std::size(sections_) ? give(sections_[index], result) : com::fail(E_INVALIDARG);
}

HRESULT CKvObjFile::FindSymbol(ULONG_PTR symbol, BSTR* text) {
    if (!text) return com::fail(E_POINTER);
    *text = nullptr;
    if (DWORD(symbol) == MOFA_NONE) return S_FALSE;
    const std::optional<std::string_view> found = content.symbol(DWORD(symbol));
    return found ? returnText(*found, text) : com::fail(E_INVALIDARG);
}

HRESULT CKvObjFile::GetSymbol(BSTR text, ULONG_PTR* symbol) {
    return com::guard([&] {
        const DWORD offset = content.addSymbol(text::narrow(terminatedText(text)));
        if (symbol) *symbol = offset;
        return offset == MOFA_NONE ? S_FALSE : S_OK;
    });
}

}
