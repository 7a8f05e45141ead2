#pragma once
// A typed constant has three forms:
//   Constant   a plain C++ value, for the library's own work: folding, instructions, registers;
//   KeptValue  a part: the value of a constant item, a default argument or read-only data;
//   CKvValue   what clients are given and bring: it counts for itself and holds its type, so no module may keep one.

#include "modra/parts/part.h"

#include <span>
#include <string>

namespace modra {

class CKvTypeRoot;

struct Constant {
    CKvTypeRoot* type = nullptr;
    std::string bytes; // as they lie in the device's memory; numbers need no allocation

    Constant() = default;
    // As many bytes as the type has, from `data`, or zeros.
    explicit Constant(CKvTypeRoot& type, const void* data = nullptr);
    // A copy of anybody's value.
    explicit Constant(IKvValue& value);

    bool operator==(const Constant&) const = default;
};

// Hands a new CKvValue out; the result may be null.
HRESULT giveValue(const Constant& constant, IKvValue** result);

class KeptValue final : public Part<IKvValue> {
public:
    explicit KeptValue(Owner& owner, const Constant& constant = {}) : Part(owner) { assign(constant); }

    CKvTypeRoot* type() const { return type_; }
    std::span<BYTE> bytes() const { return bytes_; }
    Constant constant() const;
    void assign(const Constant& constant);
    // Loaded read-only data has bytes and no type.
    void assign(CKvTypeRoot* type, std::span<const BYTE> bytes);

    HRESULT get_Type(IKvType** result) override;
    HRESULT put_Type(IKvType* type) override;
    HRESULT get__Data(BYTE** result) override;
    HRESULT get_DataSize(ULONG_PTR* result) override;
    HRESULT Setup(IKvType* type, const void* data) override;

private:
    CKvTypeRoot* type_ = nullptr;
    std::span<BYTE> bytes_;
};

// The owner's copy of a client's value; null for null.
KeptValue* keep(Owner& owner, IKvValue* value);

}
