#include "testing/random_c/expression.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace random_c {

namespace {

bool isReal(const Expression& value) { return value.type->kind == Type::real; }
bool mayBeNegative(const Expression& value) { return value.range.low < 0; }
bool divides(const std::string& sign) { return sign == "/" || sign == "%"; }
Range around(std::initializer_list<double> values) { return {std::min(values), std::max(values)}; }
Text standardCast(const Type& type) { return onlyStandard("(" + type.name.standard + ")"); }
Text standardGroup(const Text& text) { return onlyStandard("(") + text + onlyStandard(")"); }

Level levelOf(const std::string& sign) {
    if (sign == "*" || divides(sign)) return Level::product;
    if (sign == "+" || sign == "-") return Level::sum;
    if (sign == "<<" || sign == ">>") return Level::shift;
    if (sign == "==" || sign == "!=") return Level::equality;
    if (sign == "&") return Level::bitAnd;
    if (sign == "^") return Level::bitXor;
    if (sign == "|") return Level::bitOr;
    if (sign == "&&") return Level::both;
    if (sign == "||") return Level::either;
    return Level::order;
}

// Standard C computes with its operands behind `through`.
Expression infix(const Type& type, const Expression& left, const std::string& sign, const Expression& right,
                 const Text& through = {}) {
    const Level level = levelOf(sign);
    const Text operation = through + left.at(level) + " " + sign + " " + through + right.at(Level(int(level) + 1));
    return {&type, standardGroup(standardCast(type) + standardGroup(operation)), level};
}

// The dialect does it by itself, standard C calls a function.
Expression standardCall(const std::string& function, Expression value, const std::string& moreArguments = {}) {
    value.text.standard = function + "(" + value.text.standard + moreArguments + ")";
    return value;
}

Expression withValue(Expression expression, double value) {
    expression.range = {value, value};
    expression.isConstant = true;
    return expression;
}

// The exact result lies in the range, and the type keeps what it can.
Expression withRange(Expression result, Range range) {
    if (result.type->range().holds(range))
        result.range = range;
    else
        result.hasUpperHalf = result.type->size == 2;
    return result;
}

const Type& operationType(const Type& left, const Type& right) {
    if (left.kind == Type::real || right.kind == Type::real) return floatType;
    const bool isSigned =
        left.size == right.size ? left.isSigned && right.isSigned : (left.size > right.size ? left : right).isSigned;
    return integerType(std::max({left.size, right.size, 2}), isSigned);
}

// For the operations that look at all of a register.
Expression operandOf(const Type& operation, const Expression& value) {
    return &operation == &unsignedType && mayBeNegative(value) ? cast(unsignedType, value) : exact(value);
}

// A bool gets 1 of what is wider than itself and not 0.
bool becomesTruth(const Type& from, const Type& to) {
    const auto bitsOf = [](const Type& type) { return type.bits ? type.bits : 8 * type.size; };
    return from.isNumber() && to.isBool() && bitsOf(from) > bitsOf(to);
}

// Then only the 16 bits of each count, whatever stands above them. Where one is more or less than the other, this holds
// only for what wasn't calculated.
bool meetAsWords(const Expression& left, const std::string& sign, const Expression& right) {
    const auto isFromZero = [](const Expression& value) { return value.isConstant && !mayBeNegative(value); };
    if (&operationType(*left.type, *right.type) != &unsignedType) return false;
    if (std::max(left.type->size, right.type->size) != 2 || isFromZero(left) || isFromZero(right)) return false;
    return levelOf(sign) == Level::equality || (left.level >= Level::postfix && right.level >= Level::postfix);
}

double wrapped(const Type& type, double value) {
    if (type.kind == Type::real) return float(value);
    const Range range = type.range();
    const int64_t values = int64_t(range.high - range.low) + 1;
    const int64_t whole = value >= -0x1p31 && value < 0x1p32 ? int64_t(value) : 0x80000000;
    return double((whole - int64_t(range.low)) & (values - 1)) + range.low;
}

int64_t calculate(int64_t a, const std::string& sign, int64_t b) {
    switch (sign[0]) {
    case '+': return a + b;
    case '-': return a - b;
    case '*': return int64_t(std::clamp(double(a) * double(b), -0x1p40, 0x1p40));
    case '/': return a / b;
    case '%': return a % b;
    case '&': return a & b;
    case '|': return a | b;
    case '^': return a ^ b;
    case '<': return a << b;
    default: return a >> b;
    }
}

bool compare(double a, const std::string& sign, double b) {
    if (sign == "!=") return a != b;
    return (a < b && sign[0] == '<') || (a > b && sign[0] == '>') || (a == b && sign.back() == '=');
}

// Constants are computed as plain numbers, but for these pairs.
bool staysUnsigned(const Type& left, const Type& right) {
    const auto isUnsigned = [](const Type& type, int size) { return !type.isSigned && type.size == size; };
    return isUnsigned(left, 4) || isUnsigned(right, 4) || (isUnsigned(left, 2) && isUnsigned(right, 2));
}

std::optional<Expression> folded(const Expression& left, const std::string& sign, const Expression& right) {
    const int64_t value = calculate(int64_t(left.range.low), sign, int64_t(right.range.low));
    const Type& operation = operationType(*left.type, *right.type);
    const bool isNegative = value < 0 || mayBeNegative(left) || mayBeNegative(right);
    if (isNegative && staysUnsigned(*left.type, *right.type)) return {};
    if (!integerType(4, operation.isSigned || isNegative).range().holds({double(value), double(value)})) return {};
    const Type& type = operation.size == 4 ? operation : literalType(value);
    return withValue(infix(type, left, sign, right, onlyStandard("(int64_t)")), double(value));
}

Range rangeOf(Range a, const std::string& sign, Range b) {
    const double allBits = std::exp2(std::ceil(std::log2(std::max({a.high + 1, b.high + 1, -a.low, -b.low}))));
    switch (sign[0]) {
    case '+': return {a.low + b.low, a.high + b.high};
    case '-': return {a.low - b.high, a.high - b.low};
    case '<': b = {std::exp2(b.low), std::exp2(b.high)}; [[fallthrough]];
    case '*': return around({a.low * b.low, a.low * b.high, a.high * b.low, a.high * b.high});
    case '>': return {0, std::floor(a.high / std::exp2(b.low))};
    case '/': return b.low >= 0 ? around({a.low, 0, a.high}) : around({-a.magnitude(), a.magnitude()});
    case '%': return {a.low < 0 ? 1 - b.magnitude() : 0, b.magnitude() - 1};
    default: return {a.low < 0 || b.low < 0 ? -allBits : 0, allBits - 1};
    }
}

Expression tamed(const Expression& value) {
    if (value.range.magnitude() <= 1e5) return value;
    return {&floatType, "tamed(" + exact(value).at(Level::assignment) + ")", Level::postfix, {-1e5, 1e5}};
}

Expression realArithmetic(Expression left, const std::string& sign, Expression right) {
    if (sign == "*" && !floatType.range().holds(rangeOf(left.range, sign, right.range))) {
        left = tamed(left);
        right = tamed(right);
    }
    Expression result = infix(floatType, exact(left), sign, exact(right), standardCast(floatType));
    result.range = rangeOf(left.range, sign, right.range);
    if (!left.isConstant || !right.isConstant) return result;
    const float a = float(left.range.low), b = float(right.range.low);
    return withValue(result, sign == "+" ? a + b : sign == "-" ? a - b : sign == "*" ? a * b : a / b);
}

Expression joined(const Expression& left, const Expression& right) {
    const std::string dialect = left.at(Level::sum).dialect + " + " + right.at(Level::product).dialect;
    return {&stringType, {dialect, "joined(" + left.text.standard + ", " + right.text.standard + ")"}, Level::sum};
}

// Whether "x * 0" and "x & 0" are constants is left open.
bool vanishes(const Expression& left, const std::string& sign, const Expression& right) {
    const auto isZero = [](const Expression& value) { return value.isConstant && value.range.low == 0; };
    return (sign == "*" || sign == "&") && (isZero(left) || isZero(right));
}

const Type& largerType(const Type& a, const Type& b) {
    if (!a.isNumber()) return a;
    if (a.kind == Type::real || b.kind == Type::real) return floatType;
    if (a.isBool() && b.size == 1 && !b.isSigned) return boolType;
    if (a.size == 1 && b.size == 1 && a.isSigned != b.isSigned) return intType;
    return integerType(std::max(a.size, b.size), operationType(a, b).isSigned);
}

}

