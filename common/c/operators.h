#pragma once
// The operators that stand between two operands, and how tightly they bind.

#include "common/c/tokens.h"
#include "interfaces/modra.h"

namespace kc {

// All of them group from the left.
struct TInfixOperator {
    enum Kind { none, logical, arithmetic, comparison };

    Kind kind = none;
    int precedence = 0;   // from 1 for "||" to 10 for "*"
    EKvBinOp operation{}; // of a logical one, Or or And
    EKvRelOp relation{};
};

constexpr int loosestPrecedence = 1;

constexpr TInfixOperator InfixOperatorOf(int code) {
    using enum TInfixOperator::Kind;
    switch (code) {
    case tokenOr: return {logical, 1, EKvBinOp_Or};
    case tokenAnd: return {logical, 2, EKvBinOp_And};
    case '|': return {arithmetic, 3, EKvBinOp_Or};
    case '^': return {arithmetic, 4, EKvBinOp_Xor};
    case '&': return {arithmetic, 5, EKvBinOp_And};
    case tokenEqual: return {comparison, 6, {}, EKvRelOp_Eq};
    case tokenNotEqual: return {comparison, 6, {}, EKvRelOp_Ne};
    case '<': return {comparison, 7, {}, EKvRelOp_Lt};
    case tokenLessEqual: return {comparison, 7, {}, EKvRelOp_Le};
    case '>': return {comparison, 7, {}, EKvRelOp_Gt};
    case tokenGreaterEqual: return {comparison, 7, {}, EKvRelOp_Ge};
    case tokenShiftLeft: return {arithmetic, 8, EKvBinOp_Shl};
    case tokenShiftRight: return {arithmetic, 8, EKvBinOp_Shr};
    case '+': return {arithmetic, 9, EKvBinOp_Add};
    case '-': return {arithmetic, 9, EKvBinOp_Sub};
    case '*': return {arithmetic, 10, EKvBinOp_Mul};
    case '/': return {arithmetic, 10, EKvBinOp_Div};
    case '%': return {arithmetic, 10, EKvBinOp_Mod};
    default: return {};
    }
}

constexpr bool IsAssignment(int code) { return code == '=' || (code >= tokenMulAssign && code <= tokenOrAssign); }

}
