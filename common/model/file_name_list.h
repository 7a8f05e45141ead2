#pragma once
// Names of files or folders, each once without regard to case, in the order and the spelling of their first adding.

#include "interfaces/modra.h"
#include "system/object.h"
#include "system/text.h"

#include <set>
#include <span>
#include <vector>

class IKvFileNameListImpl : public IKvFileNameList {
public:
    HRESULT Clear() final;
    HRESULT get_Count(ULONG_PTR* count) final { return returnValue(names_.size(), count); }
    HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) final { return returnValue(variantBool(names_.empty()), isEmpty); }
    HRESULT get_Item(ULONG_PTR index, BSTR* name) final;
    HRESULT Find(BSTR name, VARIANT_BOOL* isPresent) final;
    HRESULT Add(BSTR name) final;

    std::span<const std::u16string_view> names() const { return names_; }
    bool add(std::u16string_view name); // false when it is there already

protected:
    ~IKvFileNameListImpl() = default;

private:
    std::set<std::u16string, text::NameOrder> texts_;
    std::vector<std::u16string_view> names_;
};

class CKvFileNameList final : public com::Object<IKvFileNameListImpl> {};
