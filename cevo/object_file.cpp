// What the compiler puts into an object file. The module writes its own tables.

#include "cevo/compiler.h"
#include "interfaces/mofa.h"
#include "system/path.h"

namespace cevo {

static Ref<IKvBuffer> sectionOf(IKvObjFile& file, MOFA_SECTIONS section) {
    return com::get(file, &IKvObjFile::get_Section, section);
}

Ref<IKvObjFile> CCompiler::CreateObjFile(std::string_view sourcePath, bool isHtml) {
    Reset(); // the source's text makes room for the file
    Ref<IKvObjFile> file;
    const bool isMade = Succeeds([&] {
        check(generator_->put_Section(MOFA_SECTION_INIT));
        LowerFunction(".init"); // also without initialisers: it gives the globals their addresses

        CheckHResult(com::guard([&] { file = com::create<IKvObjFile>(CLSID_KvObjFile); }));
        FillHeader(*file);
        FillSourceInfo(*file, sourcePath);
        if (isHtml) AddPageFileEntry(*file, sourcePath);
        CheckHResult(module_->Save(file.get()));
        FillSections(*file); // in the memory that saving has left
    });
    return isMade ? file : nullptr;
}

void CCompiler::FillHeader(IKvObjFile& file) {
    const Ref<IKvObjFileHdr> header = com::get(file, &IKvObjFile::get_Header);
    check(header->put_FirmwareVersion(Bstr(options_.platformVersion)));
    if (options_.codeBits == 24) addFlags(*header, MOFA_FLAG_CODE24);
    if (options_.dataBits == 32) addFlags(*header, MOFA_FLAG_DATA32 | MOFA_FLAG_REG32);
    if (options_.flags & ECompilerFlag_Debug) addFlags(*header, MOFA_FLAG_DEBUG);

    const Ref<IKvAllocInfo> sizes = com::get(*module_, &IKvModule::get_AllocInfo);
    check(sizes->put_PlatformSize(platformSize_));
    check(sizes->put_GlobalSize(com::get(*variables_, &IKvVariableMgr::get_GlobalSize)));
    check(sizes->put_LocalSize(localSize_));
}

void CCompiler::FillSections(IKvObjFile& file) {
    for (MOFA_SECTIONS section : {MOFA_SECTION_INIT, MOFA_SECTION_CODE})
        check(generator_->ReadSection(section, sectionOf(file, section).get()));
    check(sectionOf(file, MOFA_SECTION_FILE_DATA)->Append(pageText_.data(), pageText_.size()));
}

void CCompiler::FillSourceInfo(IKvObjFile& file, std::string_view sourcePath) {
    const Ref<IKvObjFileExtra> extra = com::get(file, &IKvObjFile::get_Extra);
    check(extra->put_SrcFilePath(Bstr(sourcePath)));
    if (const kpp::CMacro* configuration = macros.FindMacro("__cfgstr");
        configuration && !configuration->body.IsEmpty())
        check(extra->put_ConfigString(Bstr(configuration->GetValueText().GetView())));

    const Ref<IKvFileNameList> names = com::get(*files_, &IKvFileMgr::get_IncFileNameList);
    for (const auto& included : includes)
        check(names->Add(Bstr(included.value.path.GetView())));
}

void CCompiler::AddPageFileEntry(IKvObjFile& file, std::string_view sourcePath) {
    const MOFA_FILE_DIR_ENTRY entry{
        .m_dwFileName = DWORD(com::get(file, &IKvObjFile::GetSymbol, Bstr(path::fileNameOf(sourcePath)))),
        .m_dwFileOffset = 0,
        .m_dwFileSize = DWORD(pageText_.size())};
    check(sectionOf(file, MOFA_SECTION_RES_FILE_DIR)->Write(&entry, sizeof entry));
}

}
