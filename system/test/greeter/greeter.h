#pragma once
// The example component: an object that greets, and tells its listeners whom it greeted.

#include "system/automation.h"

struct IGreeter : Interface<IUnknown, "{4A7C2C5E-0B5C-4F38-9C1B-0D5E6B1A7F01}"> {
    virtual HRESULT Greet(BSTR name, BSTR* greeting) = 0;
};
constexpr GUID greeterEvents{"{4A7C2C5E-0B5C-4F38-9C1B-0D5E6B1A7F02}"}; // 1: Greeted(name)
constexpr CLSID greeterClass{"{4A7C2C5E-0B5C-4F38-9C1B-0D5E6B1A7F03}"};
