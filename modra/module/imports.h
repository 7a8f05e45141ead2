#pragma once
// A module's ties to others: those that it keeps alive, and those in which it looks names up.

#include "modra/parts/list.h"

#include <vector>

namespace modra {

class CKvDecl;

class Imports {
public:
    explicit Imports(Owner& owner);
    ~Imports();

    List<IKvModuleList, CKvModule> list;

    // Until this module goes. False for the module itself and for one that holds it: there is never a circle.
    bool hold(CKvModule& other);
    // Changes nothing when the other can't be held.
    void add(CKvModule& other);
    // What is held stays so.
    void clear();
    // Searches the global scopes of the imported modules and of theirs, depth first and each once.
    CKvDecl* findDecl(const Name& name) const;

private:
    // The order of that search. It is laid down as modules are added, and holds while their own imports stay the same.
    struct SearchOrder {
        struct Step {
            const CKvModule* module;
            uint32_t changes; // of its imports at the time
        };
        Sequence<Step> steps;
        PointerSet<CKvModule> members;

        void add(Arena& memory, const CKvModule& module);
    };

    bool reaches(const CKvModule& module) const;
    CKvDecl* findDeclInFreshOrder(const Name& name) const;

    std::vector<Ref<CKvModule>> held_;
    PointerSet<CKvModule> isHeld_;
    SearchOrder order_;
    uint32_t changes_ = 0;
};

}
