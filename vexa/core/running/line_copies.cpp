#include "vexa/core/running/line_copies.h"

#include "system/calls.h"
#include "vexa/core/core.h"

#include <algorithm>

namespace vexa {

Ref<IKvFunction> functionAt(const ProgramDatabase& database, uint32_t address) {
    Ref<IKvScope> scope =
        com::call(*com::get(*database.module(), &IKvModule::get_ScopeMgr), &IKvScopeMgr::FindScopeByAddress, address);
    while (scope && com::get(*scope, &IKvScope::get_Level) > 1)
        scope = com::get(*scope, &IKvScope::get_Parent);
    return scope ? com::get(*scope, &IKvScope::get_Function) : nullptr;
}

std::vector<LineCopy> copiesOf(const ProgramDatabase& database, uint32_t address) {
    const auto line = database.lineAt(address);
    if (!line || line->address != address) return {{address, functionAt(database, address)}};
    std::vector<LineCopy> copies;
    for (const uint32_t start : database.addressesOf(*line)) {
        const Ref<IKvFunction> function = functionAt(database, start);
        if (std::ranges::find(copies, function, &LineCopy::function) == copies.end())
            copies.push_back({start, function});
    }
    return copies;
}

uint32_t addressInThisCopy(const Core& core, const CodeLine& line) {
    if (core.session.state() != State::stopped) return line.address;
    const std::vector<LineCopy> copies = copiesOf(core.database, line.address);
    const auto here = std::ranges::find(
        copies, functionAt(core.database, core.session.machine().m_Registers[registerPc]), &LineCopy::function);
    return here != copies.end() ? here->address : line.address;
}

}
