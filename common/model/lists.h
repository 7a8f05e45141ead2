#pragma once
// The list interfaces over an array. Whoever makes a list fills its `items`; clients only read.
//   auto errors = com::make<CKvListRefT<IKvErrorList, IKvError>>();
//   errors->items.push_back(error);
// Here and in the other headers of this room, a class named I...Impl has all methods but those of IUnknown: it becomes
// an object of its own through com::Object, or a part of another one.

#include "interfaces/modra.h"
#include "system/object.h"
#include "system/properties.h"

#include <vector>

// Entry is a Ref or a plain pointer.
template <class List, class Item, class Entry> class IKvListBaseImplT : public List {
public:
    HRESULT get_Count(ULONG_PTR* count) final { return returnValue(items.size(), count); }
    HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) final { return returnValue(variantBool(items.empty()), isEmpty); }
    HRESULT get_Item(ULONG_PTR index, Item** item) final {
        const HRESULT result = returnObject(at(index), item);
        return index < items.size() ? result : com::fail(E_INVALIDARG);
    }
    HRESULT get_Head(Item** item) final { return returnObject(at(0), item); }
    HRESULT get_Tail(Item** item) final { return returnObject(at(items.size() - 1), item); }

    // A method of the interface only in the two lists of values.
    HRESULT Add(Item* item) {
        return com::guard([&] { items.emplace_back(item); });
    }

    std::vector<Entry> items;

protected:
    ~IKvListBaseImplT() = default;

private:
    Item* at(size_t index) const { return index < items.size() ? std::to_address(items[index]) : nullptr; }
};

template <class List, class Item> using IKvListRefImplT = IKvListBaseImplT<List, Item, Ref<Item>>;
template <class List, class Item> using IKvListNoRefImplT = IKvListBaseImplT<List, Item, Item*>;

class IKvIntegerListImpl : public IKvIntegerList {
public:
    HRESULT get_Count(ULONG_PTR* count) final { return returnValue(items.size(), count); }
    HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) final { return returnValue(variantBool(items.empty()), isEmpty); }
    HRESULT get_Item(ULONG_PTR index, LONG* number) final {
        return index < items.size() ? returnValue(items[index], number) : com::fail(E_INVALIDARG);
    }
    HRESULT get_Head(LONG* number) final { return get_Item(0, number); }
    HRESULT get_Tail(LONG* number) final { return get_Item(items.size() - 1, number); }

    std::vector<LONG> items;

protected:
    ~IKvIntegerListImpl() = default;
};

template <class Implementation> class CKvListT final : public com::Object<Implementation> {};
template <class List, class Item> using CKvListRefT = CKvListT<IKvListRefImplT<List, Item>>;
template <class List, class Item> using CKvListNoRefT = CKvListT<IKvListNoRefImplT<List, Item>>;

// What any list holds, as com::get gives it; nothing for no list. A failure is thrown.
//   for (const Ref<IKvDecl>& decl : itemsOf(com::get(*scope, &IKvScope::get_DeclList)))
template <class List> auto itemsOf(List* list) {
    std::vector<decltype(com::get(*list, &List::get_Item, 0))> items;
    const ULONG_PTR count = list ? com::get(*list, &List::get_Count) : 0;
    items.reserve(count);
    for (ULONG_PTR i = 0; i < count; ++i)
        items.push_back(com::get(*list, &List::get_Item, i));
    return items;
}
template <class List> auto itemsOf(const Ref<List>& list) { return itemsOf(list.get()); }
