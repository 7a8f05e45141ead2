#pragma once
// Numbered slots in which each thread has a value of its own. A thread's values are released when it ends.

#include "common/orx/ref/ref_count.h"

#include <pthread.h>

namespace orx::sys {

class TlsMgr {
public:
    using Value = ref::StrongRef<void>;

    TlsMgr();
    ~TlsMgr(); // releases the calling thread's values; threads that end later keep theirs
    TlsMgr(const TlsMgr&) = delete;
    TlsMgr& operator=(const TlsMgr&) = delete;

    size_t CreateSlot() { return slotCount_++; }
    Value GetSlotValue(size_t slot) const;
    Value SetSlotValue(size_t slot, Value value); // gives the value that was there

private:
    struct Slots;
    Slots* FindSlots() const;
    Slots* GetSlots();
    static void OnThreadDetach(void* slots);

    pthread_key_t key_;
    std::atomic<bool> hasKey_;
    std::atomic<size_t> slotCount_ = 0;
};

TlsMgr& GetTlsMgr();

}
