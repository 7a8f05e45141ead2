#include "vexa/core/running/program_database.h"

#include "common/model/lists.h"
#include "interfaces/mofa.h"
#include "system/files.h"
#include "system/properties.h"
#include "system/text.h"
#include "vexa/core/core.h"

#include <algorithm>

namespace vexa {

namespace {

template <class T> Ref<T> create(const GUID& clsid, const char* name) {
    try {
        return com::create<T>(clsid);
    } catch (const com::ComError&) {
        throw std::runtime_error(text::format("Unable to create %s object", name));
    }
}

std::optional<CodeLine> codeLineOf(const Ref<IKvLineInfo>& info) {
    if (!info) return std::nullopt;
    const Ref<IKvSrcPos> position = com::get(*info, &IKvLineInfo::get_SrcPos);
    return CodeLine{com::get(*position, &IKvSrcPos::get_FilePath), com::get(*position, &IKvSrcPos::get_Line),
                    uint32_t(com::get(*info, &IKvLineInfo::get_Address))};
}

}

static std::optional<int64_t> fileTimeOf(IPlixFile& project) {
    return files::lastWriteTime(com::get(project, &IPlixFile::get_PdbFullPath));
}

bool ProgramDatabase::isOfLastBuild() const { return fileTime_ == fileTimeOf(core_.project->file()); }

bool ProgramDatabase::LoadProgramDatabase() {
    clear();
    fileTime_ = fileTimeOf(core_.project->file());
    std::string failure;
    try {
        load();
    } catch (const com::ComError& error) {
        failure = text::format("Error while loading program database\n%s\n", error.what());
    } catch (const std::runtime_error& error) {
        failure = error.what();
    }
    core_.progress(0);
    if (!failure.empty()) core_.user.tell(failure);
    return failure.empty();
}

void ProgramDatabase::load() {
    core_.progress(10);
    const auto file = create<IKvObjFile>(CLSID_KvObjFile, "KvObjFile");
    const auto module = create<IKvModule>(CLSID_KvModule, "KvModule");
    core_.output->Print("Loading program database...\n");
    core_.progress(30);
    com::check(file->Load(Bstr(com::get(core_.project->file(), &IPlixFile::get_PdbFullPath))));
    core_.progress(50);
    com::check(module->Load(file.get()));
    core_.progress(70);

    const Ref<IKvLineInfoMgr> lines = com::get(*module, &IKvModule::get_LineInfoMgr);
    std::vector<uint32_t> addresses;
    for (const Ref<IKvLineInfo>& info : itemsOf(com::get(*lines, &IKvLineInfoMgr::get_LineInfoList))) {
        const CodeLine line = codeLineOf(info).value();
        addresses.push_back(line.address);
        linesOfFiles_[line.path].emplace_back(line.line, line.address);
    }
    std::ranges::sort(addresses);
    for (auto& [path, ofFile] : linesOfFiles_)
        std::ranges::sort(ofFile);
    lineAddresses_ = std::move(addresses);
    file_ = file;
    module_ = module;
    lines_ = lines;
    core_.progress(90);
    replaced();
    core_.output->Print("Complete.\n");
}

void ProgramDatabase::clear() {
    if (!*this) return;
    lineAddresses_.clear();
    linesOfFiles_.clear();
    lines_ = nullptr;
    module_ = nullptr;
    file_ = nullptr;
    replaced();
}

LONG ProgramDatabase::flags() const {
    return com::get(*com::get(*file_, &IKvObjFile::get_Header), &IKvObjFileHdr::get_Flags);
}

std::string ProgramDatabase::buildId() const {
    return com::get(*com::get(*file_, &IKvObjFile::get_Header), &IKvObjFileHdr::get_BuildId);
}

unsigned ProgramDatabase::codeAddressSize() const { return flags() & MOFA_FLAG_CODE24 ? 3 : 2; }
unsigned ProgramDatabase::dataAddressSize() const { return flags() & MOFA_FLAG_DATA32 ? 4 : 2; }
Ref<IKvBuffer> ProgramDatabase::code() const { return com::get(*file_, &IKvObjFile::get_Section, MOFA_SECTION_CODE); }

uint32_t ProgramDatabase::exchangeAddress() const {
    const Ref<IKvFunctionMgr> functions = com::get(*module_, &IKvModule::get_FunctionMgr);
    return uint32_t(com::get(*functions, &IKvFunctionMgr::get_PropertyReadWriteAddress));
}

std::optional<CodeLine> ProgramDatabase::lineAt(uint32_t address) const {
    Ref<IKvLineInfo> info;
    if (lines_) com::check(lines_->FindLineInfoByAddress(address, info.put()));
    return codeLineOf(info);
}

std::optional<CodeLine> ProgramDatabase::lineFrom(std::string_view path, int line) const {
    Ref<IKvLineInfo> info;
    if (lines_) com::check(lines_->FindLineInfoBySrcPos(Bstr(path), line, 0, info.put()));
    return codeLineOf(info);
}

std::vector<uint32_t> ProgramDatabase::addressesOf(const CodeLine& line) const {
    std::vector<uint32_t> addresses;
    const auto file = linesOfFiles_.find(line.path);
    if (file == linesOfFiles_.end()) return addresses;
    for (const auto& [number, address] :
         std::ranges::equal_range(file->second, line.line, {}, [](const auto& code) { return code.first; }))
        addresses.push_back(address);
    return addresses;
}

uint32_t ProgramDatabase::endOf(const CodeLine& line) const {
    const auto next = std::ranges::upper_bound(lineAddresses_, line.address);
    return next != lineAddresses_.end() ? *next : uint32_t(com::get(*code(), &IKvBuffer::get_Size));
}

}
