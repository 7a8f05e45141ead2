#include "mofa/linking/copies.h"

#include "mofa/linking/relocation.h"
#include "mofa/model/dependencies.h"

#include <algorithm>
#include <map>

namespace mofa {

namespace {

class Copies {
public:
    Copies(Model& model, const CallGraph& calls)
        : model_(model), users_(calls.findUsers()), initialisation_(calls.initialisation()),
          functionCount_(Index(model.functions.size())), addressCount_(Index(model.addresses.size())) {}

    bool make() {
        for (Index function = 0; function < functionCount_; ++function)
            for (size_t user = 1; user < users_[function].size(); ++user)
                copies_[{function, users_[function][user]}] = {};
        if (copies_.empty()) return false;
        findParts();
        makeRoomForCode();
        for (auto& [key, copy] : copies_)
            append(key.first, copy);
        linkCalls();
        for (Index address = 0; address < addressCount_; ++address)
            shareReferences(address);
        for (ReadOnlyItem& item : model_.readOnlyItems)
            repeatReferences(item.references);
        for (TypeDescription& type : model_.types)
            repeatReferences(type.references);
        return true;
    }

private:
    // Of a function that is copied: its bytes, and the positions of what belongs to it.
    struct Parts {
        DWORD start = 0, size = 0;
        std::vector<Index> addresses, scopes, variables, lines;
    };
    struct Copy {
        Index function = none;
        DWORD distance = 0; // from the original's code
        Index firstAddress = none;
    };

    void findParts();
    void findCode();
    void findAddresses();
    Parts* partsOf(Index function);
    void makeRoomForCode() const;
    void append(Index original, Copy& copy);
    void linkCalls();
    template <class Use> void repeat(const MOFA_REFERENCE_ENTRY& reference, Use&& use) const;
    void shareReferences(Index address);
    void repeatReferences(References& references) const;

    // The user that the function itself serves; only what runs events has any.
    Index ownerOf(Index function) const {
        return function == none || users_[function].empty() ? none : users_[function][0];
    }
    const Copy* find(Index function, Index user) const {
        const auto copy = copies_.find({function, user});
        return copy == copies_.end() ? nullptr : &copy->second;
    }
    // The copy's own address for one of the original's; others are common.
    Index ownAddress(Index address, Index original, const Copy& copy) const {
        return homes_[address].function == original ? copy.firstAddress + homes_[address].position : address;
    }
    // What stands for it in the code that serves the user.
    Index functionFor(Index function, Index user) const {
        const Copy* copy = find(function, user);
        return copy ? copy->function : function;
    }
    Index addressFor(Index address, Index user) const {
        const Index function = homes_[address].function;
        const Copy* copy = function == none ? nullptr : find(function, user);
        return copy ? ownAddress(address, function, *copy) : address;
    }
    Index functionAt(DWORD codeAddress) const {
        const auto next = std::ranges::upper_bound(entries_, codeAddress, {}, &Entry::address);
        return next == entries_.begin() ? none : (next - 1)->function;
    }
    Index functionOf(const MOFA_REFERENCE_ENTRY& reference) const {
        return reference.m_Type == MOFA_REF_CODE ? functionAt(reference.m_dwReferencedFrom) : none;
    }

    struct Entry {
        DWORD address;
        Index function;
    };
    struct Home { // of an address: the copied function that it belongs to, and its position there
        Index function = none, position = 0;
    };

