#include "common/model/value.h"

HRESULT CKvValue::Setup(IKvType* type, const void* bytes) {
    if (!type) return com::fail(E_POINTER);
    return com::guard([&] {
        ULONG_PTR size = 0;
        com::check(type->get_Size(&size));
        if (bytes)
            bytes_.assign(static_cast<const char*>(bytes), size);
        else
            bytes_.assign(size, 0);
        type_ = type;
    });
}

std::span<BYTE> bytesOf(IKvValue& value) {
    BYTE* start = nullptr;
    ULONG_PTR size = 0;
    com::check(value.get__Data(&start));
    com::check(value.get_DataSize(&size));
    return {start, size};
}
