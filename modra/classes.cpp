#include "modra/disassembler/disassembler.h"
#include "modra/linking/super_module.h"
#include "modra/module/module.h"
#include "modra/storage/object_file.h"

std::span<const com::ComponentClass> componentClasses() {
    static const com::ComponentClass classes[] = {
        {CLSID_KvModule, "modra.KvModule", 1, "KvModule Class", com::createObject<modra::CKvModule>},
        {CLSID_KvSuperModule, "modra.KvSuperModule", 1, "KvSuperModule Class",
         com::createObject<modra::CKvSuperModule>},
        {CLSID_KvObjFile, "modra.KvObjFile", 1, "KvObjFile Class", com::createObject<modra::CKvObjFile>},
        {CLSID_KvDasm, "modra.KvDasm", 1, "KvDasm Class", com::createObject<modra::CKvDasm>},
    };
    return classes;
}
