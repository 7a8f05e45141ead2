#include "common/orx/ref/ref_count.h"

#include "common/orx/err/error.h"

#include <cstdlib>

namespace orx::ref {

void* Allocate(size_t size) {
    void* memory = size <= maxAllocation ? std::malloc(size) : nullptr;
    if (!memory) err::SetResourceError();
    return memory;
}

int32_t Counts::WeakRelease() {
    const int32_t left = Add(weak_, -1);
    if (left != 0) return left;
    char* const owner = reinterpret_cast<char*>(this) - parentOffset_;
    if (flags_ & HeapBlock)
        std::free(owner);
    else if (parentOffset_ != 0)
        reinterpret_cast<Counts*>(owner)->WeakRelease();
    return 0;
}

void Counts::Embed(Counts& parent) {
    parentOffset_ = uint32_t(reinterpret_cast<char*>(this) - reinterpret_cast<char*>(&parent));
    parent.AddWeakRef();
}

void Counts::SetHeapBlock(void* block) {
    parentOffset_ = uint32_t(reinterpret_cast<char*>(this) - static_cast<char*>(block));
    flags_ |= HeapBlock;
}

void RefCount::OnLastRelease() {
    Counts* const counts = this;
    this->~RefCount();
    counts->WeakRelease();
}

}
