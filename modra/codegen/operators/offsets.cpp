#include "modra/codegen/operators/offsets.h"

#include "modra/codegen/operators/operator.h"
#include "modra/types/type_manager.h"

namespace modra {

static void checkIndex(size_t index, size_t count) {
    if (index >= count) ThrowError(errors::invalidOperation, "too many initializers");
}

Element elementAt(CKvTypeRoot& whole, size_t index) {
    CKvTypeRoot& type = operandType(&whole);
    if (auto* pointer = type.as<CKvPointerType>()) return {pointer->base, index * pointer->base.size};
    if (auto* array = type.as<CKvArrayType>()) {
        checkIndex(index, array->elementCount);
        return {array->base, array->offsetOf(uint32_t(index))};
    }
    if (type.kind != EKvType_Struct && type.kind != EKvType_Union)
        ThrowError(errors::invalidOperation, "invalid operator for the operand type(s)");
    const auto& members = type.as<CKvStructType>()->members;
    checkIndex(index, members.size());
    return {required(members[index]->type), members[index]->offset};
}

Constant constantAt(const Constant& whole, Element part) {
    if (required(whole.type).as<CKvPointerType>()) {
        size_t address = 0;
        whole.bytes.copy(reinterpret_cast<char*>(&address), sizeof address);
        address += part.offset;
        Constant reference(part.type.modify(EKvModifyType_Reference));
        std::memcpy(reference.bytes.data(), &address, std::min(reference.bytes.size(), sizeof address));
        return reference;
    }
    if (part.offset > whole.bytes.size() || part.type.size > whole.bytes.size() - part.offset)
        ThrowError(errors::invalidParameter, "offset operator overflow");
    return Constant(part.type, whole.bytes.data() + part.offset);
}

}
