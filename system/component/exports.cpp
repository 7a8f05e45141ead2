// The four functions that every component library exports.

#include "system/class_catalogue.h"

#include <dlfcn.h>

namespace {

class ClassFactory : public com::Object<IClassFactory> {
public:
    explicit ClassFactory(const com::ComponentClass& offered) : offered_(offered) {}
    HRESULT CreateInstance(IUnknown* outer, const GUID& iid, void** object) override {
        return offered_.create(outer, iid, object);
    }
    HRESULT LockServer(BOOL lock) override {
        lock ? ++com::moduleUseCount : --com::moduleUseCount;
        return S_OK;
    }

private:
    const com::ComponentClass& offered_;
};

HRESULT enterInCatalogue(std::span<const com::ComponentClass> classes) {
    return com::guard([&] {
        Dl_info library{};
        dladdr(reinterpret_cast<const void*>(&enterInCatalogue), &library);
        com::enterClasses(library.dli_fname, classes);
    });
}

}

extern "C" {

HRESULT DllGetClassObject(const GUID& clsid, const GUID& iid, void** object) {
    if (!object) return com::fail(E_POINTER);
    *object = nullptr;
    for (const com::ComponentClass& offered : componentClasses())
        if (offered.clsid == clsid)
            return com::guard([&] { return com::make<ClassFactory>(offered)->QueryInterface(iid, object); });
    return com::fail(CLASS_E_CLASSNOTAVAILABLE);
}

HRESULT DllCanUnloadNow() { return com::moduleUseCount == 0 ? S_OK : S_FALSE; }
HRESULT DllRegisterServer() { return enterInCatalogue(componentClasses()); }
HRESULT DllUnregisterServer() { return enterInCatalogue({}); }
}
