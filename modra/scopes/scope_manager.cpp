#include "modra/scopes/scope_manager.h"

#include "modra/parts/links.h"
#include "modra/parts/search.h"

namespace modra {

CKvScopeMgr::CKvScopeMgr(Owner& owner) : Part(owner), list(owner) { openGlobalScope(); }

void CKvScopeMgr::openGlobalScope() {
    auto& scope = owner().make<CKvScope>(nullptr, Place());
    scope.end.address = KV_NONE;
    list.add(&scope);
    push(scope);
}

CKvScope& CKvScopeMgr::begin(const Place& place) {
    if (!current()) throw com::ComError(E_UNEXPECTED);
    auto& scope = owner().make<CKvScope>(current(), place);
    list.add(&scope);
    push(scope);
    enterInItsFile(scope);
    return scope;
}

// Its place is the last, unless the file is read for a second time.
void CKvScopeMgr::enterInItsFile(CKvScope& scope) {
    CKvScopeFile& file = files_.of(memory(), scope.begin.position.path());
    const Point point = pointOf(scope.begin);
    const bool isLast = file.empty() || file.back().point <= point;
    file.add(memory(), {point, &scope});
    if (isLast) return;
    Beginning* added = file.end() - 1;
    std::rotate(std::ranges::upper_bound(file.begin(), added, point, {}, &Beginning::point), added, file.end());
}

void CKvScopeMgr::end(const Place& place) {
    if (!current()) throw com::ComError(E_UNEXPECTED);
    current()->end.position.moveTo(place);
    open_.removeLast();
}

void CKvScopeMgr::pop() {
    if (open_.size() > 1) open_.removeLast();
}

CKvScope& CKvScopeMgr::addChild(CKvScope& parent, const Place& begin, const Place& end) {
    auto& scope = owner().make<CKvScope>(&parent, begin);
    scope.end.position.moveTo(end);
    list.add(&scope);
    parent.addChild(scope);
    return scope;
}

CKvScope* CKvScopeMgr::findByAddress(uint32_t address) const {
    CKvScope* scope = global();
    while (scope) {
        const std::span<CKvScope*> children = scope->children();
        CKvScope** child = firstAbove(children, address, [](const CKvScope* child) { return child->end.address; });
        if (child == std::to_address(children.end()) || address < (*child)->begin.address) break;
        scope = *child;
    }
    return scope;
}

// Scopes nest, so the answer is the last one that begins before the place, or one that encloses that.
CKvScope* CKvScopeMgr::findByPlace(const Place& place) const {
    const CKvScopeFile* file = files_.find(place.path);
    if (!file) return nullptr;
    const Point point = pointOf(place);
    const Beginning* behind = firstAbove(*file, point, &Beginning::point);
    if (behind == file->begin()) return nullptr;
    for (CKvScope* scope = behind[-1].scope; scope->parent; scope = scope->parent) {
        const TextView path = scope->begin.position.path();
        const bool isInFile = path == place.path || text::sameName(path, place.path);
        if (isInFile && pointOf(scope->begin) <= point && point < pointOf(scope->end)) return scope;
    }
    return nullptr;
}

HRESULT CKvScopeMgr::Clear() {
    return com::guard([&] {
        files_.clear();
        list.clear();
        open_.clear();
        openGlobalScope();
    });
}

HRESULT CKvScopeMgr::get_ScopeList(IKvScopeList** result) { return give(&list, result); }
HRESULT CKvScopeMgr::get_GlobalScope(IKvScope** result) { return give(global(), result); }
HRESULT CKvScopeMgr::get_CurrentScope(IKvScope** result) { return give(current(), result); }
HRESULT CKvScopeMgr::get_IsGlobalScope(VARIANT_BOOL* result) {
    return returnValue(variantBool(open_.size() == 1), result);
}

HRESULT CKvScopeMgr::BeginScope(BSTR path, LONG line, LONG col, IKvScope** result) {
    return com::guard([&] { return giveIfWanted(&begin({terminatedText(path), line, col}), result); });
}

HRESULT CKvScopeMgr::EndScope(BSTR path, LONG line, LONG col, IKvScope** result) {
    return com::guard([&] {
        end({terminatedText(path), line, col});
        return giveIfWanted(current(), result);
    });
}

HRESULT CKvScopeMgr::PushScope(IKvScope* scope, IKvScope** result) {
    return com::guard([&] {
        push(required(held(owner(), own(scope))));
        return giveIfWanted(current(), result);
    });
}

HRESULT CKvScopeMgr::PopScope(IKvScope** result) {
    pop();
    return giveIfWanted(current(), result);
}

HRESULT CKvScopeMgr::FindScopeByAddress(ULONG_PTR address, IKvScope** result) {
    return give(findByAddress(uint32_t(address)), result);
}

HRESULT CKvScopeMgr::FindScopeBySrcPos(BSTR path, LONG line, LONG col, IKvScope** result) {
    return give(findByPlace({terminatedText(path), line, col}), result);
}

}
