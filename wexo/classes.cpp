#include "wexo/watch.h"

namespace {

constexpr com::ComponentClass classes[] = {
    {CLSID_KvWatch, "", 1, "KvWatch Class", com::createObject<wexo::CKvWatch>},
};

}

std::span<const com::ComponentClass> componentClasses() { return classes; }
