#pragma once
// The script engine as a component object.

#include "interfaces/wevo.h"
#include "system/object.h"

#include <functional>

class Engine;

class CWevoScript : public com::Object<IWevoScript> {
public:
    CWevoScript();
    ~CWevoScript() { Close(); }

    HRESULT AddNamedItem(BSTR name, IUnknown* object, VARIANT_BOOL globalMembers) override;
    HRESULT Run(BSTR script) override;
    HRESULT RunFile(BSTR path) override;
    HRESULT FindFunction(BSTR name) override;
    HRESULT Call(BSTR function, VARIANT argument, VARIANT* result) override;
    HRESULT get_ErrorDescription(BSTR* description) override { return returnText(errorDescription_, description); }
    HRESULT get_ErrorLine(LONG* line) override { return returnValue(errorLine_, line); }
    HRESULT Close() override;

private:
    HRESULT withEngine(const std::function<void(Engine&)>& use);

    Engine* engine_; // null once it is closed
    std::u16string errorDescription_;
    LONG errorLine_ = -1;
};
