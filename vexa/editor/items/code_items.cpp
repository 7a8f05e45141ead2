#include "vexa/editor/items/code_items.h"

#include "common/model/lists.h"
#include "system/calls.h"
#include "system/text.h"
#include "vexa/editor/items/namesakes.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

namespace vexa {

SourcePlace placeOf(IKvSrcPos& position) {
    return {com::get(position, &IKvSrcPos::get_FilePath), com::get(position, &IKvSrcPos::get_Line),
            com::get(position, &IKvSrcPos::get_Col)};
}

std::optional<SourcePlace> placeOf(IKvDecl* declaration) {
    const Ref<IKvSrcPos> position = declaration ? com::get(*declaration, &IKvDecl::get_SrcPos) : nullptr;
    return position ? std::optional(placeOf(*position)) : std::nullopt;
}

std::optional<SourcePlace> primaryPlaceOf(IKvSrcItem& item) {
    return placeOf(com::get(item, &IKvSrcItem::get_PrimaryDecl).get());
}

std::string nameOf(IKvSrcItem& item) { return com::get(item, &IKvSrcItem::get_Name); }

EKvType typeKindOf(IKvSrcItem& item) {
    const Ref<IKvType> type = com::get(item, &IKvSrcItem::get_Type);
    return type ? com::get(*type, &IKvType::get_Type) : EKvType_Void;
}

bool isDefined(IKvSrcItem& item) { return bool(com::get(item, &IKvSrcItem::get_Definition)); }

bool isUnused(IKvSrcItem& item) { return com::get(item, &IKvSrcItem::get_Usage) == EKvSrcItemUsage_None; }

bool isNameless(IKvSrcItem& item) { return nameOf(item).starts_with('!'); }

std::string GetQualifiedName(IKvSrcItem& item) { return com::get(item, &IKvSrcItem::get_FullName); }

bool isSyscall(IKvFunction& procedure) { return com::get(procedure, &IKvFunction::get_Syscall) != -1; }

bool handlesEvent(IKvFunction& procedure) { return com::get(procedure, &IKvFunction::get_Event) != -1; }

std::vector<Ref<IKvVariable>> unusedLocalsOf(IKvFunction& procedure) {
    auto locals = itemsOf(com::get(procedure, &IKvFunction::get_LocalList));
    std::erase_if(locals, [](const Ref<IKvVariable>& local) {
        const EKvVariable kind = com::get(*local, &IKvVariable::get_VariableKind);
        return kind == EKvVariable_Arg || kind == EKvVariable_Temp || !isUnused(*local);
    });
    return locals;
}

Ref<IKvSrcItem> FindCodeItem(std::string_view name, const std::optional<SourcePlace>& place) {
    const Ref<IKvSuperModule> all = com::get(*app().browser, &IKvBrowser::get_SuperModule);
    if (!place) return com::call(*all, &IKvSuperModule::FindGlobalItem, Bstr(name));
    return com::call(*all, &IKvSuperModule::FindItem, Bstr(place->path), place->line, place->column, Bstr(name));
}

Ref<IKvSrcItem> GetExpressionAtPosition(std::string_view name, const std::optional<SourcePlace>& place) {
    const std::vector<std::string> parts = text::split(name, '.');
    Ref<IKvSrcItem> item = parts.empty() ? nullptr : FindCodeItem(parts[0], place);
    for (size_t index = 1; index < parts.size(); ++index) {
        const auto object = item.as<IKvObject>();
        const Ref<IKvSrcItem> member =
            object ? com::call(*object, &IKvObject::FindMember, Bstr(parts[index])) : nullptr;
        if (!member) break;
        item = member;
    }
    return item;
}

IKvModule* builtModule() { return isBuilt(app().session.state()) ? app().database.module() : nullptr; }

std::string declarationTip(IKvSrcItem& item, const LanguageDefinition& language, LONG valueFormat, LONG boldArgument) {
    return com::call(*language.formatter, &IKvLangFormatter::FormatItem, &item, nullptr,
                     valueFormat | EKvFormat_Tooltip, boldArgument);
}

bool showPlace(const SourcePlace& place) {
    if (!app().documents.ShowSourceLine(place.path, place.line, {.centre = true, .animate = true})) return false;
    app().documents.FocusActiveView();
    return true;
}

// What its own file only declares may be defined in another.
std::optional<SourcePlace> definitionPlaceOf(IKvSrcItem& item) {
    Ref<IKvDecl> declaration = com::get(item, &IKvSrcItem::get_PrimaryDecl);
    if (declaration && com::get(*declaration, &IKvDecl::get_Kind) != EKvDecl_Definition)
        if (const Ref<IKvSrcItem> global = FindCodeItem(GetQualifiedName(item)); global && !isStatic(*global))
            if (const Ref<IKvDecl> definition = com::get(*global, &IKvSrcItem::get_Definition))
                declaration = definition;
    return placeOf(declaration.get());
}

void GoToDefinition(IKvSrcItem& item) {
    if (const auto place = definitionPlaceOf(item); place && !showPlace(*place))
        app().frame().status().FlashMessage("No file of the project defines this. F1 explains the platform's words");
}

}
