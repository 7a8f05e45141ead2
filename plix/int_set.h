#pragma once
// The breakpoints of a source and the guide lines of a picture.

#include "interfaces/plix.h"
#include "plix/results.h"

#include <set>
#include <string>
#include <vector>

class CPlixIntSet : public PlixObject<CPlixIntSet, IPlixIntSet> {
public:
    // "17,3,250"
    std::string toText() const;
    void fromText(std::string_view text);

    HRESULT get_Count(LONG* count) override { return returnValue(LONG(values_.size()), count); }
    HRESULT get_Item(LONG index, LONG* value) override;
    HRESULT SetItem(LONG value, VARIANT_BOOL set) override;
    HRESULT get_IsItemSet(LONG value, VARIANT_BOOL* set) override {
        return returnValue(variantBool(members_.contains(value)), set);
    }
    HRESULT RemoveAllItems() override;
    HRESULT get_Items(SAFEARRAY** values) override;
    HRESULT put_Items(SAFEARRAY* values) override;

    static std::span<const com::Member<CPlixIntSet>> members();

private:
    void add(LONG value);

    std::vector<LONG> values_; // in the order in which they were added
    std::set<LONG> members_;   // the same values, to find one
};
