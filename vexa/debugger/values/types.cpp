#include "vexa/debugger/values/types.h"

#include "system/calls.h"

namespace vexa {

size_t sizeOf(IKvType* type) { return type ? com::get(*type, &IKvType::get_Size) : 0; }

size_t maxLengthOf(IKvType* string) {
    return com::get(*Ref(string).as<IKvStringType>(), &IKvStringType::get_MaxLength);
}

Ref<IKvType> baseTypeOf(IKvType* type) {
    if (const auto array = Ref(type).as<IKvArrayType>()) return com::get(*array, &IKvArrayType::get_BaseType);
    if (const auto pointer = Ref(type).as<IKvPointerType>()) return com::get(*pointer, &IKvPointerType::get_BaseType);
    const auto field = Ref(type).as<IKvBitFieldType>();
    return field ? com::get(*field, &IKvBitFieldType::get_BaseType) : nullptr;
}

bool isSameType(IKvType* one, IKvType* other) {
    return one == other || (one && other && com::call(*one, &IKvType::Compare, other) == 0);
}

uint32_t numberOf(std::span<const BYTE> bytes) {
    uint32_t number = 0;
    for (size_t index = bytes.size(); index-- > 0;)
        number = number << 8 | bytes[index];
    return number;
}

void storeNumber(uint64_t number, std::span<BYTE> bytes) {
    for (BYTE& byte : bytes)
        byte = BYTE(std::exchange(number, number >> 8));
}

}
