#include "vexa/core/running/line_copies.h"

#include "common/model/lists.h"
#include "system/calls.h"
#include "vexa/core/core.h"

#include <algorithm>

namespace vexa {

static uint32_t addressOf(const Ref<IKvSrcAnchor>& end) { return uint32_t(com::get(*end, &IKvSrcAnchor::get_Address)); }

static Ref<IKvFunction> functionAt(IKvModule& program, uint32_t address) {
    Ref<IKvScope> scope =
        com::call(*com::get(program, &IKvModule::get_ScopeMgr), &IKvScopeMgr::FindScopeByAddress, address);
    while (scope && com::get(*scope, &IKvScope::get_Level) > 1)
        scope = com::get(*scope, &IKvScope::get_Parent);
    return scope ? com::get(*scope, &IKvScope::get_Function) : nullptr;
}

// The first instruction of the line in the function's code, or null.
static const uint32_t* findLine(const ProgramDatabase& database, const CodeLine& line, IKvFunction& function) {
    const Ref<IKvScope> body = com::get(function, &IKvFunction::get_Scope);
    if (!body) return nullptr;
    const std::vector<uint32_t>& all = database.lineAddresses();
    const auto begin = std::ranges::lower_bound(all, addressOf(com::get(*body, &IKvScope::get_Begin)));
    const auto end = std::ranges::lower_bound(all, addressOf(com::get(*body, &IKvScope::get_End)));
    const auto found = std::find_if(begin, std::max(begin, end), [&](uint32_t address) {
        const auto code = database.lineAt(address);
        return code && code->line == line.line && code->path == line.path;
    });
    return found < end ? &*found : nullptr;
}

static std::vector<uint32_t> copiesOf(const ProgramDatabase& database, const CodeLine& line) {
    const Ref<IKvFunction> function = functionAt(*database.module(), line.address);
    if (!function) return {};
    std::vector<uint32_t> copies;
    const std::string name = com::get(*function, &IKvFunction::get_Name);
    const Ref<IKvFunctionMgr> functions = com::get(*database.module(), &IKvModule::get_FunctionMgr);
    for (const Ref<IKvFunction>& other : itemsOf(com::get(*functions, &IKvFunctionMgr::get_FunctionList)))
        if (other != function && com::get(*other, &IKvFunction::get_Name) == name)
            if (const uint32_t* copy = findLine(database, line, *other)) copies.push_back(*copy);
    return copies;
}

std::vector<uint32_t> breakpointAddresses(const Core& core, std::optional<uint32_t> cursor) {
    const std::set<uint32_t>& chosen = core.breakpoints.addresses();
    std::vector<uint32_t> addresses(chosen.begin(), chosen.end());
    if (!core.database || !core.project) return addresses;
    const size_t limit = core.project->maxCodeBreakpoints();
    std::vector<uint32_t> stops = addresses;
    if (cursor) stops.insert(stops.begin(), *cursor);
    for (const uint32_t stop : stops) {
        if (addresses.size() >= limit) break;
        const auto line = core.database.lineAt(stop);
        if (!line || line->address != stop) continue;
        for (const uint32_t copy : copiesOf(core.database, *line))
            if (addresses.size() < limit && std::ranges::find(addresses, copy) == addresses.end())
                addresses.push_back(copy);
    }
    return addresses;
}

uint32_t addressInThisCopy(const Core& core, const CodeLine& line) {
    if (core.session.state() != State::stopped) return line.address;
    IKvModule& program = *core.database.module();
    const Ref<IKvFunction> function = functionAt(program, core.session.machine().m_Registers[registerPc]);
    if (!function || function == functionAt(program, line.address)) return line.address;
    const uint32_t* here = findLine(core.database, line, *function);
    return here ? *here : line.address;
}

}
