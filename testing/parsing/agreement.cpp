#include "testing/parsing/agreement.h"

#include "testing/code/include_stand_in.h"

#include <set>

HRESULT BasicBrowserStandIn::CreateModule(IKvModule** result) {
    const auto module = com::create<IKvModule>(CLSID_KvModule);
    com::check(com::get(*module, &IKvModule::get_CodeGenMgr)->put_DataAddressSize(dataAddressSize));
    if (platform) com::check(module->Import(platform.get()));
    return returnObject(module.get(), result);
}

HRESULT BasicBrowserStandIn::CreateParser(EKvLang language, IKvParser** result) {
    if (language != EKvLang_Basic) return E_INVALIDARG;
    return returnObject(com::create<IKvParser>(CLSID_KvBasicParser).get(), result);
}

// "5 bytes c@0 l@1"
static std::string layoutOf(const Ref<IKvType>& type) {
    std::string layout = text::format("%d bytes", com::get(*type, &IKvType::get_Size));
    if (const auto array = type.as<IKvArrayType>())
        return layout + " of " + layoutOf(com::get(*array, &IKvArrayType::get_BaseType));
    if (const auto structure = type.as<IKvStructType>())
        for (const auto& member : itemsOf(com::get(*structure, &IKvStructType::get_MemberList)))
            layout += text::format(" %s@%d", com::get(*member, &IKvStructMember::get_Name),
                                   com::get(*member, &IKvStructMember::get_Offset));
    if (const auto enumeration = type.as<IKvEnumType>())
        for (const auto& member : itemsOf(com::get(*enumeration, &IKvEnumType::get_MemberList)))
            layout += text::format(" %s=%d", com::get(*member, &IKvEnumMember::get_Name),
                                   com::get(*member, &IKvEnumMember::get_Value));
    return layout;
}

static std::string describe(IKvVariable& variable) {
    const Ref<IKvType> type = com::get(variable, &IKvSrcItem::get_Type);
    return text::format("%s, %s", com::get(variable, &IKvSrcItem::get_Name), type ? layoutOf(type) : "no type");
}

static std::vector<Ref<IKvVariable>> variablesOf(IKvModule& module) {
    return itemsOf(com::get(*com::get(module, &IKvModule::get_VariableMgr), &IKvVariableMgr::get_VariableList));
}

// What stands between "<?" and "?>", each block on a line of its own.
static std::string codeOf(std::string_view page) {
    std::string code;
    for (size_t start; (start = page.find("<?")) != page.npos;) {
        const std::string_view block = page.substr(start + 2, page.substr(start + 2).find("?>"));
        code.append(block).append("\n");
        page.remove_prefix(start + 2 + block.size());
    }
    return code;
}

std::string disagreementOn(const CompiledSource& source) {
    const auto browser = com::make<BasicBrowserStandIn>();
    browser->platform = source.platform;
    browser->dataAddressSize = source.dataAddressSize;
    browser->maxScopeLevel = 500;
    const auto includes = com::make<IncludeStandIn>();
    if (!source.includeFolder.empty()) com::check(includes->folders->Add(Bstr(source.includeFolder)));

    LanguageParsing parsing(servedC, source.platform, source.path, source.dataAddressSize);
    com::check(parsing.parser->put_Browser(browser.get()));
    com::check(parsing.parser->put_IncludeMgr(includes.get()));
    com::check(parsing.parser->put_IsHtml(variantBool(source.isPage)));
    const std::string text = files::readText(source.path);
    if (const std::string marks = parsing.parse(source.isPage ? codeOf(text) : text).marks(); !marks.empty())
        return "marks at " + marks;

    return lackingIn(*parsing.module, source.objectPath);
}

static Ref<IKvVariable> globalIn(IKvModule& module, const std::string& name) {
    const auto scope = com::get(*com::get(module, &IKvModule::get_ScopeMgr), &IKvScopeMgr::get_GlobalScope);
    const auto decl = com::call(*scope, &IKvScope::FindDecl, Bstr(name), VARIANT_TRUE);
    return decl ? com::get(*decl, &IKvDecl::get_SrcItem).as<IKvVariable>() : nullptr;
}

std::string lackingIn(IKvModule& parsed, const std::string& objectPath) {
    std::set<std::string> known;
    for (const Ref<IKvVariable>& variable : variablesOf(parsed))
        known.insert(describe(*variable));
    Words missing;
    for (const Ref<IKvVariable>& variable : variablesOf(*loadObject(objectPath))) {
        const std::string name = com::get(*variable, &IKvSrcItem::get_Name);
        if (com::get(*variable, &IKvVariable::get_VariableKind) != EKvVariable_Global) continue;
        const std::string wanted = describe(*variable);
        const auto imported = globalIn(parsed, name);
        if (!known.contains(wanted) && !(imported && describe(*imported) == wanted))
            missing.push_back("lacks " + wanted);
    }
    return join(missing, "; ");
}
