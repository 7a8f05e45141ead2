#pragma once
// How the macros of an including text and those of an included module meet.

#include "common/kpp/macros.h"
#include "interfaces/modra.h"

#include <span>

namespace kpp {

Ref<IKvMacroContext> MacrosOf(IKvModule& module);

// Whether the module's text would mean something else with these macros.
bool ChangeMeaningOf(IKvModule& included, const CMacroProcessor& macros);

// "#undef" lines for what the module's text has taken back.
std::string UndefinedBy(IKvModule& included, const CMacroProcessor& macros);

// A BASIC header in C sees all macros before it. Those of the BASIC modules before it are its own kind, unless C has
// changed them.
void HandToBasicHeader(IKvModule& header, const CMacroProcessor& macros,
                       std::span<const Ref<IKvModule>> basicModulesBefore);

}
