#pragma once

#include "modra/parts/part.h"

namespace modra {

template <class Face, class Item> Item* itemFaceOf(HRESULT (Face::*head)(Item**));

// A list that is a member of its part: List<IKvDeclList, CKvDecl> decls{owner};
// T may be incomplete in a header whose class has its constructor in the source file.
template <class Face, class T> class List : public Part<Face> {
    using Item = std::remove_pointer_t<decltype(itemFaceOf(&Face::get_Head))>;

public:
    explicit List(Owner& owner) : Part<Face>(owner) {}

    uint32_t size() const { return parts_.size(); }
    bool empty() const { return parts_.empty(); }
    T** begin() const { return parts_.begin(); }
    T** end() const { return parts_.end(); }
    T*& operator[](size_t index) const { return parts_[index]; }
    T* first() const { return empty() ? nullptr : parts_.front(); }
    T* last() const { return empty() ? nullptr : parts_.back(); }

    void add(T* part) { parts_.add(this->memory(), part); }
    void makeRoom(size_t count) { parts_.makeRoom(this->memory(), count); }
    void addAll(const List& other) {
        for (T* part : other)
            add(part);
    }
    // Lists another module's part and holds that module. Changes nothing where that would close a circle.
    void import(T& part) {
        if (&part.owner() != &this->owner() && this->owner().hold(part.owner())) add(&part);
    }
    void clear() { parts_.clear(); }

    HRESULT get_Count(ULONG_PTR* count) override { return returnValue(size(), count); }
    HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) override { return returnValue(variantBool(empty()), isEmpty); }
    HRESULT get_Item(ULONG_PTR index, Item** item) override {
        const HRESULT result = give(index < size() ? parts_[index] : nullptr, item);
        return index < size() ? result : com::fail(E_INVALIDARG);
    }
    HRESULT get_Head(Item** item) override { return give(first(), item); }
    HRESULT get_Tail(Item** item) override { return give(last(), item); }

private:
    Sequence<T*> parts_;
};

}
