#include "wexo/database.h"

#include "common/model/value.h"

#include <algorithm>

namespace wexo {

Database::Database(IKvModule& module)
    : types(com::get(module, &IKvModule::get_TypeMgr)), constants(com::get(module, &IKvModule::get_ConstMgr)),
      functions(com::get(module, &IKvModule::get_FunctionMgr)), decls(com::get(module, &IKvModule::get_DeclMgr)),
      operators(com::get(module, &IKvModule::get_OperatorMgr)), moves(com::get(module, &IKvModule::get_MoveMgr)) {}

Ref<IKvType> Database::boolType() const { return com::call(*types, &IKvTypeMgr::GetSimpleType, EKvType_Bool); }

Ref<IKvValue> Database::truth(bool isTrue) const { return valueOfNumber(boolType(), isTrue); }

LONG Database::toLong(const Ref<IKvValue>& value) const {
    return com::call(*moves, &IKvMoveMgr::CastValueToLong, value.get());
}

Ref<IKvType> modified(const Ref<IKvType>& type, LONG flags) { return com::call(*type, &IKvType::Modify, flags); }

Ref<IKvType> targetOf(const Ref<IKvType>& pointerOrReference) {
    return com::get(*pointerOrReference.as<IKvPointerType>(), &IKvPointerType::get_BaseType);
}

Ref<IKvValue> valueOfNumber(const Ref<IKvType>& type, uint64_t number) {
    const auto value = com::make<CKvValue>(type.get(), nullptr);
    for (BYTE& byte : value->bytes())
        byte = BYTE(std::exchange(number, number >> 8));
    return value;
}

uint32_t addressIn(const Ref<IKvValue>& pointerOrReference) {
    const std::span<const BYTE> bytes = bytesOf(*pointerOrReference);
    uint32_t address = 0;
    std::copy_n(bytes.begin(), std::min(bytes.size(), sizeof address), reinterpret_cast<BYTE*>(&address));
    return address;
}

Ref<IKvValue> pointerFor(const Ref<IKvValue>& reference) {
    return valueOfNumber(modified(targetOf(typeOf(reference)), EKvModifyType_Address), addressIn(reference));
}

}
