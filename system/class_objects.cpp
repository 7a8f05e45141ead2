// Creation by class identifier and ProgID: finds the component library, loads it and keeps its class objects.

#include "system/class_catalogue.h"
#include "system/errors.h"
#include "system/files.h"
#include "system/path.h"
#include "system/text.h"

#include <dlfcn.h>
#include <map>
#include <mutex>

namespace com {

namespace {

// Never destroyed: objects may still be created while the process ends.
struct ClassObjects {
    std::mutex mutex;
    std::map<GUID, Ref<IClassFactory>> factories;
};
ClassObjects& classObjects() {
    static auto* objects = new ClassObjects;
    return *objects;
}

HRESULT loadClassObject(const ClassEntry& entry, Ref<IClassFactory>& factory) {
    std::string path = path::join(files::programFolder(), entry.library);
    void* library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library) return fail(HRESULT_FROM_WIN32(errors::moduleNotFound));
    using GetClassObject = HRESULT(const GUID& clsid, const GUID& iid, void** object);
    auto* getClassObject = reinterpret_cast<GetClassObject*>(dlsym(library, "DllGetClassObject"));
    if (!getClassObject) return fail(HRESULT_FROM_WIN32(errors::procedureNotFound));
    void* object = nullptr;
    HRESULT result = getClassObject(entry.clsid, IClassFactory::iid, &object);
    factory = Ref<IClassFactory>::adopt(static_cast<IClassFactory*>(object));
    return result;
}

// "Mofa.MofaFile" and "Mofa.MofaFile.1" name version 1.
bool isNamed(const ClassEntry& entry, std::string_view progId) {
    if (entry.progId.empty()) return false;
    return text::sameName(entry.progId, progId) ||
           text::sameName(entry.progId + "." + std::to_string(entry.version), progId);
}

}

HRESULT getClassObject(const GUID& clsid, Ref<IClassFactory>& factory) {
    return guard([&] {
        ClassObjects& objects = classObjects();
        {
            std::lock_guard lock(objects.mutex);
            if (auto known = objects.factories.find(clsid); known != objects.factories.end()) {
                factory = known->second;
                return S_OK;
            }
        }
        for (const ClassEntry& entry : readCatalogue()) {
            if (entry.clsid != clsid) continue;
            // Loading runs the library's own start-up code, which may create objects itself: no lock is held.
            HRESULT result = loadClassObject(entry, factory);
            if (FAILED(result)) return result;
            std::lock_guard lock(objects.mutex);
            factory = objects.factories.emplace(clsid, factory).first->second;
            return S_OK;
        }
        return fail(REGDB_E_CLASSNOTREG);
    });
}

HRESULT classOfProgId(std::u16string_view progId, GUID& clsid) {
    return guard([&] {
        std::string name = text::narrow(progId);
        for (const ClassEntry& entry : readCatalogue()) {
            if (!isNamed(entry, name)) continue;
            clsid = entry.clsid;
            return S_OK;
        }
        return fail(CO_E_CLASSSTRING);
    });
}

HRESULT createInstance(const GUID& clsid, IUnknown* outer, const GUID& iid, void** object) {
    if (!object) return fail(E_POINTER);
    *object = nullptr;
    Ref<IClassFactory> factory;
    HRESULT result = getClassObject(clsid, factory);
    return SUCCEEDED(result) ? factory->CreateInstance(outer, iid, object) : result;
}

}
