#include "common/orx/sys/tls_mgr.h"

#include "common/orx/err/error.h"
#include "common/orx/sl/singleton.h"

namespace orx::sys {

struct TlsMgr::Slots : ref::RefCount {
    sl::Array<Value> values;
};

TlsMgr::TlsMgr() : hasKey_(pthread_key_create(&key_, OnThreadDetach) == 0) {}

TlsMgr::~TlsMgr() {
    Slots* const slots = FindSlots();
    if (hasKey_.exchange(false)) pthread_key_delete(key_);
    if (slots) OnThreadDetach(slots);
}

TlsMgr::Value TlsMgr::GetSlotValue(size_t slot) const {
    const Slots* const slots = FindSlots();
    return slots && slot < slots->values.GetCount() ? slots->values[slot] : nullptr;
}

TlsMgr::Value TlsMgr::SetSlotValue(size_t slot, Value value) {
    Slots* const slots = value ? GetSlots() : FindSlots();
    if (!slots) return nullptr;
    if (slot >= slots->values.GetCount() && !(value && slots->values.SetCount(slot + 1))) return nullptr;
    return std::exchange(slots->values.Edit()[slot], std::move(value));
}

TlsMgr::Slots* TlsMgr::FindSlots() const { return hasKey_ ? static_cast<Slots*>(pthread_getspecific(key_)) : nullptr; }

TlsMgr::Slots* TlsMgr::GetSlots() {
    if (Slots* const slots = FindSlots(); slots || !hasKey_) return slots;
    Slots* const slots = ref::CreateBlock<Slots>(0);
    if (!slots || pthread_setspecific(key_, slots) == 0) return slots;
    slots->Release();
    err::SetResourceError();
    return nullptr;
}

void TlsMgr::OnThreadDetach(void* slots) { static_cast<Slots*>(slots)->Release(); }

TlsMgr& GetTlsMgr() { return sl::GetSingleton<TlsMgr>(); }

}
