#pragma once
// A constant, or something read from a device: its type and its bytes.

#include "interfaces/modra.h"
#include "system/object.h"

#include <span>
#include <string>

// It holds its type, and with that the type's module.
class CKvValue final : public com::Object<IKvValue> {
public:
    CKvValue() = default;
    CKvValue(IKvType* type, const void* bytes) { com::check(Setup(type, bytes)); }

    HRESULT get_Type(IKvType** type) override { return returnObject(type_.get(), type); }
    HRESULT put_Type(IKvType* type) override { return Setup(type, nullptr); }
    HRESULT get__Data(BYTE** start) override { return returnValue(bytes().data(), start); }
    HRESULT get_DataSize(ULONG_PTR* size) override { return returnValue(bytes_.size(), size); }
    HRESULT Setup(IKvType* type, const void* bytes) override;

    IKvType* type() const { return type_.get(); }
    std::span<BYTE> bytes() { return {reinterpret_cast<BYTE*>(bytes_.data()), bytes_.size()}; }

private:
    Ref<IKvType> type_;
    std::string bytes_; // which needs no memory of its own for a number
};

// The bytes of any value, valid until that changes. A failure is thrown.
std::span<BYTE> bytesOf(IKvValue& value);