Text Expression::at(Level least) const { return level < least ? Text("(" + text.dialect + ")", text.standard) : text; }

Expression constant(const Type& type, double value, Text text) {
    text.standard = "((" + type.name.standard + ")" + text.standard + ")";
    return withValue({&type, text}, value);
}

Expression integer(int64_t value) {
    return value < 0 ? unary("-", integer(-value)) : constant(literalType(value), double(value), std::to_string(value));
}

Expression exact(const Expression& value) { return value.hasUpperHalf ? cast(*value.type, value) : value; }

Expression converted(const Type& type, const Expression& value) {
    if (type.kind == Type::string) {
        Expression text = value.type->isNumber() ? standardCall("decimal", exact(value)) : value;
        return standardCall("cut", text, ", " + std::to_string(type.count));
    }
    if (!type.isNumber()) return value;
    Expression result = type.size == 4 ? exact(value) : value;
    if (becomesTruth(*value.type, type))
        result.text = standardGroup(result.text + onlyStandard(" != 0"));
    else if (isReal(value) && type.kind == Type::integer)
        result = standardCall("whole", result);
    result.text = standardGroup(standardCast(type) + result.text);
    return result;
}

Expression cast(const Type& type, const Expression& value) {
    const Text name("(" + type.name.dialect + ")", "");
    Expression result{&type, name + converted(type, value).at(Level::unary), Level::unary};
    if (becomesTruth(*value.type, type)) {
        result.range = {0, 1};
        return value.isConstant ? withValue(result, value.range.low != 0) : result;
    }
    if (value.isConstant) return withValue(result, wrapped(type, value.range.low));
    if (type.kind == Type::real || (!isReal(value) && type.range().holds(value.range))) result.range = value.range;
    return result;
}

