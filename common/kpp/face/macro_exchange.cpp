#include "common/kpp/face/macro_exchange.h"

#include "common/model/lists.h"
#include "system/calls.h"

#include <algorithm>

namespace kpp {

Ref<IKvMacroContext> MacrosOf(IKvModule& module) {
    return com::get(module, &IKvModule::get_MacroMgr).as<IKvMacroContext>();
}

static bool has(IKvMacroContext& module, const CMacro& macro) {
    return module.HasMacro(Bstr(macro.GetHead().GetView()), Bstr(macro.GetBodyText().GetView())) == S_OK;
}

// The macros that the module's text leaves open. An "#ifndef" around a whole header leaves nothing open: there, the
// macro comes from that header. Nor do the macros of a language itself, which the text has too or, in the other one,
// never has.
static std::vector<const CMacro*> openMacros(IKvModule& included, const CMacroProcessor& macros) {
    const Ref<IKvMacroContext> module = MacrosOf(included);
    std::vector<const CMacro*> open;
    for (const Ref<IKvMacro>& name : itemsOf(com::get(*module, &IKvMacroContext::get_OpenNames))) {
        const CMacro* macro = macros.FindMacro(com::get(*name, &IKvMacro::get_Name));
        if (macro && !macro->definedIn.IsEmpty() && !has(*module, *macro)) open.push_back(macro);
    }
    return open;
}

bool ChangeMeaningOf(IKvModule& included, const CMacroProcessor& macros) {
    return !openMacros(included, macros).empty();
}

std::string UndefinedBy(IKvModule& included, const CMacroProcessor& macros) {
    std::string lines;
    for (const CMacro* macro : openMacros(included, macros))
        lines += text::format("#undef %s\n", macro->name.GetView());
    return lines;
}

void HandToBasicHeader(IKvModule& header, const CMacroProcessor& macros,
                       std::span<const Ref<IKvModule>> basicModulesBefore) {
    const Ref<IKvMacroContext> context = MacrosOf(header);
    for (const auto& entry : macros.GetMacros()) {
        const CMacro& macro = entry.value;
        if (macro.definedIn.IsEmpty()) continue;
        const bool isBasic = std::ranges::any_of(
            basicModulesBefore, [&](const Ref<IKvModule>& module) { return has(*MacrosOf(*module), macro); });
        const Bstr head(macro.GetHead().GetView()), body(macro.GetBodyText().GetView());
        com::check(isBasic ? context->AddMacro(head, body)
                           : context->AddForeignMacro(head, body, Bstr(macro.definedIn.GetView())));
    }
}

}
