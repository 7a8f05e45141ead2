#include "plix/int_set.h"

#include "plix/item.h"

#include <algorithm>

std::string CPlixIntSet::toText() const {
    std::string text;
    for (LONG value : values_) {
        if (!text.empty()) text += ',';
        text += std::to_string(ULONG(value));
    }
    return text;
}

void CPlixIntSet::fromText(std::string_view text) {
    RemoveAllItems();
    for (const std::string& piece : text::split(text, ',')) {
        if (values_.size() == mostMarks) return;
        if (!text::trim(piece).empty()) add(LONG(text::leadingNumber(piece)));
    }
}

void CPlixIntSet::add(LONG value) {
    if (members_.insert(value).second) values_.push_back(value);
}

HRESULT CPlixIntSet::get_Item(LONG index, LONG* value) {
    if (!value) return com::fail(E_POINTER);
    if (index < 0 || size_t(index) >= values_.size()) return invalidIndex(index);
    return returnValue(values_[size_t(index)], value);
}

HRESULT CPlixIntSet::SetItem(LONG value, VARIANT_BOOL set) {
    if (set) return com::guard([&] { add(value); });
    if (!members_.erase(value)) return com::fail(E_INVALIDARG, text::formatWide("%d is not set", value));
    values_.erase(std::find(values_.begin(), values_.end(), value));
    return S_OK;
}

HRESULT CPlixIntSet::RemoveAllItems() {
    values_.clear();
    members_.clear();
    return S_OK;
}

HRESULT CPlixIntSet::get_Items(SAFEARRAY** values) {
    if (!values) return com::fail(E_POINTER);
    *values = safeArrayOf(values_);
    return *values ? S_OK : com::fail(E_OUTOFMEMORY);
}

HRESULT CPlixIntSet::put_Items(SAFEARRAY* values) {
    return com::guard([&]() -> HRESULT {
        if (values && values->type != VT_I4) return com::fail(E_INVALIDARG, u"not an array of numbers");
        RemoveAllItems();
        if (values)
            for (LONG value : safeArrayNumbers(values))
                add(value);
        return S_OK;
    });
}

std::span<const com::Member<CPlixIntSet>> CPlixIntSet::members() {
    static const com::Member<CPlixIntSet> table[] = {
        com::getter<CPlixIntSet, &IPlixIntSet::get_Count>(0x18E3),
        com::getter<CPlixIntSet, &IPlixIntSet::get_Item>(0x18E4),
        com::method<CPlixIntSet, &IPlixIntSet::SetItem>(0x18E5),
        com::getter<CPlixIntSet, &IPlixIntSet::get_IsItemSet>(0x18E6),
        com::method<CPlixIntSet, &IPlixIntSet::RemoveAllItems>(0x18E7),
        com::getter<CPlixIntSet, &IPlixIntSet::get_Items>(0x18E8),
        com::setter<CPlixIntSet, &IPlixIntSet::put_Items>(0x18E8),
    };
    return table;
}
