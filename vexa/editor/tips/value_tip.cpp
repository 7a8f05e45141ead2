#include "vexa/editor/tips/value_tip.h"

#include "common/kpp/format/value_formatter.h"
#include "common/model/lists.h"
#include "system/calls.h"
#include "system/text.h"
#include "vexa/core/running/watches.h"
#include "vexa/shell/application.h"

namespace vexa {

namespace {

constexpr size_t longestText = 256;

// Of the others the declaration says more.
bool hasValueToShow(const Ref<IKvType>& type) {
    switch (KindOf(type)) {
    case EKvType_Array:
        return com::get(*type, &IKvType::get_Size) <= longestText &&
               KindOf(com::get(*type.as<IKvArrayType>(), &IKvArrayType::get_BaseType)) == EKvType_Int8;
    case EKvType_Void:
    case EKvType_ArrayB:
    case EKvType_Struct:
    case EKvType_Union:
    case EKvType_StructB:
    case EKvType_Function: return false;
    default: return true;
    }
}

std::string valueHtml(IKvValue& value) {
    BYTE* bytes = nullptr;
    com::check(value.get__Data(&bytes));
    return kpp::ValueText({bytes, com::get(value, &IKvValue::get_DataSize)},
                          app().preferences.WatchValueFormat | EKvFormat_Html | EKvFormat_ExtendedInfo,
                          com::get(value, &IKvValue::get_Type).get());
}

std::optional<SourcePlace> placeOf(const Ref<IKvSrcAnchor>& anchor) {
    const Ref<IKvSrcPos> position = anchor ? com::get(*anchor, &IKvSrcAnchor::get_SrcPos) : nullptr;
    return position ? std::optional(vexa::placeOf(*position)) : std::nullopt;
}

bool lies(const std::optional<SourcePlace>& place, IKvScope& scope, EKvLang language) {
    const auto begin = placeOf(com::get(scope, &IKvScope::get_Begin)),
               end = placeOf(com::get(scope, &IKvScope::get_End));
    if (!begin || !end) return false;
    // In BASIC a block begins with its statement, as in "While i < 2", whose condition knows no name of the block.
    const bool isProcedure = com::get(scope, &IKvScope::get_Level) <= 1;
    if (!isProcedure && codeLanguageOf(language) == EKvLang_Basic && place->line == begin->line) return false;
    return liesBetween(*place, *begin, *end);
}

// By another variable of this name, in a block around the mouse that lies inside the variable's own.
bool isHidden(IKvVariable& variable, Ref<IKvScope> scope, const std::optional<SourcePlace>& hovered, EKvLang language) {
    const Bstr name = com::get(variable, &IKvVariable::get_Name);
    const auto find = codeLanguageOf(language) == EKvLang_C ? &IKvScope::FindDecl : &IKvScope::FindDeclNoCase;
    while (scope) {
        const auto blocks = itemsOf(com::get(*scope, &IKvScope::get_ChildList));
        // The compilers let a block end where the text behind it begins.
        const auto next = std::ranges::find_if(blocks, [&](const auto& block) {
            const auto end = placeOf(com::get(*block, &IKvScope::get_End));
            return lies(hovered, *block, language) &&
                   std::pair(end->line, end->column) != std::pair(hovered->line, hovered->column);
        });
        if (next == blocks.end()) return false;
        scope = *next;
        const Ref<IKvDecl> found = com::call(*scope, find, name.get(), VARIANT_FALSE);
        if (found && com::get(*found, &IKvDecl::get_SrcItem) != &variable) return true;
    }
    return false;
}

// The name was looked up where the program stands, and may mean something else where the mouse is.
std::string scopeNote(IKvWatchValue& value, const std::optional<SourcePlace>& hovered, EKvLang language) {
    const auto variable = com::get(value, &IKvWatchValue::get_SrcItem).as<IKvVariable>();
    const Ref<IKvScope> scope = variable ? com::get(*variable, &IKvVariable::get_Scope) : nullptr;
    if (!scope || !hovered) return {};
    if (lies(hovered, *scope, language) && !isHidden(*variable, scope, hovered, language)) return {};
    return com::get(*scope, &IKvScope::get_Level)
               ? "<br><br><i>This value belongs to a variable from a different scope</i>"
               : "<br><br><i>This value belongs to a global variable</i>";
}

// A file's private names are looked up in the file that is pointed at. Where the program doesn't stand there are no
// locals, so an expression with one is about the place where it does.
ULONG_PTR lookUpAddress(const std::string& expression, const std::optional<SourcePlace>& hovered) {
    const auto& standing = app().executionPoint.place();
    const ULONG_PTR usual = standing ? standing->scopeAddress() : KV_NONE;
    const auto code = hovered ? app().database.lineFrom(hovered->path, hovered->line) : std::nullopt;
    if (!code || (standing && standing->line && text::sameName(standing->line->path, code->path))) return usual;

    const Ref<IKvDeclMgr> decls = com::get(*app().database.module(), &IKvModule::get_DeclMgr);
    const auto isOfName = [](char c) { return std::isalnum(uint8_t(c)) || c == '_' || uint8_t(c) >= 0x80; };
    for (auto start = expression.begin(); start != expression.end();) {
        start = std::find_if(start, expression.end(), isOfName);
        const auto end = std::find_if_not(start, expression.end(), isOfName);
        const Bstr name(std::string(start, end));
        start = end;
        if (name.view().empty()) break;
        const auto decl = com::call(*decls, &IKvDeclMgr::FindDeclByAddress, name.get(), code->address, VARIANT_FALSE);
        const auto variable = decl ? com::get(*decl, &IKvDecl::get_SrcItem).as<IKvVariable>() : nullptr;
        const Ref<IKvScope> scope = variable ? com::get(*variable, &IKvVariable::get_Scope) : nullptr;
        if (scope && com::get(*scope, &IKvScope::get_Level)) return usual;
    }
    return code->address;
}

}

bool liesBetween(const SourcePlace& place, const SourcePlace& begin, const SourcePlace& end) {
    const auto order = [](const SourcePlace& of) { return std::pair(of.line, of.column); };
    return place.path == end.path && order(begin) <= order(place) && order(place) <= order(end);
}

bool ValueTip::start(const std::string& expression, const std::optional<SourcePlace>& place,
                     const LanguageDefinition& language, Show show) {
    return start({expression, place, language, std::move(show)});
}

bool ValueTip::start(const Evaluation& evaluation) {
    cancel();
    IKvModule* database = app().database.module();
    if (!database) return false;
    try {
        const Ref<IKvWatch> watch = compileWatch(app(), evaluation.expression, evaluation.language);
        const Ref<IKvWatchValue> prepared =
            com::call(*watch, &IKvWatch::Prepare, database, lookUpAddress(evaluation.expression, evaluation.place));
        if (!hasValueToShow(com::get(*prepared, &IKvWatchValue::get_Type))) return false;
        watch_ = watch;
        const auto sink = watchSink([this, evaluation](HRESULT result, IKvWatchValue* value) {
            if (result == S_OK && value) OnWatchComplete(evaluation, *value);
        });
        com::check(watch->Fetch(app().memory.get(), sink.get()));
        return true;
    } catch (const com::ComError&) {
        return false;
    }
}

void ValueTip::cancel() {
    if (const Ref<IKvWatch> watch = std::exchange(watch_, nullptr)) watch->Cancel();
}

void ValueTip::OnWatchComplete(const Evaluation& evaluation, IKvWatchValue& result) {
    const Ref<IKvValue> value = com::get(result, &IKvWatchValue::get_Value);
    if (!value) return;
    const EKvType kind = KindOf(com::get(*value, &IKvValue::get_Type));
    const std::string note = scopeNote(result, evaluation.place, evaluation.language.kind);
    if (!evaluation.pointer.empty())
        return evaluation.show(evaluation.pointer + (kind == EKvType_String ? " -&gt;<br><br>" : " -&gt; ") +
                               valueHtml(*value) + note);

    const std::string html = com::call(*evaluation.language.formatter, &IKvLangFormatter::Format,
                                       com::get(result, &IKvWatchValue::get_Type).get(), Bstr(evaluation.expression),
                                       Bstr(valueHtml(*value)), EKvFormat_Tooltip);
    if (kind != EKvType_Pointer) return evaluation.show(html + note);
    start({"*" + evaluation.expression, evaluation.place, evaluation.language, evaluation.show, html});
}

}
