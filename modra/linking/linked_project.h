#pragma once
// One linked state of a project. It holds all its modules, and never changes once it is handed out.

#include "modra/items/function.h"
#include "modra/module/module.h"

namespace modra {

// The list and the link functions are its parts: callers and callees form circles, so they can't count each other.
class LinkedProject final : public com::Object<IUnknown>, public Owner {
public:
    explicit LinkedProject(std::vector<Ref<CKvModule>> modules)
        : Owner(static_cast<IUnknown&>(*this), nullptr), items(*this), modules_(std::move(modules)) {}

    List<IKvSrcItemList, SrcItem> items; // one for each global name

    // Lists the item, or for a function a copy that can have callers from all modules.
    SrcItem& add(SrcItem& item);
    // EKvSearch; a limit of 0 is none.
    std::vector<Ref<IKvSrcItem>> search(TextView text, LONG flags, size_t limit) const;

private:
    const std::vector<Ref<CKvModule>> modules_;
};

}
