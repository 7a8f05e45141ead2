#include "modra/linking/link_table.h"

#include "modra/scopes/scope_manager.h"
#include "modra/types/type.h"

namespace modra {

namespace {

bool haveOneType(const CKvVariable* a, const CKvVariable* b) {
    if (!a || !b) return a == b;
    return a->type && b->type ? a->type->compare(*b->type) == 0 : a->type == b->type;
}

// A handler with the wrong arguments must not hide the event's declaration, which has the right ones.
bool isMistakenHandler(SrcItem& item, SrcItem& declared) {
    const CKvFunction *handler = item.as<CKvFunction>(), *event = declared.as<CKvFunction>();
    if (!handler || handler->event == -1 || !event) return false;
    return !haveOneType(handler->result, event->result) ||
           !std::ranges::equal(handler->arguments, event->arguments, haveOneType);
}

bool isLinked(EKvSrcItem kind) { return kind == EKvSrcItem_Variable || kind == EKvSrcItem_Function; }

// The code of a page is a block outside any function. What it only declares, or takes from a header, is not its own.
// Nor is a variable or function that the block of a function only declares: `extern int level;`
bool isPageBody(const CKvScope& scope) { return scope.level == 1 && !scope.function; }
bool standsForGlobal(const CKvDecl& decl, const CKvScope& scope, const CKvModule& module) {
    if (!isPageBody(scope)) return decl.kind == EKvDecl_Declaration && isLinked(decl.item.kind);
    return decl.kind == EKvDecl_Declaration || decl.position.path().view() != module.filePath().view();
}

bool isStatic(const SrcItem& item) {
    if (const auto* variable = item.as<CKvVariable>()) return variable->isStatic;
    const auto* function = item.as<CKvFunction>();
    return function && function->isStatic;
}

// The file that alone knows the item, or an empty text. Of a header it is the header's own path, whoever reads it.
TextView fileOf(const SrcItem& item) {
    if (item.kind != EKvSrcItem_Const && !isStatic(item)) return {};
    const CKvDecl* decl = item.primaryDecl();
    return decl ? decl->position.path().view() : TextView();
}

void mark(SrcItem& item, uint32_t useCount) {
    if (item.usage() != EKvSrcItemUsage_Internal)
        item.setUsage(useCount ? EKvSrcItemUsage_External : EKvSrcItemUsage_None);
}

}

CKvLinkSlot::CKvLinkSlot(const SrcItem& item) : name(item.name.view()), kind(item.kind), file(fileOf(item)) {}

bool CKvLinkSlot::covers(const SrcItem& item) const {
    if (kind != item.kind || file != fileOf(item)) return false;
    return name == item.name.view() || (isLinked(kind) && file.empty());
}

// The latest definition comes first, or else the earliest declaration.
void CKvLinkSlot::add(const CKvDecl& decl) {
    const bool leads =
        decl.kind == EKvDecl_Definition && (decls.empty() || !isMistakenHandler(decl.item, decls.front()->item));
    decls.insert(leads ? decls.begin() : decls.end(), &decl);
}

const CKvDecl* CKvLinkSlot::leader(const std::function<bool(const CKvModule&)>& isExcluded) const {
    const auto isBuilt = [&](const CKvDecl* decl) {
        return decl->item.declaringModule && !isExcluded(*decl->item.declaringModule);
    };
    if (decls.empty()) return nullptr;
    if (decls.size() == 1 || isBuilt(decls.front())) return decls.front();
    const auto built = std::ranges::find_if(
        decls, [&](const CKvDecl* decl) { return decl->kind == EKvDecl_Definition && isBuilt(decl); });
    return built == decls.end() ? decls.front() : *built;
}

// Only in BASIC does a name have no case. A name that the whole project knows goes before those of single files.
int CKvLinkSlot::fitness(TextView text) const {
    const auto isNamed = [&](const CKvDecl* decl) { return decl->item.name.view() == text; };
    const auto isBasic = [](const CKvDecl* decl) { return decl->language == EKvLang_Basic; };
    const int fits = std::ranges::any_of(decls, isNamed) ? 3 : std::ranges::any_of(decls, isBasic) ? 1 : 0;
    return fits && file.empty() ? fits + 1 : fits;
}

void CKvLinkSlot::markUsage() {
    if (linkedItem) mark(*linkedItem, useCount);
    for (const auto& [name, member] : members)
        mark(*own(member.item.get()), member.useCount);
    std::erase_if(members, [](const auto& entry) { return entry.second.useCount == 0; });
}

void LinkTable::add(const CKvModule& module, Contribution& contribution) {
    const auto count = [&](uint32_t& useCount) { ++*contribution.useCounts.emplace_back(&useCount); };
    if (const CKvScope* global = module.scopes.global()) {
        for (const CKvDecl* decl : global->decls) {
            CKvLinkSlot& slot = slotOf(decl->item);
            contribution.decls.emplace_back(&slot, decl);
            slot.add(*decl);
            if (decl->item.usage() == EKvSrcItemUsage_Internal) count(slot.useCount);
        }
    }
    for (const CKvScope* scope : module.scopes.list)
        if (scope->parent)
            for (const CKvDecl* decl : scope->decls)
                if (decl->item.usage() == EKvSrcItemUsage_Internal && standsForGlobal(*decl, *scope, module))
                    count(useCountOf(decl->item));
    for (SrcItem* item : module.usedImports)
        count(useCountOf(*item));
}

void LinkTable::remove(const Contribution& contribution) {
    for (const auto& [slot, decl] : contribution.decls)
        if (auto place = std::ranges::find(slot->decls, decl); place != slot->decls.end()) slot->decls.erase(place);
    for (uint32_t* useCount : contribution.useCounts)
        --*useCount;
}

void LinkTable::clear() {
    byName_.clear();
    slots_.clear();
}

CKvLinkSlot* LinkTable::knownSlotOf(const SrcItem& item) const {
    const auto [first, last] = byName_.equal_range(item.name);
    const auto known = std::find_if(first, last, [&](const auto& entry) { return entry.second->covers(item); });
    return known == last ? nullptr : known->second;
}

CKvLinkSlot& LinkTable::slotOf(const SrcItem& item) {
    if (CKvLinkSlot* known = knownSlotOf(item)) return *known;
    CKvLinkSlot& slot = *slots_.emplace_back(std::make_unique<CKvLinkSlot>(item));
    byName_.emplace(slot.name, &slot);
    return slot;
}

uint32_t& LinkTable::useCountOf(SrcItem& item) {
    if (!item.parent) return slotOf(item).useCount;
    CKvLinkSlot::Member& member = slotOf(*item.parent).members[std::u16string(item.name.view())];
    member.item = item.face();
    return member.useCount;
}

void LinkTable::link(LinkedProject& project, const std::function<bool(const CKvModule&)>& isExcluded) {
    for (const auto& slot : slots_) {
        const CKvDecl* leader = slot->leader(isExcluded);
        slot->linkedItem = leader ? &project.add(leader->item) : nullptr;
        slot->markUsage();
    }
    std::erase_if(slots_, [&](const auto& slot) {
        if (slot->isNeeded()) return false;
        const auto [first, last] = byName_.equal_range(slot->name);
        byName_.erase(std::find_if(first, last, [&](const auto& entry) { return entry.second == slot.get(); }));
        return true;
    });
    for (SrcItem* item : project.items)
        if (CKvFunction* function = item->as<CKvFunction>()) linkCalls(*function);
}

void LinkTable::linkCalls(CKvFunction& caller) const {
    for (CKvFunction*& callee : caller.callees) {
        // `sock.close` is not the global `close`.
        SrcItem* global = callee->parent ? nullptr : find(*callee);
        if (CKvFunction* link = global ? global->as<CKvFunction>() : nullptr) {
            callee = link;
            link->callers.add(&caller);
        }
    }
}

SrcItem* LinkTable::find(const SrcItem& item) const {
    const CKvLinkSlot* slot = knownSlotOf(item);
    return slot ? slot->linkedItem : nullptr;
}

SrcItem* LinkTable::find(TextView name) const {
    const CKvLinkSlot* best = nullptr;
    int bestFitness = 0;
    for (auto [entry, last] = byName_.equal_range(name); entry != last; ++entry)
        if (const int fitness = entry->second->fitness(name); fitness > bestFitness)
            bestFitness = fitness, best = entry->second;
    return best ? best->linkedItem : nullptr;
}

}
