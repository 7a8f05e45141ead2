#include "basko/formatter.h"
#include "basko/parser/parser.h"
#include "basko/watch_compiler.h"
#include "interfaces/basko.h"

namespace {

constexpr com::ComponentClass classes[] = {
    {CLSID_KvBasicLangFormatter, "basko.KvBasicLangFormatter", 1, "KvBasicLangFormatter Class",
     com::createObject<kb::CFormatter>},
    {CLSID_KvBasicParser, "basko.KvBasicParser", 1, "KvBasicParser Class", com::createObject<kb::CParser>},
    {CLSID_KvBasicWatchCompiler, "", 1, "KvBasicWatchCompiler Class", com::createObject<kb::CWatchCompiler>},
};

}

std::span<const com::ComponentClass> componentClasses() { return classes; }
