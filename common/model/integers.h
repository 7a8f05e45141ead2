#pragma once
// How programs in C compute with integers. The watches must decide it as the code generator does.

#include "interfaces/modra.h"

#include <cstdint>

enum class Shortcut { none, operand, zero };

// x + 0 is x, and x * 0 is 0.
constexpr Shortcut ShortcutOf(EKvBinOp operation, int32_t constant) {
    using enum Shortcut;
    switch (operation) {
    case EKvBinOp_Add:
    case EKvBinOp_Sub:
    case EKvBinOp_Or:
    case EKvBinOp_Xor: return constant == 0 ? operand : none;
    case EKvBinOp_Mul: return constant == 0 ? zero : constant == 1 ? operand : none;
    case EKvBinOp_Div: return constant == 1 ? operand : none;
    case EKvBinOp_And: return constant == 0 ? zero : none;
    default: return none;
    }
}

// What a register of 32 bits holds above an integer's 16.
enum class UpperHalf {
    zeros,
    sign,     // of an `int`, or of a constant below 0
    anything, // of what was calculated, as in `used + size`
};

struct ShortInteger {
    UpperHalf upperHalf;
    bool isConstant;
};

// Of a calculation's result.
constexpr UpperHalf UpperHalfOf(EKvBinOp operation, const ShortInteger& left, const ShortInteger& right) {
    const bool isLeftClear = left.upperHalf == UpperHalf::zeros, isRightClear = right.upperHalf == UpperHalf::zeros;
    switch (operation) {
    case EKvBinOp_Add:
    case EKvBinOp_Sub:
    case EKvBinOp_Mul:
    case EKvBinOp_Shl: return UpperHalf::anything;
    case EKvBinOp_And: return isLeftClear || isRightClear ? UpperHalf::zeros : UpperHalf::anything;
    default: return isLeftClear && isRightClear ? UpperHalf::zeros : UpperHalf::anything;
    }
}

// An `unsigned` that holds -1 equals -1: of both, only their 16 bits count. But what was calculated is more or less
// than others with all its bits, as in `used + size > capacity`, and so it meets a constant from 0 on.
constexpr bool MeetAsWords(EKvRelOp relation, const ShortInteger& left, const ShortInteger& right) {
    const auto isFromZero = [](const ShortInteger& one) { return one.isConstant && one.upperHalf == UpperHalf::zeros; };
    if (isFromZero(left) || isFromZero(right)) return false;
    const bool isCalculated = left.upperHalf == UpperHalf::anything || right.upperHalf == UpperHalf::anything;
    return relation == EKvRelOp_Eq || relation == EKvRelOp_Ne || !isCalculated;
}
