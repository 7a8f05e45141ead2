// Finding an included file, and taking in what the browser has of it.

#include "common/kpp/face/parser_impl.h"
#include "common/model/buffer.h"
#include "common/orx/io/path.h"
#include "system/calls.h"
#include "system/path.h"

static orx::sl::String search(IKvIncludeMgr& manager, const kpp::TToken& name, bool isQuoted) {
    orx::sl::String path;
    if (isQuoted) path = orx::io::SearchFile(name.text, path::folderOf(name.pos.file), nullptr, true);
    for (const std::string& folder : itemsOf(com::get(manager, &IKvIncludeMgr::get_IncludeDirList)))
        if (path.IsEmpty()) path = orx::io::SearchFile(name.text, folder, nullptr, false);
    return path;
}

orx::sl::String IKvParserImpl::ResolveIncludePath(const kpp::TToken& name, bool isQuoted) {
    const orx::sl::String path = includeMgr && !name.text.IsEmpty() ? search(*includeMgr, name, isQuoted) : "";
    if (path.IsEmpty()) OnError(name, "cannot find include file '%S'", name.text.GetView());
    return path;
}

void IKvParserImpl::ListIncludedFile(std::string_view path) {
    com::check(com::get(*fileMgr, &IKvFileMgr::get_IncFileNameList)->Add(Bstr(path)));
}

IKvParserImpl::TIncludedFile IKvParserImpl::FetchIncludedFile(std::string_view path) const {
    TIncludedFile file;
    Ref<IKvBuffer> source;
    com::check(includeMgr->Include(EKvLang_Basic, Bstr(path), file.module.put(), source.put()));
    if (file.module || !source) return file;
    const std::span<const BYTE> bytes = bytesOf(*source);
    file.text.assign(bytes.begin(), bytes.end());
    return file;
}

void IKvParserImpl::DefineMacrosOf(IKvModule& included, kpp::CPreProcessor& preprocessor) const {
    const auto all = com::get(*com::get(included, &IKvModule::get_MacroMgr), &IKvMacroMgr::get_Macros);
    DefineModuleMacros(com::call(*macroMgr, &IKvMacroMgr::GetNonRecentlyAddedMacros, all.get()).get(), preprocessor);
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
