#pragma once
// The global names of a project: which modules declare each, and how many use it.

#include "modra/linking/linked_project.h"

#include <map>
#include <memory>
#include <unordered_map>

namespace modra {

class CKvLinkSlot {
public:
    // A member, such as the property of `ser.baudrate`.
    struct Member {
        Ref<IKvSrcItem> item; // that of the newest use
        uint32_t useCount = 0;
    };

    explicit CKvLinkSlot(TextView name) : name(name) {}

    const std::u16string name;
    std::vector<const CKvDecl*> decls; // the first stands for all
    std::map<std::u16string, Member, std::less<>> members;
    uint32_t useCount = 0;
    SrcItem* linkedItem = nullptr; // in the state that was linked last

    void add(const CKvDecl& decl);
    // Tells the items whether another module uses them, and forgets the members that none does.
    void markUsage();
    bool isNeeded() const { return !decls.empty() || useCount > 0 || !members.empty(); }
};

// What a module has brought into the table, so that just that is taken out again.
struct Contribution {
    std::vector<std::pair<CKvLinkSlot*, const CKvDecl*>> decls;
    std::vector<uint32_t*> useCounts;
};

// The modules must live as long as they are in the table.
class LinkTable {
public:
    void add(const CKvModule& module, Contribution& contribution);
    void remove(const Contribution& contribution);
    void clear();

    void link(LinkedProject& project);
    // What `link` has listed under the name, or null.
    SrcItem* find(TextView name) const;

private:
    CKvLinkSlot& slotOf(TextView name);
    uint32_t& useCountOf(SrcItem& item);
    void linkCalls(CKvFunction& caller) const;

    std::vector<std::unique_ptr<CKvLinkSlot>> slots_; // in the order in which the names were first met
    std::unordered_map<TextView, CKvLinkSlot*> byName_;
};

}
