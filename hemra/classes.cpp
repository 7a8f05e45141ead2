#include "hemra/parser.h"
#include "interfaces/hemra.h"

namespace {

constexpr com::ComponentClass classes[] = {
    {CLSID_KvHtmlParser, "Hemra.KvHtmlParser", 1, "KvHtmlParser Class", com::createObject<hemra::CParser>},
};

}

std::span<const com::ComponentClass> componentClasses() { return classes; }
