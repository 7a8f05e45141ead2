#include "mofa/file_base.h"

std::span<const com::ComponentClass> componentClasses() {
    static const com::ComponentClass classes[] = {
        {CLSID_MofaFileBase, "Mofa.MofaFileBase", 1, "MofaFileBase Class", com::createObject<CMofaFileBase>},
    };
    return classes;
}
