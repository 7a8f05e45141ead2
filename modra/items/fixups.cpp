#include "modra/items/fixups.h"

#include "system/object.h"

namespace modra {

namespace {

class CKvFixup final : public com::Object<IKvFixup> {
public:
    explicit CKvFixup(Fixup fixup) : fixup_(fixup) {}

    HRESULT get_Kind(EKvFixup* result) override { return returnValue(fixup_.kind, result); }
    HRESULT get_Address(ULONG_PTR* result) override { return returnValue(fixup_.offset, result); }

private:
    const Fixup fixup_;
};

class CKvFixupList final : public com::Object<IKvFixupList> {
public:
    CKvFixupList(Owner& owner, const FixupList& fixups) : owner_(&owner.counted()), fixups_(fixups) {}

    HRESULT get_Count(ULONG_PTR* result) override { return returnValue(fixups_.size(), result); }
    HRESULT get_IsEmpty(VARIANT_BOOL* result) override { return returnValue(variantBool(fixups_.empty()), result); }
    HRESULT get_Item(ULONG_PTR index, IKvFixup** result) override {
        const HRESULT given = giveAt(index, result);
        return index < fixups_.size() ? given : com::fail(E_INVALIDARG);
    }
    HRESULT get_Head(IKvFixup** result) override { return giveAt(0, result); }
    HRESULT get_Tail(IKvFixup** result) override { return giveAt(size_t(fixups_.size()) - 1, result); }

private:
    HRESULT giveAt(size_t index, IKvFixup** result) const {
        return index < fixups_.size() ? giveFixup(fixups_[index], result) : returnObject<IKvFixup>(nullptr, result);
    }

    const Ref<IUnknown> owner_;
    const FixupList& fixups_;
};

}

HRESULT giveFixup(Fixup fixup, IKvFixup** result) { return giveNew<CKvFixup>(result, fixup); }

HRESULT giveFixups(Owner& owner, const FixupList& fixups, IKvFixupList** result) {
    return giveNew<CKvFixupList>(result, owner, fixups);
}

}
