#include "modra/module/module.h"

std::span<const com::ComponentClass> componentClasses() {
    static const com::ComponentClass classes[] = {
        {CLSID_KvModule, "modra.KvModule", 1, "KvModule Class", com::createObject<modra::CKvModule>},
    };
    return classes;
}
