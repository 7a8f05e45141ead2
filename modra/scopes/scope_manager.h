#pragma once
// The scopes of a module: those that are open while it is filled, and the way to one from a position or an address.

#include "modra/scopes/scope.h"

namespace modra {

class CKvScopeMgr final : public Part<IKvScopeMgr> {
public:
    explicit CKvScopeMgr(Owner& owner);

    List<IKvScopeList, CKvScope> list; // the global scope first

    // Both are null after one EndScope too many.
    CKvScope* global() const { return open_.empty() ? nullptr : open_.front(); }
    CKvScope* current() const { return open_.empty() ? nullptr : open_.back(); }

    CKvScope& begin(const Place& place);
    void end(const Place& place);
    // Enters and leaves a scope that exists already. The global scope is never left.
    void push(CKvScope& scope) { open_.add(memory(), &scope); }
    void pop();
    // For loading: a scope that is never open, and is found by address as a child of its parent.
    CKvScope& addChild(CKvScope& parent, const Place& begin, const Place& end);

    // The innermost scope that holds the address, else the global one.
    CKvScope* findByAddress(uint32_t address) const;
    // The innermost scope that was begun in that file and holds the place, else null.
    CKvScope* findByPlace(const Place& place) const;

    HRESULT Clear() override;
    HRESULT get_ScopeList(IKvScopeList** result) override;
    HRESULT get_GlobalScope(IKvScope** result) override;
    HRESULT get_CurrentScope(IKvScope** result) override;
    HRESULT get_IsGlobalScope(VARIANT_BOOL* result) override;
    HRESULT BeginScope(BSTR path, LONG line, LONG col, IKvScope** result) override;
    HRESULT EndScope(BSTR path, LONG line, LONG col, IKvScope** result) override;
    HRESULT PushScope(IKvScope* scope, IKvScope** result) override;
    HRESULT PopScope(IKvScope** result) override;
    HRESULT FindScopeByAddress(ULONG_PTR address, IKvScope** result) override;
    HRESULT FindScopeBySrcPos(BSTR path, LONG line, LONG col, IKvScope** result) override;

private:
    using Point = int64_t; // line and column as one number, in the order of the text
    struct Beginning {
        Point point;
        CKvScope* scope;
    };
    using CKvScopeFile = Sequence<Beginning>; // ascending

    static Point pointOf(const Place& place) { return (Point(place.line) << 32) + (Point(place.col) - INT32_MIN); }
    static Point pointOf(const CKvSrcAnchor& anchor) {
        return pointOf({{}, anchor.position.line(), anchor.position.col()});
    }

    void openGlobalScope();
    void enterInItsFile(CKvScope& scope);

    Sequence<CKvScope*> open_;
    FileIndex<CKvScopeFile> files_;
};

}
