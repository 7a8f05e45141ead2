#pragma once
// The dialect's rules, with nothing random in them. Each function gives the expression as the dialect has it, with no
// more casts and parentheses than it needs, and in standard C with a cast for each rule.

#include "testing/random_c/type.h"

namespace random_c {

enum class Level {
    comma,
    assignment,
    conditional,
    either,
    both,
    bitOr,
    bitXor,
    bitAnd,
    equality,
    order,
    shift,
    sum,
    product,
    unary,
    postfix
};

struct Expression {
    const Type* type;
    Text text; // the standard one needs no parentheses around it
    Level level = Level::postfix;
    Range range = type->isNumber() ? type->range() : Range();
    bool isConstant = false;   // for the compiler; its value is `range.low`
    bool hasUpperHalf = false; // 16 bits that may have anything above them in a register of 32

    Text at(Level least) const;
};

Expression integer(int64_t value);
Expression constant(const Type& type, double value, Text text);

// The same value, with a cast if its upper half would show.
Expression exact(const Expression& value);
Expression cast(const Type& type, const Expression& value);
// As an assignment, an argument or a "return" converts it.
Expression converted(const Type& type, const Expression& value);

Expression unary(const std::string& sign, const Expression& operand);
// A divisor must not be 0, and a shift's count must be less than the operation's width. An operation that the compiler
// would refuse gives its left operand.
Expression arithmetic(Expression left, const std::string& sign, Expression right);
Expression comparison(Expression left, const std::string& sign, Expression right);
Expression logical(const Expression& left, const std::string& sign, const Expression& right);
Expression conditional(const Expression& test, const Expression& yes, const Expression& no);
Expression comma(const Expression& first, const Expression& second);

Expression assignment(const Expression& place, const Expression& value);
// As in "place += value", with the demands of `arithmetic`. What the dialect leaves open becomes an addition.
Expression update(const Expression& place, std::string sign, Expression value);

Expression element(const Expression& whole, const Expression& index);
Expression member(const Expression& whole, const Member& member);

}
