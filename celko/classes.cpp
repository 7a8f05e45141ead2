#include "celko/formatter.h"
#include "interfaces/celko.h"

namespace {

constexpr com::ComponentClass classes[] = {
    {CLSID_KvCLangFormatter, "celko.KvCLangFormatter", 1, "KvCLangFormatter Class", com::createObject<kc::CFormatter>},
};

}

std::span<const com::ComponentClass> componentClasses() { return classes; }
