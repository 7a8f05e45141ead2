#include "vexa/project/document/browser_setup.h"

#include "common/model/excluded_files.h"
#include "common/model/file_name_list.h"
#include "common/model/lists.h"
#include "common/tools/defines.h"
#include "system/calls.h"
#include "system/path.h"
#include "system/properties.h"
#include "system/text.h"
#include "vexa/core/open_project.h"
#include "vexa/project/platforms/definitions.h"

#include <map>

namespace vexa {

namespace {

void setIncludeFolders(IKvBrowser& browser, IPlixFile& project, const CPlatformDesc& platform) {
    const auto folders = com::get(*Ref(&browser).as<IKvIncludeMgr>(), &IKvIncludeMgr::get_IncludeDirList);
    com::check(folders->Clear());
    const std::string home = com::get(project, &IPlixFile::get_ProjectDirectory);
    std::vector<std::string> all{platform.folder + "/inc", com::get(project, &IPlixFile::get_SrcLibDirectory), home};
    for (const std::string& options : {platform.defines, com::get(project, &IPlixFile::get_Defines)})
        for (const std::string& option : harmlessOptions(splitOptions(options), "i"))
            all.push_back(path::full(option.substr(2), home));
    all.push_back(path::join(com::get(project, &IPlixFile::get_PlatformDirectory), "inc"));
    for (const std::string& folder : all)
        com::check(folders->Add(Bstr(folder)));
}

std::string definitionsToParseWith(IPlixFile& project, const CPlatformDesc& platform) {
    const std::vector<std::string> headers = harmlessOptions(splitOptions(platform.defines), "pf");
    std::string text =
        BuildDefinitions(definitionsIn(platform.defines), headers) + " " + com::get(project, &IPlixFile::get_Defines);
    if (const LONG version = com::get(project, &IPlixFile::get_SrcLibVersionNumber))
        text += text::format(" /dSRC_LIB_VER=%d", version);
    return std::string(text::trim(text));
}

// As the make utility sees it. What can't be evaluated excludes nothing: the build will complain.
bool isTrue(IKvBrowser& browser, const std::string& condition) {
    const auto parser = com::get(browser, &IKvBrowser::CreateParser, EKvLang_Basic);
    const auto module = com::get(browser, &IKvBrowser::CreateModule);
    if (const Ref<IKvModule> platform = com::get(browser, &IKvBrowser::get_PlatformModule))
        com::check(
            com::get(*module, &IKvModule::get_MacroMgr)
                ->AddMacros(com::get(*com::get(*platform, &IKvModule::get_MacroMgr), &IKvMacroMgr::get_Macros).get()));
    com::check(parser->put_Browser(&browser));
    com::check(parser->put_IncludeMgr(Ref(&browser).as<IKvIncludeMgr>().get()));
    com::check(parser->put_Module(module.get()));
    const std::string text = "#if " + condition + "\n#else\nConst excluded = 1\n#endif\n";
    com::check(parser->Parse(EKvParse_Module, Bstr("condition"), text.data(), text.size()));
    const auto scope = com::get(*com::get(*module, &IKvModule::get_ScopeMgr), &IKvScopeMgr::get_GlobalScope);
    return !com::call(*scope, &IKvScope::FindDecl, Bstr("excluded"), VARIANT_FALSE);
}

void addFunction(IKvSrcItem& item, const std::string& name, PlatformWords& words) {
    const auto type = com::get(item, &IKvSrcItem::get_Type).as<IKvFunctionType>();
    if (type && com::get(*type, &IKvFunctionType::get_Convention) == EKvCallConv_Syscall)
        words.syscalls += name + ' ';
    else if (com::get(*Ref(&item).as<IKvFunction>(), &IKvFunction::get_Event) != -1)
        words.events += name + ' ';
}

void addObject(IKvSrcItem& item, const std::string& name, PlatformWords& words) {
    words.objects += name + ' ';
    for (const Ref<IKvSrcItem>& member : itemsOf(com::get(*Ref(&item).as<IKvObject>(), &IKvObject::get_MemberList))) {
        const auto type = com::get(*member, &IKvSrcItem::get_Type);
        const EKvType kind = type ? com::get(*type, &IKvType::get_Type) : EKvType_Void;
        const std::string word = name + '.' + com::get(*member, &IKvSrcItem::get_Name) + ' ';
        if (kind == EKvType_Function) words.objectMethods += word;
        if (kind == EKvType_Property) words.objectProperties += word;
    }
}

}

void configureBrowser(IKvBrowser& browser, IPlixFile& project, const CPlatformDesc& platform) {
    setIncludeFolders(browser, project, platform);
    com::check(browser.put_ProjectDefines(Bstr(definitionsToParseWith(project, platform))));
    com::check(browser.put_IsDebugMode(variantBool(com::get(project, &IPlixFile::get_DebugMode))));
}

void tellExcludedSources(IKvBrowser& browser, const OpenProject& project) {
    const auto excluded = com::make<CKvFileNameList>();
    std::map<std::string, bool> conditions;
    for (const Ref<IPlixItem>& item : project.items()) {
        const std::string condition = com::get(*item, &IPlixItem::get_Condition);
        if (condition.empty()) continue;
        const auto [known, isNew] = conditions.try_emplace(condition);
        if (isNew) known->second = isTrue(browser, condition);
        if (!known->second) excluded->add(text::widen(fullPathOf(*item)));
    }
    if (const auto files = Ref(&browser).as<IKvExcludedFiles>())
        com::check(files->put_ExcludedFileList(excluded.get()));
}

bool registerSource(IKvBrowser& browser, IPlixItem& item) {
    const auto language = languageOfType(typeOf(item));
    const auto source = Ref(&item).as<IPlixSourceItem>();
    if (!language || !source) return false;
    Ref<IKvBrowserFile> file;
    com::check(browser.AddFile(*language, Bstr(fullPathOf(item)), 0, file.put()));
    com::check(source->put_BrowserFile(file.get()));
    return true;
}

void unregisterSource(IPlixItem& item) {
    const Ref<IKvBrowserFile> file = browserFileOf(item);
    if (!file) return;
    file->Remove(); // which fails for the second of two items with one path
    com::check(Ref(&item).as<IPlixSourceItem>()->put_BrowserFile(nullptr));
}

PlatformWords BuildKeywordLists(IKvModule& platformHeader) {
    PlatformWords words;
    const auto scope = com::get(*com::get(platformHeader, &IKvModule::get_ScopeMgr), &IKvScopeMgr::get_GlobalScope);
    for (const Ref<IKvDecl>& declaration : itemsOf(com::get(*scope, &IKvScope::get_DeclList))) {
        const auto item = com::get(*declaration, &IKvDecl::get_SrcItem);
        if (!item) continue;
        const std::string name = com::get(*item, &IKvSrcItem::get_Name);
        switch (com::get(*item, &IKvSrcItem::get_Kind)) {
        case EKvSrcItem_Type: words.types += name + ' '; break;
        case EKvSrcItem_Const: words.constants += name + ' '; break;
        case EKvSrcItem_Function: addFunction(*item, name, words); break;
        case EKvSrcItem_Object: addObject(*item, name, words); break;
        default: break;
        }
    }
    return words;
}

}
