#include "modra/module/imports.h"

#include "modra/module/module.h"
#include "modra/scopes/scope_manager.h"

#include <ranges>

namespace modra {

Imports::Imports(Owner& owner) : list(owner) {}
Imports::~Imports() = default;

bool Imports::hold(CKvModule& other) {
    if (isHeld_.contains(&other)) return true;
    if (other.imports.reaches(list.module())) return false;
    held_.emplace_back(&other);
    isHeld_.add(list.memory(), &other);
    return true;
}

// Whether that is this module, or is held by it, directly or not.
bool Imports::reaches(const CKvModule& module) const {
    Arena scratch;
    PointerSet<CKvModule> seen;
    std::vector<const CKvModule*> waiting{&list.module()};
    while (!waiting.empty()) {
        const CKvModule* next = waiting.back();
        waiting.pop_back();
        if (next == &module) return true;
        for (const Ref<CKvModule>& held : next->imports.held_)
            if (seen.add(scratch, held.get())) waiting.push_back(held.get());
    }
    return false;
}

void Imports::add(CKvModule& other) {
    if (!hold(other)) return;
    list.add(&other);
    order_.add(list.memory(), other);
    ++changes_;
}

void Imports::clear() {
    list.clear();
    order_.steps.clear();
    order_.members.clear();
    ++changes_;
}

void Imports::SearchOrder::add(Arena& memory, const CKvModule& module) {
    std::vector<const CKvModule*> waiting{&module};
    while (!waiting.empty()) {
        const CKvModule* next = waiting.back();
        waiting.pop_back();
        if (!members.add(memory, next)) continue;
        steps.add(memory, {next, next->imports.changes_});
        for (const CKvModule* imported : next->imports.list | std::views::reverse)
            waiting.push_back(imported);
    }
}

static CKvDecl* findGlobalDecl(const CKvModule& module, const Name& name) {
    const CKvScope* global = module.scopes.global();
    return global ? global->findHere(name) : nullptr;
}

CKvDecl* Imports::findDecl(const Name& name) const {
    for (const SearchOrder::Step& step : order_.steps) {
        if (CKvDecl* decl = findGlobalDecl(*step.module, name)) return decl;
        if (step.module->imports.changes_ != step.changes) return findDeclInFreshOrder(name);
    }
    return nullptr;
}

// The order can't be kept for the next time: other threads may be searching too.
CKvDecl* Imports::findDeclInFreshOrder(const Name& name) const {
    Arena scratch;
    SearchOrder order;
    for (const CKvModule* imported : list)
        order.add(scratch, *imported);
    for (const SearchOrder::Step& step : order.steps)
        if (CKvDecl* decl = findGlobalDecl(*step.module, name)) return decl;
    return nullptr;
}

}