Expression unary(const std::string& sign, const Expression& operand) {
    const auto prefixed = [&](const Type& type, const Expression& value) {
        const Text text = value.at(value.text.dialect.starts_with(sign) ? Level::postfix : Level::unary);
        const Text grouped = text.dialect.starts_with(sign) ? "(" + text + ")" : text;
        const Text wide = onlyStandard(isReal(value) ? "" : "(int64_t)");
        return Expression{&type, standardGroup(standardCast(type) + sign + wide + grouped), Level::unary};
    };
    if (sign == "!") return withRange(prefixed(boolType, exact(operand)), {0, 1});

    const double less = sign == "~";
    const Range range{-operand.range.high - less, -operand.range.low - less};
    const Type& type = operationType(*operand.type, *operand.type);
    if (isReal(operand)) {
        Expression result = prefixed(type, operand);
        result.range = range;
        result.isConstant = operand.isConstant;
        return result;
    }
    if (!operand.isConstant) {
        Expression result = withRange(prefixed(type, operand), range);
        result.hasUpperHalf |= operand.hasUpperHalf;
        return result;
    }
    if (sign == "~" && &type == &unsignedLongType)
        return withValue(prefixed(type, operand), wrapped(type, 0x1p32 + range.low));
    if (!longType.range().holds(range)) return operand;
    return withValue(prefixed(type.size == 4 ? longType : literalType(int64_t(range.low)), operand), range.low);
}

Expression arithmetic(Expression left, const std::string& sign, Expression right) {
    if (left.type->kind == Type::string) return joined(left, right);
    if (isReal(left) || isReal(right)) return realArithmetic(left, sign, right);
    if (sign == ">>" && mayBeNegative(left)) left = cast(integerType(left.type->size, false), left);
    if (left.isConstant && right.isConstant) return folded(left, sign, right).value_or(left);
    if (vanishes(left, sign, right)) return left;

    const Type& type = operationType(*left.type, *right.type);
    if (type.size == 4 || divides(sign) || sign == ">>") {
        left = operandOf(type, left);
        right = operandOf(type, right);
    }
    const Text wide = onlyStandard(divides(sign) ? "(int64_t)" : "(uint64_t)");
    Expression result = infix(type, left, sign, right, wide + standardCast(type));

    const auto isMask = [](const Expression& value) { return !value.hasUpperHalf && !mayBeNegative(value); };
    if (sign == "&" && (isMask(left) || isMask(right)))
        return withRange(result, {0, (isMask(right) ? right : left).range.high});
    const bool changesSign = !type.isSigned && (mayBeNegative(left) || mayBeNegative(right));
    if (changesSign || left.hasUpperHalf || right.hasUpperHalf) return withRange(result, {-HUGE_VAL, HUGE_VAL});
    return withRange(result, rangeOf(left.range, sign, right.range));
}

