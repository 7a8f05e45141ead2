#pragma once
// The macros that a module's source defines, in their order; the latest of a name is in force.

#include "modra/parts/list.h"

namespace modra {

class CKvMacro final : public Part<IKvMacro> {
public:
    CKvMacro(Owner& owner, Text name, Text value) : Part(owner), name(name), value(value) {}

    const Text name;
    const Text value;

    HRESULT get_Name(BSTR* result) override { return returnText(name.view(), result); }
    HRESULT get_Value(BSTR* result) override { return returnText(value.view(), result); }
};
inline CKvMacro* own(IKvMacro* macro) { return static_cast<CKvMacro*>(macro); }

class CKvMacroMgr final : public Part<IKvMacroContext> {
public:
    explicit CKvMacroMgr(Owner& owner) : Part(owner) {}

    HRESULT Clear() override;
    HRESULT get_Macros(IKvMacroList** result) override;
    HRESULT AddMacro(BSTR name, BSTR value) override;
    HRESULT AddMacros(IKvMacroList* macros) override;
    HRESULT GetNonRecentlyAddedMacros(IKvMacroList* macros, IKvMacroList** result) override;
    HRESULT HasMacro(BSTR name, BSTR value) override {
        return IsInForce(terminatedText(name), terminatedText(value)) ? S_OK : S_FALSE;
    }
    HRESULT GetForeignMacro(ULONG_PTR index, BSTR* name, BSTR* value, BSTR* file) override;
    HRESULT AddForeignMacro(BSTR name, BSTR value, BSTR file) override;
    HRESULT get_OpenNames(IKvMacroList** result) override { return give(&openNames_, result); }
    HRESULT AddOpenName(BSTR name) override;

private:
    bool IsInForce(TextView name, TextView value) const;
    void add(TextView name, TextView value);

    struct ForeignMacro {
        Text name, value, file;
    };

    List<IKvMacroList, CKvMacro> list_{owner()}, openNames_{owner()};
    Sequence<ForeignMacro> foreign_;
    NameIndex<CKvMacro> byName_;
};

}
