#include "vexa/assistant/search/query.h"

#include "common/model/lists.h"
#include "system/calls.h"
#include "system/text.h"
#include "vexa/editor/control/source_edit_ctrl.h"
#include "vexa/editor/views/active_editor.h"
#include "vexa/shell/application.h"

namespace vexa {
namespace {

constexpr ULONG_PTR maxItems = 3000;

// For "ser.ba" the objects whose names begin with "ser". Case is left to the matcher.
Ref<IKvSrcItemList> candidatesFor(const std::string& query) {
    const Ref<IKvSuperModule> all = com::get(*app().browser, &IKvBrowser::get_SuperModule);
    const auto search = [&](std::string_view text, LONG flags) {
        return com::call(*all, &IKvSuperModule::Search, Bstr(text), flags | EKvSearch_CaseInsensitive, maxItems);
    };
    if (const size_t dot = query.find('.'); dot != query.npos && dot > 0)
        return search(query.substr(0, dot), EKvSearch_Object | EKvSearch_Prefix);
    switch (app().preferences.search.mode) {
    case SearchOptions::beginning: return search(query, EKvSearch_AllItems | EKvSearch_Prefix);
    case SearchOptions::substring: return search(query, EKvSearch_AllItems | EKvSearch_Substring);
    default: return search(query, EKvSearch_AllItems);
    }
}

std::optional<SearchHit::Kind> hitKindOf(IKvSrcItem& item) {
    switch (const EKvSrcItem kind = KindOf(item)) {
    case EKvSrcItem_Type: return SearchHit::type;
    case EKvSrcItem_Const: return SearchHit::constant;
    case EKvSrcItem_Variable: return SearchHit::variable;
    case EKvSrcItem_Function:
    case EKvSrcItem_Property:
        if (com::get(item, &IKvSrcItem::get_Parent))
            return typeKindOf(item) == EKvType_Property ? SearchHit::property : SearchHit::method;
        return kind == EKvSrcItem_Function ? std::optional(SearchHit::procedure) : std::nullopt;
    default: return std::nullopt;
    }
}

CodeImage procedureImage(IKvFunction& procedure) {
    if (isSyscall(procedure)) return isUnused(procedure) ? CodeImage::unusedSyscall : CodeImage::syscall;
    if (!handlesEvent(procedure)) return CodeImage::procedure;
    return isDefined(procedure) ? CodeImage::event : CodeImage::unhandledEvent;
}

CodeImage hitImage(IKvSrcItem& item, SearchHit::Kind kind) {
    switch (kind) {
    case SearchHit::property: return isUnused(item) ? CodeImage::unusedProperty : CodeImage::property;
    case SearchHit::method: return isUnused(item) ? CodeImage::unusedMethod : CodeImage::method;
    case SearchHit::procedure: return procedureImage(*Ref(&item).as<IKvFunction>());
    case SearchHit::type: return CodeImage::enumeration;
    case SearchHit::constant: return CodeImage::constant;
    default: return CodeImage::variable;
    }
}

}

bool isBrowserIdle() { return com::call(*app().browser, &IKvBrowser::Wait, 0); }

SearchQuery::SearchQuery(std::string text, SearchResults& results)
    : text_(std::move(text)), matcher_(text_, app().preferences.search), results_(results) {}

void SearchQuery::SearchProjectFiles() {
    if (!app().project) return;
    std::multimap<std::u16string, SearchHit> sorted;
    for (const Ref<IPlixItem>& item : app().project->items()) {
        const std::string name = fileNameOf(*item);
        if (const auto match = matcher_.MatchSearchText(name))
            sorted.emplace(text::widen(name), SearchHit{.kind = SearchHit::file,
                                                        .name = name,
                                                        .html = withBoldPart(name, *match),
                                                        .place = {fullPathOf(*item)}});
    }
    for (auto& [name, hit] : sorted)
        results_.add(std::move(hit));
}

void SearchQuery::SearchCodeItems() {
    for (const Ref<IKvSrcItem>& item : itemsOf(candidatesFor(text_))) {
        if (KindOf(*item) == EKvSrcItem_Object) {
            SearchObjectMembers(*item.as<IKvObject>());
            continue;
        }
        const std::string name = nameOf(*item);
        const auto match = matcher_.MatchSearchText(name);
        const auto kind = hitKindOf(*item);
        if (!match || !kind || isNameless(*item) || listedMembers_.contains(item.get())) continue;
        const bool isMember = kind == SearchHit::method || kind == SearchHit::property;
        const std::string fullName = isMember ? GetQualifiedName(*item) : name;
        const int shift = int(fullName.size() - name.size());
        AddCodeItem(*item, *kind, fullName, {match->start + shift, match->end + shift});
    }
}

// An object comes before those of its members that were found by their own names.
void SearchQuery::SearchObjectMembers(IKvObject& object) {
    const std::string prefix = nameOf(object) + ".";
    for (const Ref<IKvSrcItem>& member : itemsOf(com::get(object, &IKvObject::get_MemberList))) {
        const std::string fullName = prefix + nameOf(*member);
        const auto match = matcher_.MatchSearchText(fullName);
        const auto kind = hitKindOf(*member);
        if (match && kind && listedMembers_.insert(member.get()).second) AddCodeItem(*member, *kind, fullName, *match);
    }
}

void SearchQuery::SearchLocals() {
    const CSourceEditCtrl* editor = sourceEditorOf(app().documents.GetActiveDocument());
    const Ref<IKvFunction> procedure = editor ? editor->GetScopeAtCaret() : nullptr;
    if (!procedure) return;
    for (const Ref<IKvVariable>& local : itemsOf(com::get(*procedure, &IKvFunction::get_LocalList))) {
        const std::string name = nameOf(*local);
        if (const auto match = matcher_.MatchSearchText(name)) AddCodeItem(*local, SearchHit::local, name, *match);
    }
}

void SearchQuery::AddCodeItem(IKvSrcItem& item, SearchHit::Kind kind, std::string name, TextRange match) {
    IKvLangFormatter& formatter = *app().documents.GetActiveLanguage().formatter;
    std::string html = FormatHighlightedItem(
        com::call(formatter, &IKvLangFormatter::FormatItem, &item, nullptr, EKvFormat_Html, -1), name, match);
    SourcePlace place = primaryPlaceOf(item).value_or(SourcePlace());
    const std::string& file = GetDeclaringProjectFile(place.path);
    results_.add({kind, std::move(name), std::move(html), hitImage(item, kind), std::move(place), file});
}

const std::string& SearchQuery::GetDeclaringProjectFile(const std::string& path) {
    const auto [known, isNew] = projectFiles_.try_emplace(path);
    if (isNew && app().project && !path.empty())
        if (const Ref<IPlixItem> item = app().project->FindItem(path)) known->second = fileNameOf(*item);
    return known->second;
}

}