Expression comparison(Expression left, const std::string& sign, Expression right) {
    if (!left.type->isNumber()) {
        Expression result = withRange(infix(boolType, left, sign, right), {0, 1});
        if (left.type->kind == Type::string)
            result.text.standard = "(order(" + left.text.standard + ", " + right.text.standard + ") " + sign + " 0)";
        return result;
    }
    const Type& type = operationType(*left.type, *right.type);
    if (left.isConstant && right.isConstant) {
        const bool isPlain = type.kind == Type::integer && !staysUnsigned(*left.type, *right.type);
        const auto value = [&](const Expression& each) {
            return isPlain ? each.range.low : wrapped(type, each.range.low);
        };
        const Text through = isPlain ? onlyStandard("(int64_t)") : standardCast(type);
        return withValue(infix(charType, left, sign, right, through), compare(value(left), sign, value(right)));
    }
    if (!meetAsWords(left, sign, right)) left = operandOf(type, left), right = operandOf(type, right);
    return withRange(infix(boolType, left, sign, right, standardCast(type)), {0, 1});
}

Expression logical(const Expression& left, const std::string& sign, const Expression& right) {
    return withRange(infix(boolType, exact(left), sign, exact(right)), {0, 1});
}

Expression conditional(const Expression& test, const Expression& yes, const Expression& no) {
    const auto spelt = [&](const Expression& first, const Expression& second) {
        return standardGroup(exact(test).at(Level::either) + " ? " + first.text + " : " +
                             second.at(Level::conditional));
    };
    if (test.isConstant) {
        Expression chosen = test.range.low != 0 ? yes : no;
        const auto alike = [&](const Expression& branch) {
            return chosen.type->isNumber() ? standardCall("(" + chosen.type->name.standard + ")", branch) : branch;
        };
        chosen.text = spelt(alike(yes), alike(no));
        chosen.level = Level::conditional;
        return chosen;
    }
    const Type& type = largerType(*yes.type, *no.type);
    if (!type.isNumber()) return {&type, spelt(yes, no), Level::conditional};
    Expression result{&type, spelt(converted(type, yes), converted(type, no)), Level::conditional};
    const Range range = around({yes.range.low, yes.range.high, no.range.low, no.range.high});
    if (type.kind == Type::real || type.range().holds(range)) result.range = range;
    result.hasUpperHalf = type.size == 2 && (yes.hasUpperHalf || no.hasUpperHalf);
    return result;
}

Expression comma(const Expression& first, const Expression& second) {
    Expression result = second;
    result.text = standardGroup(first.text + ", " + second.at(Level::assignment));
    result.level = Level::comma;
    return result;
}

Expression assignment(const Expression& place, const Expression& value) {
    const Text text = place.text + " = " + converted(*place.type, value).at(Level::assignment);
    return {place.type, standardGroup(text), Level::assignment};
}

// Standard C's own operator gives the same once the right side has the operation's type.
Expression update(const Expression& place, std::string sign, Expression value) {
    if (place.type->kind == Type::string) {
        Expression result = assignment(place, joined(place, value));
        result.text.dialect = place.text.dialect + " += " + value.at(Level::assignment).dialect;
        return result;
    }
    const Type& type = operationType(*place.type, *value.type);
    const bool looksAtAll = divides(sign) || sign == ">>";
    if (looksAtAll && mayBeNegative(place) && (sign == ">>" || &type == &unsignedType)) sign = "+";
    if (looksAtAll || type.size == 4) value = operandOf(type, value);
    const Text wide = onlyStandard(type.kind == Type::real || &type == &unsignedLongType ? "" : "(int64_t)");
    const Text right = wide + standardCast(type) + value.at(Level::assignment);
    return {place.type, standardGroup(place.text + " " + sign + "= " + right), Level::assignment};
}

Expression element(const Expression& whole, const Expression& index) {
    return {whole.type->element, whole.at(Level::postfix) + "[" + exact(index).text + "]"};
}

Expression member(const Expression& whole, const Member& member) {
    return {member.type, whole.at(Level::postfix) + "." + member.name};
}

}
