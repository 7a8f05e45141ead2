#include "sybra/settings.h"

#include "common/model/methods.h"
#include "interfaces/basko.h"
#include "interfaces/celko.h"
#include "interfaces/hemra.h"
#include "system/calls.h"

#include <thread>

namespace sybra {
namespace {

template <class Face> Ref<Face> createWith(IClassFactory& factory) {
    void* object = nullptr;
    com::check(factory.CreateInstance(nullptr, Face::iid, &object));
    return Ref<Face>::adopt(static_cast<Face*>(object));
}

template <class Table> auto& entryOf(Table& table, LONG index) {
    if (ULONG(index) >= table.size()) throw com::ComError(E_INVALIDARG);
    return table[index];
}

}

size_t processorCount() {
    static const size_t count = std::max(1u, std::thread::hardware_concurrency());
    return count;
}

void TSettings::findFactories() {
    com::check(com::getClassObject(CLSID_KvModule, moduleFactory_));
    com::check(com::getClassObject(CLSID_KvBasicParser, basicFactory_));
    com::check(com::getClassObject(CLSID_KvCParser, cFactory_));
    com::check(com::getClassObject(CLSID_KvHtmlParser, htmlFactory_));
}

Ref<IKvParser> TSettings::createParser(EKvLang language) const {
    switch (language) {
    case EKvLang_Basic: return createWith<IKvParser>(*basicFactory_);
    case EKvLang_C: return createWith<IKvParser>(*cFactory_);
    case EKvLang_Html:
    case EKvLang_HtmlC: return createWith<IKvParser>(*htmlFactory_);
    default: throw com::ComError(E_INVALIDARG);
    }
}

// The width of its pointers is the platform's, whose module has it from the client.
Ref<IKvModule> TSettings::createEmptyModule() const {
    const Ref<IKvModule> module = createWith<IKvModule>(*moduleFactory_);
    if (!platformModule) return module;
    const auto generatorOf = [](IKvModule& of) { return com::get(of, &IKvModule::get_CodeGenMgr); };
    com::check(generatorOf(*module)->put_DataAddressSize(
        com::get(*generatorOf(*platformModule), &IKvCodeGenMgr::get_DataAddressSize)));
    return module;
}

HRESULT IKvBrowserSettingsImpl::get_ParseDelay(EKvParse kind, LONG* result) {
    return com::guard([&] { return returnValue(entryOf(settings.parseDelay, kind), result); });
}

HRESULT IKvBrowserSettingsImpl::put_ParseDelay(EKvParse kind, LONG milliseconds) {
    return com::guard([&] { entryOf(settings.parseDelay, kind) = milliseconds; });
}

HRESULT IKvBrowserSettingsImpl::get_DoDetectDelimiterComments(EKvLang language, VARIANT_BOOL* result) {
    return com::guard([&] { return returnValue(entryOf(settings.detectsDelimiterComments, language), result); });
}

HRESULT IKvBrowserSettingsImpl::put_DoDetectDelimiterComments(EKvLang language, VARIANT_BOOL detects) {
    return com::guard([&] { entryOf(settings.detectsDelimiterComments, language) = detects; });
}

HRESULT IKvBrowserSettingsImpl::get_PlatformModule(IKvModule** result) {
    return returnProperty(settings.platformModule, result);
}

HRESULT IKvBrowserSettingsImpl::put_ProjectDefines(BSTR switches) {
    return com::guard([&] { settings.projectDefines = terminatedText(switches); });
}

HRESULT IKvBrowserSettingsImpl::CreateParser(EKvLang language, IKvParser** result) {
    return com::guard([&] { return returnObject(settings.createParser(language).get(), result); });
}

HRESULT IKvBrowserSettingsImpl::CreateModule(IKvModule** result) {
    return com::guard([&] {
        const Ref<IKvModule> module = settings.createEmptyModule();
        if (settings.platformModule) com::check(module->Import(settings.platformModule.get()));
        return returnObject(module.get(), result);
    });
}

}
