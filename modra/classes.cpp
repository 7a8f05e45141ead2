#include "modra/linking/super_module.h"
#include "modra/module/module.h"

std::span<const com::ComponentClass> componentClasses() {
    static const com::ComponentClass classes[] = {
        {CLSID_KvModule, "modra.KvModule", 1, "KvModule Class", com::createObject<modra::CKvModule>},
        {CLSID_KvSuperModule, "modra.KvSuperModule", 1, "KvSuperModule Class",
         com::createObject<modra::CKvSuperModule>},
    };
    return classes;
}
