#pragma once
// Answers questions about finished tables: which entry has a name or address, and which entries belong together.

#include "mofa/model/name_index.h"

namespace mofa {

class Lookup {
public:
    explicit Lookup(const Model& model);

    // The innermost scope around a code address.
    Index scopeAt(LONG codeAddress) const;
    // The variable that code at an address sees under a name, or at a data address: locals hide globals.
    Index variableByName(LONG codeAddress, Name name) const;
    Index variableByAddress(LONG codeAddress, LONG address) const;
    Index variableInScope(Index scope, Name name) const;
    Index variableInScope(Index scope, LONG address) const;
    // The line whose code starts at or before an address.
    Index lineAt(LONG codeAddress) const;
    // The first line with code from a source line on, or the file's last one.
    Index lineFrom(Name file, LONG line) const;

    using NumberIndex = std::unordered_map<DWORD, Index>;
    static Index find(const NumberIndex& index, LONG number) {
        auto found = index.find(DWORD(number));
        return found == index.end() ? none : found->second;
    }
    NumberIndex codeAddresses, functionEntries, syscallNumbers;
    NameIndex functions, objects, syscalls, types;

    std::vector<std::vector<Index>> childAddresses; // by address
    std::vector<std::vector<Index>> scopeVariables; // by scope
    std::vector<std::vector<Index>> locals;         // by function
    std::vector<std::vector<Index>> callers;        // by function

private:
    template <class Key> Index visibleVariable(LONG codeAddress, Key key) const;

    const Model& model_;
    std::vector<LONG> latestBegins_; // of the scopes up to each one: sorted, whatever a file holds
    NameIndex globalNames_;
    NumberIndex globalAddresses_;
};

}
