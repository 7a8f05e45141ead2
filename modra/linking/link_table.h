#pragma once
// The global items of a project: which modules declare each, and how many use it.

#include "modra/linking/linked_project.h"
#include "system/text.h"

#include <functional>
#include <map>
#include <memory>
#include <unordered_map>

namespace modra {

// What the linker and the compilers take for one thing. Public variables and functions are joined by their names,
// without regard to case; what is static, and a constant, belongs to the file that declares it.
class CKvLinkSlot {
public:
    // A member, such as the property of `ser.baudrate`.
    struct Member {
        Ref<IKvSrcItem> item; // that of the newest use
        uint32_t useCount = 0;
    };

    explicit CKvLinkSlot(const SrcItem& item);

    const std::u16string name;
    const EKvSrcItem kind;
    const std::u16string file; // empty when it belongs to none
    std::vector<const CKvDecl*> decls;
    std::map<std::u16string, Member, std::less<>> members;
    uint32_t useCount = 0;
    SrcItem* linkedItem = nullptr; // in the state that was linked last

    bool covers(const SrcItem& item) const;
    void add(const CKvDecl& decl);
    // The declaration that stands for all, or null.
    const CKvDecl* leader(const std::function<bool(const CKvModule&)>& isExcluded) const;
    // How well the name fits: 0 when it is not this one's.
    int fitness(TextView text) const;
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

    void link(LinkedProject& project, const std::function<bool(const CKvModule&)>& isExcluded);
    // What `link` has listed for the item, or under the name; or null.
    SrcItem* find(const SrcItem& item) const;
    SrcItem* find(TextView name) const;

private:
    struct AnyCase {
        size_t operator()(TextView name) const { return Name(name).hash(); }
        bool operator()(TextView a, TextView b) const { return text::sameName(a, b); }
    };

    CKvLinkSlot* knownSlotOf(const SrcItem& item) const;
    CKvLinkSlot& slotOf(const SrcItem& item);
    uint32_t& useCountOf(SrcItem& item);
    void linkCalls(CKvFunction& caller) const;

    std::vector<std::unique_ptr<CKvLinkSlot>> slots_; // in the order in which the items were first met
    std::unordered_multimap<TextView, CKvLinkSlot*, AnyCase, AnyCase> byName_;
};

}
