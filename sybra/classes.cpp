#include "sybra/browser.h"

namespace {

constexpr com::ComponentClass classes[] = {
    {CLSID_KvBrowser, "Sybra.KvBrowser", 1, "KvBrowser Class", com::createObject<sybra::CKvBrowser>},
};

}

std::span<const com::ComponentClass> componentClasses() { return classes; }
