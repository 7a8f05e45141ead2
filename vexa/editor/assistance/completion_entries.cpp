#include "vexa/editor/assistance/completion_entries.h"

#include "common/model/lists.h"
#include "system/calls.h"
#include "system/text.h"
#include "vexa/editor/items/code_items.h"
#include "vexa/shell/application.h"

namespace vexa {

namespace {

constexpr std::string_view cKeywords = "doevents void bool char wchar_t short int long unsigned float sizeof typedef "
                                       "extern static __basic string struct union enum if else for while do break "
                                       "continue return switch case default";
constexpr std::string_view basicKeywords =
    "doevents integer string boolean byte char word short dword long real float enum type const dim as end declare "
    "function sub goto select case if then else for to step next exit while wend do loop until byref byval xor or and "
    "not mod sizeof countof include public";

void addImports(IKvModule& module, std::vector<Ref<IKvModule>>& modules) {
    for (const Ref<IKvModule>& imported : itemsOf(com::get(module, &IKvModule::get_ImportList))) {
        if (std::ranges::count(modules, imported)) continue;
        modules.push_back(imported);
        addImports(*imported, modules);
    }
}

// From the innermost outwards, and then those of the imported modules.
std::vector<Ref<IKvScope>> visibleScopes(const Ref<IKvScope>& innermost) {
    std::vector<Ref<IKvScope>> scopes;
    for (Ref<IKvScope> scope = innermost; scope; scope = com::get(*scope, &IKvScope::get_Parent))
        scopes.push_back(scope);
    std::vector<Ref<IKvModule>> modules;
    if (innermost) addImports(*com::get(*scopes.back(), &IKvScope::get_Module), modules);
    for (const Ref<IKvModule>& module : modules)
        scopes.push_back(com::get(*com::get(*module, &IKvModule::get_ScopeMgr), &IKvScopeMgr::get_GlobalScope));
    return scopes;
}

CodeImage imageOf(EKvSrcItem kind) {
    switch (kind) {
    case EKvSrcItem_Type: return CodeImage::type;
    case EKvSrcItem_Const: return CodeImage::constant;
    case EKvSrcItem_Variable: return CodeImage::variable;
    case EKvSrcItem_Function: return CodeImage::procedure;
    case EKvSrcItem_Property: return CodeImage::property;
    default: return CodeImage::object;
    }
}

class Collector {
public:
    Collector(IKvAutoComplete& answer, const LanguageDefinition& language) : answer_(answer), language_(language) {}

    std::vector<CompletionEntry> collect() && {
        switch (com::get(answer_, &IKvAutoComplete::get_AutoCompleteKind)) {
        case EKvAutoComplete_None: break;
        case EKvAutoComplete_Bool: addTruthValues(), addWords(); break;
        case EKvAutoComplete_Enum: addEnumMembers(), addWords(); break;
        case EKvAutoComplete_Struct: addStructMembers(); break;
        case EKvAutoComplete_Object: addObjectMembers(); break;
        case EKvAutoComplete_TypeList: addTypes(); break;
        case EKvAutoComplete_IncludeList: addHeaders(); break;
        case EKvAutoComplete_Word: addWords(); break;
        }
        return std::move(entries_);
    }

private:
    // Names with "!" are the system's own.
    void add(CompletionEntry entry) {
        if (!entry.name.empty() && !entry.name.starts_with('!')) entries_.push_back(std::move(entry));
    }

    template <class Face> Ref<Face> type() const {
        return com::get(answer_, &IKvAutoComplete::get_Type).template as<Face>();
    }
    std::vector<Ref<IKvScope>> scopes() const { return visibleScopes(com::get(answer_, &IKvCodeAssist::get_Scope)); }

    void addTruthValues() {
        for (const char* name : {"false", "true"})
            add({.name = name, .image = CodeImage::constant, .leads = true});
    }

