#include "modra/module/alloc_info.h"

#include "system/properties.h"

namespace modra {

HRESULT CKvAllocInfo::Clear() {
    platformSize = globalSize = localSize = stackSize = 0;
    return S_OK;
}

HRESULT CKvAllocInfo::Copy(IKvAllocInfo* source) {
    return com::guard([&] {
        IKvAllocInfo& sizes = required(source);
        put_PlatformSize(com::get(sizes, &IKvAllocInfo::get_PlatformSize));
        put_GlobalSize(com::get(sizes, &IKvAllocInfo::get_GlobalSize));
        put_LocalSize(com::get(sizes, &IKvAllocInfo::get_LocalSize));
        put_StackSize(com::get(sizes, &IKvAllocInfo::get_StackSize));
    });
}

}
