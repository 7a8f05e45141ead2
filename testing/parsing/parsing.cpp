#include "testing/parsing/parsing.h"

#include "common/model/value.h"
#include "testing/files/locations.h"

#include <algorithm>

std::string repeated(std::string_view text, size_t times) {
    std::string all;
    while (times--)
        all += text;
    return all;
}

Ref<IKvModule> platformModule() {
    static const std::string path = sourcePath("platforms/simulator/simulator.kph");
    static const Ref<IKvModule> module =
        LanguageParsing(servedBasic, nullptr, path).parse(files::readText(path)).module;
    return module;
}

std::string ServedLanguage::formatItem(const Ref<IKvSrcItem>& item, LONG format, LONG hiArg) const {
    if (!item) return "none";
    return com::call(*com::create<IKvLangFormatter>(formatter), &IKvLangFormatter::FormatItem, item.get(), nullptr,
                     format, hiArg);
}

std::string ServedLanguage::formatType(const Ref<IKvType>& type, LONG format) const {
    return com::call(*com::create<IKvLangFormatter>(formatter), &IKvLangFormatter::FormatType, type.get(), format);
}

std::string valueOf(const Ref<IKvSrcItem>& constant) {
    if (!constant) return "undeclared";
    const Ref<IKvValue> value = com::get(*constant.as<IKvConstItem>(), &IKvConstItem::get_Value);
    const std::span<BYTE> bytes = bytesOf(*value);
    const auto moves = com::get(*com::get(*constant, &IKvSrcItem::get_Module), &IKvModule::get_MoveMgr);
    switch (com::get(*com::get(*value, &IKvValue::get_Type), &IKvType::get_Type)) {
    case EKvType_Void: return "none";
    case EKvType_Float: return text::format("%.9g", com::call(*moves, &IKvMoveMgr::CastValueToFloat, value.get()));
    case EKvType_UInt32: return text::format("%u", com::call(*moves, &IKvMoveMgr::CastValueToLong, value.get()));
    case EKvType_Array: {
        std::string text;
        for (const BYTE byte : bytes.first(bytes.size() - 1))
            text += text::format(byte < ' ' || byte > '~' || byte == '\\' || byte == '"' ? "\\x%02x" : "%c", byte);
        return '"' + text + '"';
    }
    default: return std::to_string(com::call(*moves, &IKvMoveMgr::CastValueToLong, value.get()));
    }
}

LanguageParsing::LanguageParsing(const ServedLanguage& language, const Ref<IKvModule>& imported, std::string path,
                                 size_t dataAddressSize)
    : language(language), path(path) {
    com::check(module->put_FilePath(Bstr(path)));
    com::check(com::get(*module, &IKvModule::get_CodeGenMgr)->put_DataAddressSize(dataAddressSize));
    com::check(parser->put_Module(module.get()));
    if (!imported) return;
    com::check(module->Import(imported.get()));
    const auto macros = com::get(*com::get(*imported, &IKvModule::get_MacroMgr), &IKvMacroMgr::get_Macros);
    com::check(com::get(*module, &IKvModule::get_MacroMgr)->AddMacros(macros.get()));
}

LanguageParsing& LanguageParsing::parse(std::string_view text, EKvParse kind) {
    const std::vector<char> unterminated(text.begin(), text.end());
    com::check(parser->Parse(kind, Bstr(path), unterminated.data(), unterminated.size()));
    return *this;
}

static std::string placeOf(const Ref<IKvSrcPos>& position) {
    return text::format("%d:%d", com::get(*position, &IKvSrcPos::get_Line), com::get(*position, &IKvSrcPos::get_Col));
}

static std::string describe(IKvQuickInfo& info, const ServedLanguage& language) {
    const bool isText = com::get(info, &IKvQuickInfo::get_QuickInfoKind) == EKvQuickInfo_Text;
    return text::format("%s @%s-%s",
                        isText ? com::get(info, &IKvQuickInfo::get_Text)
                               : language.formatItem(com::get(info, &IKvQuickInfo::get_SrcItem)),
                        placeOf(com::get(info, &IKvQuickInfo::get_SrcPos)),
                        placeOf(com::get(info, &IKvQuickInfo::get_EndSrcPos)));
}

static std::string describe(IKvArgumentTip& tip, const ServedLanguage&) {
    return text::format("%s %d @%s", com::get(*com::get(tip, &IKvArgumentTip::get_Function), &IKvSrcItem::get_FullName),
                        com::get(tip, &IKvArgumentTip::get_ArgumentIndex),
                        placeOf(com::get(tip, &IKvArgumentTip::get_SrcPos)));
}

