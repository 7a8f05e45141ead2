#include "modra/items/value.h"

#include "common/model/value.h"
#include "modra/module/module.h"
#include "modra/types/type.h"

namespace modra {

Constant::Constant(CKvTypeRoot& type, const void* data) : type(&type) {
    if (data)
        bytes.assign(static_cast<const char*>(data), type.size);
    else
        bytes.assign(type.size, 0);
}

Constant::Constant(IKvValue& value) {
    Ref<IKvType> face;
    com::check(value.get_Type(face.put()));
    type = own(face.get());
    const std::span<const BYTE> data = bytesOf(value);
    bytes.assign(data.begin(), data.end());
}

HRESULT giveValue(const Constant& constant, IKvValue** result) {
    auto value = com::make<CKvValue>();
    if (constant.type) {
        // The type's size may have changed since the bytes were made.
        com::check(value->Setup(constant.type->face(), nullptr));
        const std::span<BYTE> bytes = value->bytes();
        constant.bytes.copy(reinterpret_cast<char*>(bytes.data()), bytes.size());
    }
    return giveIfWanted(value.get(), result);
}

Constant KeptValue::constant() const {
    Constant copy;
    copy.type = type_;
    copy.bytes.assign(bytes_.begin(), bytes_.end());
    return copy;
}

void KeptValue::assign(const Constant& constant) {
    assign(constant.type, {reinterpret_cast<const BYTE*>(constant.bytes.data()), constant.bytes.size()});
}

void KeptValue::assign(CKvTypeRoot* type, std::span<const BYTE> bytes) {
    type = module().keep(type);
    BYTE* room = bytes.size() <= bytes_.size() ? bytes_.data() : static_cast<BYTE*>(memory().allocate(bytes.size()));
    if (!bytes.empty()) std::memmove(room, bytes.data(), bytes.size());
    type_ = type;
    bytes_ = {room, bytes.size()};
}

HRESULT KeptValue::get_Type(IKvType** result) { return give(type_, result); }
HRESULT KeptValue::put_Type(IKvType* type) { return Setup(type, nullptr); }
HRESULT KeptValue::get__Data(BYTE** result) { return returnValue(bytes_.data(), result); }
HRESULT KeptValue::get_DataSize(ULONG_PTR* result) { return returnValue(bytes_.size(), result); }

HRESULT KeptValue::Setup(IKvType* type, const void* data) {
    return com::guard([&] { assign(Constant(required(own(type)), data)); });
}

KeptValue* keep(Owner& owner, IKvValue* value) { return value ? &owner.make<KeptValue>(Constant(*value)) : nullptr; }

}
