#pragma once
// What the debugger asks of the program's types. No type is as good as Void.

#include "common/model/kinds.h"
#include "interfaces/modra.h"

#include <span>

namespace vexa {

// A string in the device is its length, its capacity and its characters. BASIC's arrays have as much in front.
constexpr size_t headerSize = 2;

size_t sizeOf(IKvType* type);
size_t maxLengthOf(IKvType* string);
Ref<IKvType> baseTypeOf(IKvType* type); // of a pointer, reference, array or bit field
bool isSameType(IKvType* one, IKvType* other);

constexpr bool isArray(EKvType kind) { return kind == EKvType_Array || kind == EKvType_ArrayB; }

// The lowest byte first.
uint32_t numberOf(std::span<const BYTE> bytes);
void storeNumber(uint64_t number, std::span<BYTE> bytes);

}
