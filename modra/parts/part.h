#pragma once
// Parts: the objects that lie in a module's memory, count with the module and go with it.
//
// Each class has two sides. Inside the library it is used directly: fields and lowerCase methods, plain pointers,
// TextView, exceptions. The methods of its interface are the edge, and are written with the helpers of this file.

#include "common/model/methods.h"
#include "interfaces/modra.h"
#include "modra/parts/index.h"

namespace modra {

class CKvModule;

// What parts belong to: a module, or one linked state of the super-module.
class Owner {
public:
    Owner(IUnknown& counted, CKvModule* module) : counted_(counted), module_(module) {}

    IUnknown& counted() const { return counted_; }
    CKvModule* module() const { return module_; } // null for the super-module's parts
    Arena& memory() { return memory_; }

    // owner.make<CKvScope>(parent) is a new CKvScope(owner, parent).
    template <class T, class... Arguments> T& make(Arguments&&... arguments) {
        return memory_.make<T>(*this, std::forward<Arguments>(arguments)...);
    }
    Text text(TextView text) { return {memory_, text}; }
    Text text(std::initializer_list<TextView> pieces) { return {memory_, pieces}; }
    // A path is stored once, however many positions name it.
    Text path(TextView path);

    // Sees to it that the other's parts last as long as this one's, so that these may point to them. False where that
    // would close a circle.
    bool hold(const Owner& other) { return &other == this || holdAnother(other); }
    // The same for a part, or null, that a client has named: scope = owner().link(own(argument));
    template <class T> T* link(T* part) {
        if (part) hold(part->owner());
        return part;
    }

private:
    bool holdAnother(const Owner& other);

    IUnknown& counted_;
    CKvModule* module_;
    Arena memory_;
    NameIndex<const Text> paths_;
    Text lastPath_;
};

template <class Face> bool isOrInherits(const GUID& iid) {
    if constexpr (std::is_void_v<Face>)
        return false;
    else
        return iid == Face::iid || isOrInherits<typename Face::Parent>(iid);
}

// Base of a part. Unlike a com::Part it is an object of its own to QueryInterface; only its count is the owner's.
template <class Face> class Part : public Face {
public:
    HRESULT QueryInterface(const GUID& iid, void** object) override {
        if (!object) return E_POINTER;
        *object = isOrInherits<Face>(iid) ? static_cast<Face*>(this) : nullptr;
        if (!*object) return E_NOINTERFACE;
        AddRef();
        return S_OK;
    }
    ULONG AddRef() override { return owner_.counted().AddRef(); }
    ULONG Release() override { return owner_.counted().Release(); }

    Owner& owner() const { return owner_; }
    Arena& memory() const { return owner_.memory(); }
    CKvModule& module() const { return *owner_.module(); }

    Part(const Part&) = delete;
    Part& operator=(const Part&) = delete;

protected:
    explicit Part(Owner& owner) : owner_(owner) {}
    ~Part() = default;

private:
    Owner& owner_;
};

// Hands a part out; null gives S_FALSE. The roots of several classes (SrcItem, CKvTypeRoot) have a face() for this.
template <class T, class Face> HRESULT give(T* part, Face** result) {
    if constexpr (std::is_convertible_v<T*, Face*>)
        return returnObject<Face>(part, result);
    else
        return returnObject<Face>(part ? part->face() : nullptr, result);
}
// The same for a method that creates or adds something: its caller need not take the result.
template <class T, class Face> HRESULT giveIfWanted(T* part, Face** result) {
    return result ? give(part, result) : part ? S_OK : S_FALSE;
}
// Hands out a new object that counts for itself.
template <class T, class Face, class... Arguments> HRESULT giveNew(Face** result, Arguments&&... arguments) {
    if (!result) return com::fail(E_POINTER);
    *result = nullptr;
    return com::guard([&] { *result = new T(std::forward<Arguments>(arguments)...); });
}
// For `_Name` and its like: the text's own units.
inline HRESULT giveUnits(Text text, void** result) { return returnValue(const_cast<char16_t*>(text.c_str()), result); }

// The other way, own(IKvScope*) stands beside each class and gives the CKvScope*, null for null. Only values, buffers
// and formatters can be somebody else's objects.

// An argument that must be there: E_POINTER.
template <class T> T& required(T* argument) {
    if (!argument) throw com::ComError(E_POINTER);
    return *argument;
}

}