    Model& model_;
    const std::vector<std::vector<Index>> users_;
    const Index initialisation_, functionCount_, addressCount_;
    std::map<std::pair<Index, Index>, Copy> copies_; // by function and user
    std::map<Index, Parts> parts_;
    std::vector<Entry> entries_; // in the order of the code
    std::vector<Home> homes_;
};

void Copies::findParts() {
    for (const auto& [key, copy] : copies_)
        parts_[key.first];
    findCode();
    for (Index i = 0; i < model_.scopes.size(); ++i)
        if (Parts* parts = partsOf(model_.scopes[i].function)) parts->scopes.push_back(i);
    for (Index i = 0; i < model_.variables.size(); ++i) {
        const Index scope = model_.variables[i].scope;
        if (scope == none) continue;
        if (Parts* parts = partsOf(model_.scopes[scope].function)) parts->variables.push_back(i);
    }
    for (Index i = 0; i < model_.lines.size(); ++i)
        if (Parts* parts = partsOf(functionAt(model_.lines[i].address))) parts->lines.push_back(i);
    findAddresses();
}

// A function reaches to the next one.
void Copies::findCode() {
    const auto end = DWORD(model_.file->bytes(MOFA_SECTION_CODE).size());
    for (Index i = 0; i < model_.functions.size(); ++i) {
        const Address& entry = model_.addresses[model_.functions[i].address];
        if (entry.isDefined() && !entry.isInit() && entry.value < end) entries_.push_back({entry.value, i});
    }
    std::ranges::stable_sort(entries_, {}, &Entry::address);
    for (size_t i = 0; i < entries_.size(); ++i) {
        Parts* parts = partsOf(entries_[i].function);
        if (!parts) continue;
        parts->start = entries_[i].address;
        parts->size = (i + 1 < entries_.size() ? entries_[i + 1].address : end) - entries_[i].address;
    }
}

Copies::Parts* Copies::partsOf(Index function) {
    const auto parts = parts_.find(function);
    return parts == parts_.end() ? nullptr : &parts->second;
}

// Its variables, its labels, and the elements and members of both.
void Copies::findAddresses() {
    homes_.resize(addressCount_);
    for (const auto& [function, parts] : parts_)
        for (Index variable : parts.variables)
            if (!model_.variables[variable].isStatic()) homes_[model_.variables[variable].address].function = function;
    std::vector<Index> basesFirst;
    orderByBase(model_.addresses, basesFirst);
    for (Index i : basesFirst) {
        const Address& address = model_.addresses[i];
        Home& home = homes_[i];
        if (address.base != none)
            home.function = homes_[address.base].function;
        else if (address.isCode() && address.isDefined() && !address.isInit())
            home.function = functionAt(address.value);
        Parts* parts = partsOf(home.function);
        if (!parts) {
            home.function = none;
            continue;
        }
        home.position = Index(parts->addresses.size());
        parts->addresses.push_back(i);
    }
}

void Copies::makeRoomForCode() const {
    std::vector<uint8_t>& code = model_.file->bytes(MOFA_SECTION_CODE);
    uint64_t size = code.size();
    for (const auto& [key, copy] : copies_)
        size += parts_.at(key.first).size;
    checkCodeSize(model_, size, size - code.size());
    code.reserve(size);
}

void Copies::append(Index original, Copy& copy) {
    const Parts& parts = parts_.at(original);
    std::vector<uint8_t>& code = model_.file->bytes(MOFA_SECTION_CODE);
    copy = {Index(model_.functions.size()), DWORD(code.size()) - parts.start, Index(model_.addresses.size())};
    code.resize(code.size() + parts.size);
    std::copy_n(code.begin() + parts.start, parts.size, code.end() - parts.size);

    for (Index i : parts.addresses) {
        Address address = model_.addresses[i];
        address.references.clear();
        if (address.base != none)
            address.base = ownAddress(address.base, original, copy);
        else if (address.isCode())
            address.value += copy.distance;
        model_.addresses.push_back(std::move(address));
    }

    Function function = model_.functions[original];
    function.flags &= BYTE(~(MOFA_FUN_EVENT | MOFA_FUN_HTML));
    function.address = ownAddress(function.address, original, copy);
    model_.functions.push_back(std::move(function));

    std::map<Index, Index> scopes;
    for (Index i : parts.scopes) {
        scopes[i] = Index(model_.scopes.size());
        Scope scope = model_.scopes[i];
        scope.function = copy.function;
        scope.begin.address += copy.distance;
        scope.end.address += copy.distance;
        if (scope.parent != none) scope.parent = scopes.at(scope.parent);
        model_.scopes.push_back(scope);
    }
    for (Index i : parts.variables) {
        Variable variable = model_.variables[i];
        variable.scope = scopes.at(variable.scope);
        variable.address = ownAddress(variable.address, original, copy);
        model_.variables.push_back(variable);
    }
    for (Index i : parts.lines) {
        Line line = model_.lines[i];
        line.address += copy.distance;
        model_.lines.push_back(line);
    }
}

void Copies::linkCalls() {
    const auto call = [this](std::vector<Index>& callees, Index user) {
        for (Index& callee : callees)
            callee = functionFor(callee, user);
    };
    for (const auto& [key, copy] : copies_)
        call(model_.functions[copy.function].callees, key.second);
    for (Index i = 0; i < functionCount_; ++i)
        call(model_.functions[i].callees, ownerOf(i));
}

// A place in the code is there again in each copy of its function.
template <class Use> void Copies::repeat(const MOFA_REFERENCE_ENTRY& reference, Use&& use) const {
    const Index function = functionOf(reference);
    if (function == none) return;
    for (size_t i = 1; i < users_[function].size(); ++i) {
        const Index user = users_[function][i];
        MOFA_REFERENCE_ENTRY repeated = reference;
        shift(repeated, copies_.at({function, user}).distance);
        use(user, repeated);
    }
}

// What serves a user refers to that user's copies.
void Copies::shareReferences(Index address) {
    const References references = std::exchange(model_.addresses[address].references, {});
    const auto refer = [&](Index user, const MOFA_REFERENCE_ENTRY& reference) {
        model_.addresses[addressFor(address, user)].references.push_back(reference);
    };
    for (const MOFA_REFERENCE_ENTRY& reference : references) {
        refer(reference.m_Type == MOFA_REF_INIT ? initialisation_ : ownerOf(functionOf(reference)), reference);
        repeat(reference, refer);
    }
}

void Copies::repeatReferences(References& references) const {
    References repeated;
    for (const MOFA_REFERENCE_ENTRY& reference : references)
        repeat(reference, [&](Index, const MOFA_REFERENCE_ENTRY& copy) { repeated.push_back(copy); });
    references.insert(references.end(), repeated.begin(), repeated.end());
}

}

bool copySharedFunctions(Model& model, const CallGraph& calls) { return Copies(model, calls).make(); }

}
