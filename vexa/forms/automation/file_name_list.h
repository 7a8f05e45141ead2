#pragma once

#include "system/dual.h"
#include "vexa/forms/automation/interfaces.h"

namespace vexa {

class CVexaFileNameList : public com::Dispatch<CVexaFileNameList, IVexaFileNameList> {
public:
    explicit CVexaFileNameList(std::vector<std::string> names) : names_(std::move(names)) {}

    static std::span<const com::Member<CVexaFileNameList>> members() {
        static const com::Member<CVexaFileNameList> table[] = {
            com::getter<CVexaFileNameList, &IVexaFileNameList::get_IsEmpty>(1),
            com::getter<CVexaFileNameList, &IVexaFileNameList::get_Count>(2),
            com::getter<CVexaFileNameList, &IVexaFileNameList::get_Item>(3),
        };
        return table;
    }

    HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) override { return returnValue(variantBool(names_.empty()), isEmpty); }
    HRESULT get_Count(LONG* count) override { return returnValue(names_.size(), count); }
    HRESULT get_Item(LONG index, BSTR* name) override {
        return ULONG(index) < names_.size() ? returnText(names_[ULONG(index)], name) : com::fail(E_INVALIDARG);
    }

private:
    const std::vector<std::string> names_;
};

}
