#include "testing/random_c/type.h"

#include <algorithm>
#include <cmath>

namespace random_c {

const Type boolType{Type::integer, {"bool", "uint8_t"}, 1, false};
const Type charType{Type::integer, {"char", "int8_t"}, 1, true};
const Type byteType{Type::integer, {"unsigned char", "uint8_t"}, 1, false};
const Type shortType{Type::integer, {"short", "int16_t"}, 2, true};
const Type intType{Type::integer, {"int", "int16_t"}, 2, true};
const Type unsignedType{Type::integer, {"unsigned", "uint16_t"}, 2, false};
const Type longType{Type::integer, {"long", "int32_t"}, 4, true};
const Type unsignedLongType{Type::integer, {"unsigned long", "uint32_t"}, 4, false};
const Type floatType{Type::real, "float", 4, true};
const Type stringType{.kind = Type::string, .name = "string", .count = 255};

// Products are kept within a float's "range". Sums can leave it, but no program is long enough to reach infinity so.
Range Type::range() const {
    if (kind == real) return {-1e10, 1e10};
    const double values = std::exp2(bits ? bits : 8 * size);
    return isSigned ? Range{-values / 2, values / 2 - 1} : Range{0, values - 1};
}

Text Type::declare(const Text& declarator) const {
    if (kind == array) return element->declare(declarator + "[" + std::to_string(count) + "]");
    if (kind == pointer) return element->declare(element->kind == array ? "(*" + declarator + ")" : "*" + declarator);
    return name + " " + declarator + (bits ? " : " + std::to_string(bits) : "");
}

bool contains(const Type& type, const std::function<bool(const Type&)>& wish) {
    return wish(type) || (type.element && contains(*type.element, wish)) ||
           std::ranges::any_of(type.members, [&](const Member& member) { return contains(*member.type, wish); });
}

const Type& integerType(int size, bool isSigned) {
    if (size == 1) return isSigned ? charType : byteType;
    if (size == 2) return isSigned ? intType : unsignedType;
    return isSigned ? longType : unsignedLongType;
}

const Type& literalType(int64_t value) {
    for (const Type* type : {&charType, &byteType, &intType, &unsignedType, &longType})
        if (type->range().holds({double(value), double(value)})) return *type;
    return unsignedLongType;
}

}
