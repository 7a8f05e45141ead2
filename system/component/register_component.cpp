// register_component LIBRARY: enters a component library's classes in the catalogue.

#include "system/com.h"

#include <cstdio>
#include <dlfcn.h>

int main(int count, char** arguments) {
    if (count != 2) {
        std::fprintf(stderr, "usage: register_component LIBRARY\n");
        return 2;
    }
    void* library = dlopen(arguments[1], RTLD_NOW | RTLD_LOCAL);
    void* entry = library ? dlsym(library, "DllRegisterServer") : nullptr;
    if (!entry) {
        std::fprintf(stderr, "%s\n", dlerror());
        return 1;
    }
    try {
        com::check(reinterpret_cast<HRESULT (*)()>(entry)());
    } catch (const com::ComError& error) {
        std::fprintf(stderr, "%s: %s\n", arguments[1], error.what());
        return 1;
    }
}
