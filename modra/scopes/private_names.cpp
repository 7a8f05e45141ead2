#include "modra/scopes/private_names.h"

#include "common/model/methods.h"
#include "modra/items/addresses.h"
#include "modra/items/function_manager.h"
#include "modra/module/module.h"
#include "modra/scopes/scope_manager.h"
#include "modra/types/type.h"

#include <map>
#include <set>
#include <vector>

namespace modra {

static bool isPrivate(const SrcItem& item) {
    if (const auto* variable = item.as<CKvVariable>()) return variable->isStatic;
    const auto* function = item.as<CKvFunction>();
    return function && function->isStatic;
}

void PrivateNames::Stretch::include(uint32_t address) { include({address, address + 1}); }
void PrivateNames::Stretch::include(const Stretch& other) {
    begin = std::min(begin, other.begin);
    end = std::max(end, other.end);
}

// The linker puts the code of one object file behind that of the other. So two places surely belong to one file when
// both use the same private item, or when a source that is no header has both; and then so does all between them.
class PrivateNames::Reader {
public:
    explicit Reader(CKvModule& program) : program_(program) {}

    void read(Sequence<Home>& homes) {
        const std::vector<Use> items = privateItems();
        const auto hasNamesake = [&](const Use& use) {
            size_t count = 0;
            program_.scopes.global()->forEachHere({use.item->name.view(), Case::ignored}, [&](CKvDecl&) { ++count; });
            return count > 1;
        };
        if (std::ranges::none_of(items, hasNamesake)) return;

        for (const Use& use : items)
            stretches_.push_back(use.code);
        addFunctions();
        join();
        for (const Use& use : items)
            homes.add(program_.memory(), {use.item, use.code.isEmpty() ? nowhere : around(use.code)});
        std::ranges::sort(homes, std::less(), &Home::item);
    }

private:
    struct Use {
        const SrcItem* item;
        Stretch code; // from the first to the last place that refers to it
    };

    static void include(Stretch& code, const CKvAddress& address) {
        for (const Fixup& fixup : address.fixups)
            if (fixup.kind == EKvFixup_Code) code.include(fixup.offset);
    }

    static Stretch bodyOf(const CKvFunction& function) {
        if (!function.scope) return nowhere;
        return {function.scope->begin.address, function.scope->end.address};
    }

    std::vector<Use> privateItems() const {
        std::vector<Use> items;
        for (const CKvFunction* function : program_.functions.list) {
            if (!function->isStatic || !function->address) continue;
            Use use{function, bodyOf(*function)};
            include(use.code, *function->address);
            items.push_back(use);
        }
        std::vector<const CKvAddress*> memory;
        for (const CKvVariable* variable : program_.variables.list) {
            if (!variable->isStatic || variable->scope != program_.scopes.global() || !variable->hasPlace()) continue;
            if (memory.empty()) memory = addressesOfData();
            items.push_back({variable, usesOf(*variable, memory)});
        }
        return items;
    }

    std::vector<const CKvAddress*> addressesOfData() const {
        std::vector<const CKvAddress*> memory;
        for (const CKvAddress* address : program_.addresses.list)
            if (address->kind == EKvAddress_Data && !address->fixups.empty()) memory.push_back(address);
        std::ranges::sort(memory, {}, &CKvAddress::value);
        return memory;
    }

    // Its elements and members have addresses of their own.
    static Stretch usesOf(const CKvVariable& variable, const std::vector<const CKvAddress*>& memory) {
        Stretch code = nowhere;
        const uint64_t begin = variable.address->value;
        const uint64_t end = begin + std::max<uint64_t>(variable.type ? variable.type->size : 0, 1);
        for (auto next = std::ranges::lower_bound(memory, begin, {}, &CKvAddress::value);
             next != memory.end() && (*next)->value < end; ++next)
            include(code, **next);
        return code;
    }

    // A header whose functions are there more than once belongs to several object files, any other source to one.
    void addFunctions() {
        struct Source {
            Stretch code = nowhere;
            std::set<std::pair<LONG, LONG>> functions = {};
            bool isShared = false;
        };
        std::map<TextView, Source> sources;
        for (const CKvFunction* function : program_.functions.list) {
            const Stretch body = bodyOf(*function);
            if (body.isEmpty()) continue;
            stretches_.push_back(body);
            const Position& begin = function->scope->begin.position;
            Source& source = sources[begin.path()];
            source.code.include(body);
            source.isShared |= !source.functions.emplace(begin.line(), begin.col()).second;
        }
        for (const auto& [path, source] : sources)
            if (!source.isShared) stretches_.push_back(source.code);
    }

    void join() {
        std::erase_if(stretches_, [](const Stretch& stretch) { return stretch.isEmpty(); });
        std::ranges::sort(stretches_, {}, &Stretch::begin);
        std::vector<Stretch> joined;
        for (const Stretch& stretch : stretches_) {
            if (!joined.empty() && stretch.begin < joined.back().end)
                joined.back().include(stretch);
            else
                joined.push_back(stretch);
        }
        stretches_ = std::move(joined);
    }

    // Each use is within one of the joined ones.
    const Stretch& around(const Stretch& code) const {
        return *std::prev(std::ranges::upper_bound(stretches_, code.begin, {}, &Stretch::begin));
    }

    CKvModule& program_;
    std::vector<Stretch> stretches_;
};

void PrivateNames::read(CKvModule& program) { Reader(program).read(homes_); }

void PrivateNames::clear() { homes_.clear(); }

CKvDecl* PrivateNames::choose(const CKvModule& program, const Name& name, uint32_t address) const {
    const auto isOwn = [&](const CKvDecl& decl) {
        const Home* home = std::ranges::lower_bound(homes_, &decl.item, std::less(), &Home::item);
        return home != homes_.end() && home->item == &decl.item && home->code.contains(address);
    };
    CKvDecl *own = nullptr, *shared = nullptr, *foreign = nullptr;
    size_t foreignCount = 0;
    const CKvScope& names = *program.scopes.global();
    names.forEachHere(name, [&](CKvDecl& decl) {
        if (!isPrivate(decl.item)) {
            if (!shared) shared = &decl;
        } else if (isOwn(decl)) {
            own = &decl;
        } else {
            foreign = &decl;
            ++foreignCount;
        }
    });
    if (own || shared || !foreign) return own ? own : shared;

    // The linker joins public names without regard to case.
    names.forEachHere({foreign->item.name.view(), Case::ignored}, [&](CKvDecl& decl) {
        if (!shared && !isPrivate(decl.item)) shared = &decl;
    });
    if (!shared && foreignCount > 1)
        ThrowError(errors::invalidData,
                   "several files have a '%S' of their own, but not the one where the program stands",
                   foreign->item.name.view());
    return shared ? shared : foreign;
}

}
