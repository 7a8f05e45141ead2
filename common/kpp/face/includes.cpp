// Finding an included file, and taking in what the browser has of it.

#include "common/kpp/face/macro_exchange.h"
#include "common/kpp/face/parser_impl.h"
#include "common/model/buffer.h"
#include "common/orx/io/path.h"
#include "common/tools/files.h"
#include "system/calls.h"
#include "system/path.h"

// The project's folder is the current one. BASIC looks there before it looks beside the file that asks, C afterwards.
static std::string search(EKvLang language, const std::vector<std::string>& folders, std::string_view name,
                          std::string_view besideFolder) {
    if (language == EKvLang_Basic) return FindFileInDirs(name, besideFolder, folders);
    orx::sl::List<orx::sl::String> list;
    for (const std::string& folder : folders)
        list.InsertTail(folder);
    return std::string(orx::io::SearchFile(name, besideFolder, &list, true).GetView());
}

orx::sl::String IKvParserImpl::ResolveIncludePath(const kpp::TToken& name, bool isQuoted) {
    std::string path;
    if (includeMgr && !name.text.IsEmpty())
        path = search(com::get(*this, &IKvParser::get_Language),
                      itemsOf(com::get(*includeMgr, &IKvIncludeMgr::get_IncludeDirList)), name.text,
                      isQuoted ? path::folderOf(name.pos.file) : "");
    if (path.empty()) OnError(name, "cannot find include file '%S'", name.text.GetView());
    return path;
}

void IKvParserImpl::ListIncludedFile(std::string_view path) {
    com::check(com::get(*fileMgr, &IKvFileMgr::get_IncFileNameList)->Add(Bstr(path)));
}

IKvParserImpl::TIncludedFile IKvParserImpl::FetchIncludedFile(std::string_view path, const kpp::CMacroProcessor& macros,
                                                              bool mayBeModule) const {
    TIncludedFile file;
    const auto fetch = [&](IKvModule** module) {
        Ref<IKvBuffer> source;
        com::check(includeMgr->Include(EKvLang_Basic, Bstr(path), module, source.put()));
        if (!source) return;
        const std::span<const BYTE> bytes = bytesOf(*source);
        file.text.assign(bytes.begin(), bytes.end());
    };
    if (mayBeModule) fetch(file.module.put());
    if (mayBeModule && !(file.module && kpp::ChangeMeaningOf(*file.module, macros))) return file;
    file.module = nullptr;
    fetch(nullptr);
    return file;
}

void IKvParserImpl::DefineMacrosOf(IKvModule& included, kpp::CPreProcessor& preprocessor) const {
    const Ref<IKvMacroContext> macros = kpp::MacrosOf(included);
    std::string undefined = kpp::UndefinedBy(included, preprocessor.macros);
    for (const Ref<IKvMacro>& name : itemsOf(com::get(*macros, &IKvMacroContext::get_OpenNames)))
        preprocessor.macros.IsDefined(com::get(*name, &IKvMacro::get_Name)); // or else it is open here too
    const auto all = com::get(*macros, &IKvMacroMgr::get_Macros);
    DefineModuleMacros(com::call(*macroMgr, &IKvMacroMgr::GetNonRecentlyAddedMacros, all.get()).get(), preprocessor,
                       std::move(undefined));
}

void IKvParserImpl::ImportWithMacros(IKvModule& included, kpp::CPreProcessor& preprocessor) const {
    com::check(module->Import(&included));
    DefineMacrosOf(included, preprocessor);
}

void IKvParserImpl::OfferIncludeList(const kpp::TToken& name) {
    if (!name.IsAtMarker() || name.code == kpp::tokenEnd) return;
    const std::string_view spelling = name.spelling;
    kpp::TSrcPos start = name.pos;
    if (spelling.starts_with('"') || (spelling.starts_with('<') && name.code != '<')) ++start.column;
    PrepareAutoComplete(EKvAutoComplete_IncludeList, start);
}
