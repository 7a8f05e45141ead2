#include "wexo/database.h"

#include "common/model/value.h"

#include <algorithm>

namespace wexo {

Database::Database(IKvModule& module)
    : module(&module), types(com::get(module, &IKvModule::get_TypeMgr)),
      constants(com::get(module, &IKvModule::get_ConstMgr)), functions(com::get(module, &IKvModule::get_FunctionMgr)),
      variables(com::get(module, &IKvModule::get_VariableMgr)), decls(com::get(module, &IKvModule::get_DeclMgr)),
      operators(com::get(module, &IKvModule::get_OperatorMgr)), moves(com::get(module, &IKvModule::get_MoveMgr)),
      hasWideRegisters(com::get(*com::get(module, &IKvModule::get_CodeGenMgr), &IKvCodeGenMgr::get_DataAddressSize) ==
                       4),
      memorySize(0x10000) {
    const Ref<IKvAllocInfo> needed = com::get(module, &IKvModule::get_AllocInfo);
    uint64_t sum = 0;
    for (const auto part : {&IKvAllocInfo::get_PlatformSize, &IKvAllocInfo::get_GlobalSize,
                            &IKvAllocInfo::get_LocalSize, &IKvAllocInfo::get_StackSize})
        sum += com::get(*needed, part);
    memorySize = std::max(memorySize, sum);
}

Ref<IKvType> Database::boolType() const { return simple(EKvType_Bool); }

Ref<IKvValue> Database::truth(bool isTrue) const { return valueOfNumber(boolType(), isTrue); }

LONG Database::toLong(const Ref<IKvValue>& value) const {
    return com::call(*moves, &IKvMoveMgr::CastValueToLong, value.get());
}

Ref<IKvValue> Database::asLiteral(const Ref<IKvValue>& computed) const {
    const EKvType kind = KindOf(typeOf(computed));
    const bool isByte = kind == EKvType_Int8 || kind == EKvType_UInt8;
    return isByte ? valueOfNumber(simple(EKvType_Int16), uint64_t(toLong(computed))) : computed;
}

bool Database::isTrue(const Ref<IKvValue>& value) const {
    return !com::call(*operators, &IKvOperatorMgr::IsEqual, value.get(), zero().get());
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

void checkIndex(const Ref<IKvType>& indexed, LONG index) {
    const Ref<IKvArrayType> array = indexed.as<IKvArrayType>();
    if (!array) return;
    const ULONG_PTR count = com::get(*array, &IKvArrayType::get_ElementCount);
    if (ULONG(index) >= count) refuse("index %d is out of range: the array has %d elements", index, count);
}

ULONG_PTR characterOffset(LONG index) {
    constexpr LONG header = 2; // length and capacity
    if (index < 0 || index >= UINT8_MAX) refuse("index %d is out of range: a string has up to 255 characters", index);
    return ULONG_PTR(header + index);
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
