#pragma once
// What the parser asks the module's items and types. Failures are thrown.

#include "common/model/kinds.h"

#include <optional>
#include <unordered_map>

namespace kb {

// The type of what a name gives: behind a property, a function, ByRef and ByPtr.
Ref<IKvType> ValueTypeOf(Ref<IKvType> type);

// CountOf: a string's capacity, an array's elements, a structure's members.
ULONG_PTR ElementCountOf(const Ref<IKvType>& type);

// SizeOf: the bytes of a type without the headers of its strings, arrays and structures.
class CPayloadSizes {
public:
    std::optional<uint32_t> Of(const Ref<IKvType>& type, int depth = 0); // empty when types nest too deeply

private:
    std::optional<uint32_t> OfStructure(IKvStructType& type, int depth);

    std::unordered_map<IKvStructType*, std::optional<uint32_t>> structures_;
};

}
