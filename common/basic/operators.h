#pragma once
// The operators of BASIC, and how tightly they bind.

namespace basic {

enum class Operator {
    none,
    bitOr,
    bitAnd,
    bitXor,
    equal,
    notEqual,
    less,
    lessEqual,
    greater,
    greaterEqual,
    shiftLeft,
    shiftRight,
    plus,
    minus,
    times,
    divide,
    modulo,
    bitNot,
};

enum Level : int {
    noLevel,
    orLevel,
    andLevel,
    xorLevel,
    comparisonLevel, // comparisons don't follow each other: "1 < 2 < 3" ends before the second "<"
    shiftLevel,
    sumLevel,
    productLevel,
};

// Between two operands of an expression.
constexpr Level levelOf(Operator operation) {
    using enum Operator;
    switch (operation) {
    case none:
    case bitNot: return noLevel;
    case bitOr: return orLevel;
    case bitAnd: return andLevel;
    case bitXor: return xorLevel;
    case shiftLeft:
    case shiftRight: return shiftLevel;
    case plus:
    case minus: return sumLevel;
    case times:
    case divide:
    case modulo: return productLevel;
    default: return comparisonLevel;
    }
}

constexpr bool isPrefix(Operator operation) {
    return operation == Operator::plus || operation == Operator::minus || operation == Operator::bitNot;
}

}
