#pragma once

#include "modra/parts/part.h"

namespace modra {

// The memory that a program needs, in bytes: of a module, or in the header of an object file.
class CKvAllocInfo final : public Part<IKvAllocInfo> {
public:
    explicit CKvAllocInfo(Owner& owner) : Part(owner) {}

    uint32_t platformSize = 0;
    uint32_t globalSize = 0;
    uint32_t localSize = 0;
    uint32_t stackSize = 0;

    HRESULT Clear() override;
    HRESULT Copy(IKvAllocInfo* source) override;
    HRESULT get_PlatformSize(ULONG_PTR* size) override { return returnValue(platformSize, size); }
    HRESULT put_PlatformSize(ULONG_PTR size) override { return platformSize = uint32_t(size), S_OK; }
    HRESULT get_GlobalSize(ULONG_PTR* size) override { return returnValue(globalSize, size); }
    HRESULT put_GlobalSize(ULONG_PTR size) override { return globalSize = uint32_t(size), S_OK; }
    HRESULT get_LocalSize(ULONG_PTR* size) override { return returnValue(localSize, size); }
    HRESULT put_LocalSize(ULONG_PTR size) override { return localSize = uint32_t(size), S_OK; }
    HRESULT get_StackSize(ULONG_PTR* size) override { return returnValue(stackSize, size); }
    HRESULT put_StackSize(ULONG_PTR size) override { return stackSize = uint32_t(size), S_OK; }
};

}
