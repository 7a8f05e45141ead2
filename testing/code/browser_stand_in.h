#pragma once
// A code browser that only has the settings which a parser asks for.

#include "interfaces/sybra.h"
#include "system/object.h"

class BrowserStandIn : public com::Object<IKvBrowser> {
public:
    std::string projectDefines;
    bool isDebug = false;
    ULONG_PTR maxScopeLevel = 100;

    HRESULT get_ProjectDefines(BSTR* result) override { return returnText(projectDefines, result); }
    HRESULT get_IsDebugMode(VARIANT_BOOL* result) override { return returnValue(variantBool(isDebug), result); }
    HRESULT get_MaxScopeLevel(ULONG_PTR* result) override { return returnValue(maxScopeLevel, result); }

    HRESULT get_MaxThreadCount(ULONG_PTR*) override { return E_NOTIMPL; }
    HRESULT put_MaxThreadCount(ULONG_PTR) override { return E_NOTIMPL; }
    HRESULT put_MaxScopeLevel(ULONG_PTR) override { return E_NOTIMPL; }
    HRESULT get_ParseDelay(EKvParse, LONG*) override { return E_NOTIMPL; }
    HRESULT put_ParseDelay(EKvParse, LONG) override { return E_NOTIMPL; }
    HRESULT get_DoDetectDelimiterComments(EKvLang, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT put_DoDetectDelimiterComments(EKvLang, VARIANT_BOOL) override { return E_NOTIMPL; }
    HRESULT CreateParser(EKvLang, IKvParser**) override { return E_NOTIMPL; }
    HRESULT CreateModule(IKvModule**) override { return E_NOTIMPL; }
    HRESULT Wait(LONG, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT get_WorkerWindow(ULONG_PTR*) override { return E_NOTIMPL; }
    HRESULT Reset() override { return E_NOTIMPL; }
    HRESULT get_SuperModule(IKvSuperModule**) override { return E_NOTIMPL; }
    HRESULT get_PlatformModule(IKvModule**) override { return E_NOTIMPL; }
    HRESULT put_PlatformModule(IKvModule*) override { return E_NOTIMPL; }
    HRESULT put_ProjectDefines(BSTR) override { return E_NOTIMPL; }
    HRESULT put_IsDebugMode(VARIANT_BOOL) override { return E_NOTIMPL; }
    HRESULT AddFile(EKvLang, BSTR, LONG, IKvBrowserFile**) override { return E_NOTIMPL; }
    HRESULT InvalidateAllFiles() override { return E_NOTIMPL; }
    HRESULT AsyncCodeAssist(EKvLang, EKvCodeAssist, BSTR, LONG, LONG, VARIANT) override { return E_NOTIMPL; }
    HRESULT CancelCodeAssist(EKvCodeAssist) override { return E_NOTIMPL; }
    HRESULT CancelAllCodeAssist() override { return E_NOTIMPL; }
    HRESULT GetQuickInfo(EKvLang, BSTR, LONG, LONG, IKvQuickInfo**) override { return E_NOTIMPL; }
    HRESULT GetArgumentTip(EKvLang, BSTR, LONG, LONG, IKvArgumentTip**) override { return E_NOTIMPL; }
    HRESULT GetAutoComplete(EKvLang, BSTR, LONG, LONG, IKvAutoComplete**) override { return E_NOTIMPL; }
    HRESULT GetSnippet(EKvLang, BSTR, LONG, LONG, IKvSnippet**) override { return E_NOTIMPL; }
};
