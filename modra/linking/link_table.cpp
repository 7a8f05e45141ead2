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

// The code of a page is a block outside any function. What it only declares, or takes from a header, is not its own.
bool isPageBody(const CKvScope& scope) { return scope.level == 1 && !scope.function; }
bool standsForGlobal(const CKvDecl& decl, const CKvModule& page) {
    return decl.kind == EKvDecl_Declaration || decl.position.path().view() != page.filePath().view();
}

void mark(SrcItem& item, uint32_t useCount) {
    if (item.usage() != EKvSrcItemUsage_Internal)
        item.setUsage(useCount ? EKvSrcItemUsage_External : EKvSrcItemUsage_None);
}

}

// The latest definition comes first, or else the earliest declaration.
void CKvLinkSlot::add(const CKvDecl& decl) {
    const bool leads =
        decl.kind == EKvDecl_Definition && (decls.empty() || !isMistakenHandler(decl.item, decls.front()->item));
    decls.insert(leads ? decls.begin() : decls.end(), &decl);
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
            CKvLinkSlot& slot = slotOf(decl->item.name);
            contribution.decls.emplace_back(&slot, decl);
            slot.add(*decl);
            if (decl->item.usage() == EKvSrcItemUsage_Internal) count(slot.useCount);
        }
    }
    for (const CKvScope* scope : module.scopes.list)
        if (isPageBody(*scope))
            for (const CKvDecl* decl : scope->decls)
                if (decl->item.usage() == EKvSrcItemUsage_Internal && standsForGlobal(*decl, module))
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

CKvLinkSlot& LinkTable::slotOf(TextView name) {
    if (auto known = byName_.find(name); known != byName_.end()) return *known->second;
    CKvLinkSlot& slot = *slots_.emplace_back(std::make_unique<CKvLinkSlot>(name));
    byName_.emplace(slot.name, &slot);
    return slot;
}

uint32_t& LinkTable::useCountOf(SrcItem& item) {
    if (!item.parent) return slotOf(item.name).useCount;
    CKvLinkSlot::Member& member = slotOf(item.parent->name).members[std::u16string(item.name.view())];
    member.item = item.face();
    return member.useCount;
}

void LinkTable::link(LinkedProject& project) {
    for (const auto& slot : slots_) {
        slot->linkedItem = slot->decls.empty() ? nullptr : &project.add(slot->decls.front()->item);
        slot->markUsage();
    }
    std::erase_if(slots_, [&](const auto& slot) { return !slot->isNeeded() && (byName_.erase(slot->name), true); });
    for (SrcItem* item : project.items)
        if (CKvFunction* function = item->as<CKvFunction>()) linkCalls(*function);
}

void LinkTable::linkCalls(CKvFunction& caller) const {
    for (CKvFunction*& callee : caller.callees) {
        // `sock.close` is not the global `close`.
        SrcItem* global = callee->parent ? nullptr : find(callee->name);
        if (CKvFunction* link = global ? global->as<CKvFunction>() : nullptr) {
            callee = link;
            link->callers.add(&caller);
        }
    }
}

SrcItem* LinkTable::find(TextView name) const {
    const auto known = byName_.find(name);
    return known == byName_.end() ? nullptr : known->second->linkedItem;
}

}
