#include "mofa/model/lookup.h"

#include <algorithm>

namespace mofa {

Lookup::Lookup(const Model& model)
    : childAddresses(model.addresses.size()), scopeVariables(model.scopes.size()), locals(model.functions.size()),
      callers(model.functions.size()), model_(model) {
    for (Index i = 0; i < model.addresses.size(); ++i) {
        const Address& address = model.addresses[i];
        if (address.base != none) childAddresses[address.base].push_back(i);
        if (address.isDefined() && address.isCode() && !address.isInit()) codeAddresses[address.value] = i;
    }
    for (Index i = 0; i < model.functions.size(); ++i) {
        const Function& function = model.functions[i];
        functions[function.name] = i;
        const Address& entry = model.addresses[function.address];
        if (entry.isDefined()) functionEntries[entry.value] = i;
        for (Index callee : function.callees)
            callers[callee].push_back(i);
    }
    for (Index i = 0; i < model.variables.size(); ++i) {
        const Variable& variable = model.variables[i];
        if (variable.scope == none) {
            globalNames_[variable.name] = i;
            globalAddresses_[model.addresses[variable.address].value] = i;
            continue;
        }
        scopeVariables[variable.scope].push_back(i);
        if (!variable.isStatic()) locals[model.scopes[variable.scope].function].push_back(i);
    }
    for (const Scope& scope : model.scopes)
        latestBegins_.push_back(std::max(LONG(scope.begin.address), latestBegins_.empty() ? 0 : latestBegins_.back()));
    for (Index i = 0; i < model.objects.size(); ++i)
        objects[model.objects[i].name] = i;
    for (Index i = 0; i < model.types.size(); ++i)
        types[model.types[i].name] = i;
    for (Index i = 0; i < model.syscalls.size(); ++i) {
        syscalls[model.syscalls[i].name] = i;
        syscallNumbers[model.syscalls[i].number] = i;
    }
}

Index Lookup::scopeAt(LONG codeAddress) const {
    const auto begun = Index(std::ranges::upper_bound(latestBegins_, codeAddress) - latestBegins_.begin());
    Index innermost = begun ? begun - 1 : none;
    while (innermost != none && LONG(model_.scopes[innermost].end.address) <= codeAddress)
        innermost = model_.scopes[innermost].parent;
    return innermost;
}

Index Lookup::variableByName(LONG codeAddress, Name name) const {
    Index local = visibleVariable(codeAddress, name);
    return local != none ? local : mofa::find(globalNames_, name);
}

Index Lookup::variableByAddress(LONG codeAddress, LONG address) const {
    Index local = visibleVariable(codeAddress, address);
    return local != none ? local : find(globalAddresses_, address);
}

template <class Key> Index Lookup::visibleVariable(LONG codeAddress, Key key) const {
    for (Index scope = scopeAt(codeAddress); scope != none; scope = model_.scopes[scope].parent)
        if (Index found = variableInScope(scope, key); found != none) return found;
    return none;
}

// Of several variables the last one counts, as in the other indexes.
Index Lookup::variableInScope(Index scope, Name name) const {
    const std::vector<Index>& variables = scopeVariables[scope];
    for (auto index = variables.rbegin(); index != variables.rend(); ++index)
        if (text::sameName(model_.variables[*index].name, name)) return *index;
    return none;
}

Index Lookup::variableInScope(Index scope, LONG address) const {
    const std::vector<Index>& variables = scopeVariables[scope];
    for (auto index = variables.rbegin(); index != variables.rend(); ++index)
        if (LONG(model_.addresses[model_.variables[*index].address].value) == address) return *index;
    return none;
}

Index Lookup::lineAt(LONG codeAddress) const {
    Index found = none;
    for (Index i = 0; i < model_.lines.size() && LONG(model_.lines[i].address) <= codeAddress; ++i)
        found = i;
    return found;
}

Index Lookup::lineFrom(Name file, LONG line) const {
    Index found = none;
    for (Index i = 0; i < model_.lines.size(); ++i) {
        if (!text::sameName(model_.sourceFiles[model_.lines[i].file], file)) continue;
        found = i;
        if (LONG(model_.lines[i].line) >= line) break;
    }
    return found;
}

}
