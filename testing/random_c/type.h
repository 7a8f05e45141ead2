#pragma once

#include "testing/random_c/text.h"

#include <cstdint>
#include <functional>
#include <vector>

namespace random_c {

// The least and the greatest value that something can have.
struct Range {
    double low = 0, high = 0;

    bool holds(Range other) const { return low <= other.low && other.high <= high; }
    double magnitude() const { return -low > high ? -low : high; }
};

struct Type;

struct Member {
    std::string name;
    const Type* type;
};

// Two types are the same when they are one object.
struct Type {
    enum Kind { integer, real, string, array, structure, overlay, pointer };

    Kind kind;
    Text name = {};
    int size = 0; // of a number
    bool isSigned = false;
    int bits = 0;                  // of a bit field
    int count = 0;                 // an array's elements, a string's capacity
    const Type* element = nullptr; // of an array or a pointer
    bool hasNeighbours = false;    // a pointer for which p[-1] and p[1] exist too
    std::vector<Member> members = {};

    bool isNumber() const { return kind == integer || kind == real; }
    bool isBool() const { return name.dialect == "bool"; }
    Range range() const;
    Text declare(const Text& declarator) const;
};

extern const Type boolType, charType, byteType, shortType, intType, unsignedType, longType, unsignedLongType, floatType,
    stringType;

// Itself, or in a part, or where it points.
bool contains(const Type& type, const std::function<bool(const Type&)>& wish);

const Type& integerType(int size, bool isSigned);
const Type& literalType(int64_t value);

}