    void addEnumMembers() {
        if (const auto enumeration = type<IKvEnumType>())
            for (const auto& member : itemsOf(com::get(*enumeration, &IKvEnumType::get_MemberList)))
                add({com::get(*member, &IKvEnumMember::get_Name), CodeImage::constant,
                     com::get(*member, &IKvEnumMember::get_SrcItem), true, true});
    }

    void addStructMembers() {
        if (const auto structure = type<IKvStructType>())
            for (const auto& member : itemsOf(com::get(*structure, &IKvStructType::get_MemberList)))
                add({com::get(*member, &IKvStructMember::get_Name), CodeImage::variable,
                     com::get(*member, &IKvStructMember::get_SrcItem), false, true});
    }

    void addObjectMembers() {
        if (const Ref<IKvObject> object = com::get(answer_, &IKvAutoComplete::get_Object))
            for (const Ref<IKvSrcItem>& member : itemsOf(com::get(*object, &IKvObject::get_MemberList)))
                add({nameOf(*member), typeKindOf(*member) == EKvType_Function ? CodeImage::method : CodeImage::property,
                     member});
    }

    void addTypes() {
        for (LONG kind = EKvType_Bool; kind <= EKvType_String; ++kind)
            add({com::call(*language_.formatter, &IKvLangFormatter::FormatSimpleType, EKvType(kind), EKvFormat_Text),
                 CodeImage::type});
        for (const Ref<IKvScope>& scope : scopes())
            for (const Ref<IKvDecl>& decl : itemsOf(com::get(*scope, &IKvScope::get_DeclListEx, EKvSrcItem_Type)))
                if (const Ref<IKvSrcItem> item = com::get(*decl, &IKvDecl::get_SrcItem)) addNamedType(item);
    }

    void addNamedType(const Ref<IKvSrcItem>& item) {
        const auto named = com::get(*item, &IKvSrcItem::get_Type).as<IKvNamedType>();
        if (!named) return;
        add({com::get(*named, &IKvNamedType::get_Name),
             named.as<IKvEnumType>() ? CodeImage::enumeration : CodeImage::type, item});
    }

    void addHeaders() {
        if (!app().project) return;
        for (const Ref<IPlixItem>& item : app().project->items())
            if (const std::string type = text::lower(typeOf(*item)); type == "header" || type == "cheader")
                add({com::get(*item, &IPlixItem::get_RelativePath), CodeImage::procedure});
    }

    void addWords() {
        for (const Ref<IKvScope>& scope : scopes())
            for (const Ref<IKvDecl>& decl : itemsOf(com::get(*scope, &IKvScope::get_DeclList)))
                if (const Ref<IKvSrcItem> item = com::get(*decl, &IKvDecl::get_SrcItem))
                    add({nameOf(*item), imageOf(KindOf(*item)), item});
        for (std::string& keyword :
             text::split(codeLanguageOf(language_.kind) == EKvLang_C ? cKeywords : basicKeywords, ' '))
            add({std::move(keyword), CodeImage::constant});
    }

    IKvAutoComplete& answer_;
    const LanguageDefinition& language_;
    std::vector<CompletionEntry> entries_;
};

}

std::vector<CompletionEntry> entriesFor(IKvAutoComplete& answer, const LanguageDefinition& language) {
    return Collector(answer, language).collect();
}

std::vector<std::string> otherWordsFor(IKvAutoComplete& answer, EKvLang language) {
    std::vector<std::string> words = text::split(app().languages[codeLanguageOf(language)].keywordLists.front(), ' ');
    const Ref<IKvModule> module = com::get(answer, &IKvCodeAssist::get_Module);
    const Ref<IKvMacroMgr> macros = com::get(*module, &IKvModule::get_MacroMgr);
    for (const Ref<IKvMacro>& macro : itemsOf(com::get(*macros, &IKvMacroMgr::get_Macros))) {
        const std::string name = com::get(*macro, &IKvMacro::get_Name); // may have parameters: "M(a,b)"
        words.push_back(name.substr(0, name.find('(')));
    }
    return words;
}

}
