#include "celko/formatter.h"
#include "celko/parser/parser.h"
#include "celko/watch_compiler.h"
#include "interfaces/celko.h"

namespace {

constexpr com::ComponentClass classes[] = {
    {CLSID_KvCLangFormatter, "celko.KvCLangFormatter", 1, "KvCLangFormatter Class", com::createObject<kc::CFormatter>},
    {CLSID_KvCParser, "", 1, "KvCParser Class", com::createObject<kc::CParser>},
    {CLSID_KvCWatchCompiler, "", 1, "KvCWatchCompiler Class", com::createObject<kc::CWatchCompiler>},
};

}

std::span<const com::ComponentClass> componentClasses() { return classes; }
