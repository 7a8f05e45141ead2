#pragma once
// The browser's settings, and the methods that need nothing else. Each job works with a copy of them.

#include "common/model/file_name_list.h"
#include "interfaces/sybra.h"

#include <array>

namespace sybra {

size_t processorCount();

struct TSettings {
    std::array<LONG, EKvParse__KindCount> parseDelay{1000, 100, 0};
    std::array<VARIANT_BOOL, EKvLang__Count> detectsDelimiterComments{1, 1, 1, 1};
    ULONG_PTR maxThreadCount = processorCount();
    ULONG_PTR maxScopeLevel = 100;
    Ref<IKvModule> platformModule;
    std::u16string projectDefines;
    VARIANT_BOOL isDebugMode = VARIANT_FALSE;

    void findFactories(); // throws when one of the classes is missing
    Ref<IKvParser> createParser(EKvLang language) const;
    Ref<IKvModule> createEmptyModule() const;

private:
    Ref<IClassFactory> moduleFactory_, basicFactory_, cFactory_, htmlFactory_;
};

class IKvBrowserSettingsImpl : public IKvBrowser {
public:
    HRESULT get_MaxThreadCount(ULONG_PTR* result) final { return returnValue(settings.maxThreadCount, result); }
    HRESULT put_MaxThreadCount(ULONG_PTR count) final { return settings.maxThreadCount = count, S_OK; }
    HRESULT get_MaxScopeLevel(ULONG_PTR* result) final { return returnValue(settings.maxScopeLevel, result); }
    HRESULT put_MaxScopeLevel(ULONG_PTR level) final { return settings.maxScopeLevel = level, S_OK; }
    HRESULT get_ParseDelay(EKvParse kind, LONG* result) final;
    HRESULT put_ParseDelay(EKvParse kind, LONG milliseconds) final;
    HRESULT get_DoDetectDelimiterComments(EKvLang language, VARIANT_BOOL* result) final;
    HRESULT put_DoDetectDelimiterComments(EKvLang language, VARIANT_BOOL detects) final;
    HRESULT get_PlatformModule(IKvModule** result) final;
    HRESULT put_PlatformModule(IKvModule* module) final { return settings.platformModule = module, S_OK; }
    HRESULT get_ProjectDefines(BSTR* result) final { return returnText(settings.projectDefines, result); }
    HRESULT put_ProjectDefines(BSTR switches) final;
    HRESULT get_IsDebugMode(VARIANT_BOOL* result) final { return returnValue(settings.isDebugMode, result); }
    HRESULT put_IsDebugMode(VARIANT_BOOL isDebug) final { return settings.isDebugMode = isDebug, S_OK; }
    HRESULT CreateParser(EKvLang language, IKvParser** result) final;
    HRESULT CreateModule(IKvModule** result) final;

    TSettings settings;
    const Ref<CKvFileNameList> includeFolders = com::make<CKvFileNameList>();

protected:
    ~IKvBrowserSettingsImpl() = default;
};

// Null is a value like any other here: S_OK.
template <class Face> HRESULT returnProperty(const Ref<Face>& object, Face** result) {
    return FAILED(returnObject(object.get(), result)) ? E_POINTER : S_OK;
}

}