static std::string describe(IKvAutoComplete& list, const ServedLanguage& language) {
    const EKvAutoComplete kind = com::get(list, &IKvAutoComplete::get_AutoCompleteKind);
    const auto level = com::get(*com::get(list, &IKvAutoComplete::get_Scope), &IKvScope::get_Level);
    const std::string what = kind == EKvAutoComplete_TypeList      ? "types"
                             : kind == EKvAutoComplete_Word        ? text::format("words of level %d", level)
                             : kind == EKvAutoComplete_IncludeList ? "files"
                             : kind == EKvAutoComplete_Object
                                 ? language.formatItem(com::get(list, &IKvAutoComplete::get_Object))
                                 : language.formatType(com::get(list, &IKvAutoComplete::get_Type));
    return text::format("%d %s @%s", kind, what, placeOf(com::get(list, &IKvAutoComplete::get_SrcPos)));
}

static std::string describe(IKvSnippet& snippet, const ServedLanguage&) {
    return com::get(snippet, &IKvSnippet::get_Snippet);
}

std::string LanguageParsing::ask(EKvCodeAssist question, std::string_view text, LONG line, LONG column) {
    parser->put_CodeAssist(question);
    parser->put_MarkerLine(line);
    parser->put_MarkerCol(column);
    parse(text, EKvParse_CodeAssist);
    const auto answer = [&](auto getter) {
        const auto result = com::get(*parser, getter);
        return result ? describe(*result, language) : "none";
    };
    switch (question) {
    case EKvCodeAssist_QuickInfo: return answer(&IKvParser::get_QuickInfo);
    case EKvCodeAssist_ArgumentTip: return answer(&IKvParser::get_ArgumentTip);
    case EKvCodeAssist_AutoComplete: return answer(&IKvParser::get_AutoComplete);
    default: return answer(&IKvParser::get_Snippet);
    }
}

std::string LanguageParsing::ask(EKvCodeAssist question, std::string text) {
    const std::string before = text.substr(0, text.find('|'));
    return ask(question, text.erase(before.size(), 1), LONG(std::ranges::count(before, '\n')),
               LONG(before.size() - (before.rfind('\n') + 1)));
}

static Ref<IKvScope> globalScopeOf(IKvModule& module) {
    return com::get(*com::get(module, &IKvModule::get_ScopeMgr), &IKvScopeMgr::get_GlobalScope);
}

Ref<IKvSrcItem> LanguageParsing::item(std::string_view name) const {
    const size_t dot = name.find('.');
    if (dot != name.npos)
        return com::call(*item(name.substr(0, dot)).as<IKvObject>(), &IKvObject::FindMember,
                         Bstr(name.substr(dot + 1)));
    const Ref<IKvDecl> decl = com::call(*globalScopeOf(*module), &IKvScope::FindDecl, Bstr(name), VARIANT_TRUE);
    return decl ? com::get(*decl, &IKvDecl::get_SrcItem) : nullptr;
}

std::string LanguageParsing::marks() const {
    Words words;
    for (const Ref<IKvError>& mark : itemsOf(com::get(*parser, &IKvParser::get_ErrorList)))
        words.push_back(text::format("%d:%d+%d", com::get(*mark, &IKvError::get_Line),
                                     com::get(*mark, &IKvError::get_Col), com::get(*mark, &IKvError::get_Length)));
    return join(words);
}

std::string LanguageParsing::globals() const {
    Words words;
    for (const Ref<IKvDecl>& decl : itemsOf(com::get(*globalScopeOf(*module), &IKvScope::get_DeclList))) {
        const Ref<IKvSrcItem> item = com::get(*decl, &IKvDecl::get_SrcItem);
        words.push_back(item.as<IKvConstItem>() ? com::get(*item, &IKvSrcItem::get_Name) + " = " + valueOf(item)
                                                : language.formatItem(item));
    }
    return join(words, language.separator);
}

std::string LanguageParsing::excluded() const {
    using Range = IKvSourceCodeRange;
    Words words;
    for (const Ref<Range>& range : itemsOf(com::get(*parser, &IKvParser::get_UndefinedCodeList)))
        words.push_back(text::format("%d:%d-%d:%d", com::get(*range, &Range::get_StartLine),
                                     com::get(*range, &Range::get_StartColumn), com::get(*range, &Range::get_FinalLine),
                                     com::get(*range, &Range::get_FinalColumn)));
    return join(words);
}

std::vector<LONG> LanguageParsing::reparsePoints() const {
    return itemsOf(com::get(*module, &IKvModule::get_ReparsePointList));
}

Ref<IKvModule> loadObject(const std::string& path) {
    const auto file = com::create<IKvObjFile>(CLSID_KvObjFile);
    const auto module = com::create<IKvModule>(CLSID_KvModule);
    com::check(file->Load(Bstr(path)));
    com::check(module->Load(file.get()));
    return module;
}
