// Expressions. `depth` is how many more levels of operators one may have.

#include "testing/random_c/generator.h"

#include <algorithm>
#include <sstream>

namespace random_c {

static bool isNumber(const Type& type) { return type.isNumber(); }
static bool isString(const Type& type) { return type.kind == Type::string; }

// The order in which operands are computed is open. So what an expression changes in passing, it names only once.
void Generator::beginExpression() {
    const bool changesSomething = oneIn(3);
    for (Variable& variable : variables_) {
        variable.isSetAside = changesSomething && variable.isPrivate && oneIn(2);
        variable.isChanged = false;
    }
}

Expression Generator::literal() {
    if (oneIn(12)) return oneOf(enumerators_);
    if (oneIn(30)) {
        const char letter = char(between('a', 'z'));
        return constant(charType, letter, std::string{'\'', letter, '\''});
    }
    if (oneIn(30)) {
        const Type& type = numberType();
        return constant(charType, type.size, "sizeof(" + type.name + ")");
    }
    int64_t value = below(10);
    if (oneIn(3))
        value = int64_t(random_() >> below(32));
    else if (oneIn(4))
        value = (int64_t(1) << oneOf({7, 8, 15, 16, 31, 32})) - 1, value += value < UINT32_MAX && oneIn(2);

    std::ostringstream digits;
    digits << std::showbase << (oneIn(4) ? std::hex : oneIn(20) ? std::oct : std::dec) << value;
    const std::string suffix = oneIn(6) ? oneOf({"U", "L", "UL"}) : "";
    const Type& type = suffix.ends_with("L") ? integerType(4, suffix == "L" && value <= INT32_MAX) : literalType(value);
    const Expression positive = constant(type, double(value), {digits.str() + suffix, digits.str()});
    return oneIn(5) ? unary("-", positive) : positive;
}

Expression Generator::realLiteral() {
    const std::string digits = oneOf({"0.0", "0.5", "1.0", "1.5", "0.1", "2.0", "3.75", "100.25", "70000.5", "1e3"});
    const Expression positive = constant(floatType, std::stof(digits), {digits, digits + "f"});
    return oneIn(4) ? unary("-", positive) : positive;
}

Expression Generator::stringLiteral() {
    std::string letters = "\"";
    for (int count = below(7); count > 0; --count)
        letters += char(between('a', 'd'));
    letters += '"';
    return {&stringType, {letters, "((string){" + letters + "})"}};
}

Expression Generator::leaf(int depth) {
    if (auto variable = oneIn(4) ? std::nullopt : place(isNumber, Use::read, depth)) return *variable;
    return oneIn(10) ? realLiteral() : literal();
}

Expression Generator::number(int depth) {
    if (depth <= 0 || oneIn(6)) return leaf(depth);
    std::optional<Expression> special;
    switch (below(20)) {
    case 0:
    case 1: return cast(numberType(), number(depth - 1));
    case 2: return oneIn(2) ? unary("-", number(depth - 1)) : unary("~", wholeNumber(depth - 1));
    case 3:
    case 4: return condition(depth);
    case 5: {
        const Expression choice = condition(depth - 1), yes = number(depth - 1), no = number(depth - 1);
        return conditional(choice, yes, no);
    }
    case 6:
    case 7: special = resultOfCall(isNumber, depth); break;
    case 8:
    case 9:
    case 10: special = changeInPassing(depth); break;
    case 11:
        if (oneIn(2)) {
            const Expression unused = number(depth - 1);
            return comma(unused, number(depth - 1));
        }
        special = twoAddresses(depth);
    }
    return special ? *special : operation(depth);
}

Expression Generator::wholeNumber(int depth) {
    const Expression value = number(depth);
    return value.type->kind == Type::real ? cast(oneIn(2) ? intType : longType, value) : value;
}

Expression Generator::operation(int depth) {
    const Expression left = number(depth - 1);
    const std::string sign = left.type->kind == Type::real
                                 ? oneOf({"+", "-", "*", "/"})
                                 : oneOf({"+", "+", "-", "-", "*", "/", "%", "&", "|", "^", "<<", ">>"});
    return arithmetic(left, sign, rightOperand(left, sign, depth - 1));
}

Expression Generator::rightOperand(const Expression& left, const std::string& sign, int depth) {
    if (sign == "+" || sign == "-" || sign == "*") return number(depth);
    if (sign == "<<" || sign == ">>") return index(0, left.type->size == 4 ? 31 : 15, depth);
    if (sign == "/" && oneIn(8)) return constant(floatType, 2.5, "2.5");
    const Expression value = wholeNumber(depth);
    if (sign != "/" && sign != "%") return value;
    if (value.isConstant) return value.range.low != 0 ? value : integer(7);
    return value.range.low > 0 ? value : arithmetic(value, "|", integer(1));
}

Expression Generator::condition(int depth) {
    if (depth <= 0) return leaf(depth);
    const char* relation = oneOf({"==", "!=", "<", "<=", ">", ">="});
    switch (below(10)) {
    case 0: return number(depth - 1);
    case 1: return unary("!", condition(depth - 1));
    case 2:
    case 3:
    case 4: {
        const Expression left = condition(depth - 1), right = condition(depth - 1);
        return logical(left, oneOf({"&&", "||"}), right);
    }
    case 5:
        if (const auto left = place(isString, Use::read, depth - 1))
            return comparison(*left, relation, text(depth - 1));
    }
    const Expression left = number(depth - 1);
    return comparison(left, relation, number(depth - 1));
}

Expression Generator::text(int depth) {
    std::optional<Expression> value;
    if (depth > 0 && oneIn(2)) {
        const Expression left = text(depth - 1), right = text(depth - 1);
        return oneIn(4) ? conditional(condition(depth - 1), left, right) : arithmetic(left, "+", right);
    }
    if (depth > 0 && oneIn(3)) value = resultOfCall(isString, depth);
    if (!value && !oneIn(3)) value = place(isString, Use::read, depth);
    return value ? *value : stringLiteral();
}

std::optional<Expression> Generator::valueFor(const Type& type, int depth) {
    if (type.isNumber()) return number(depth);
    if (type.kind == Type::pointer) return address(type, depth);
    if (type.kind == Type::string) {
        if (!oneIn(6)) return text(std::min(depth, 2));
        const Expression value = wholeNumber(depth - 1);
        return value.isConstant ? stringLiteral() : value;
    }
    if (depth > 0 && oneIn(5)) {
        const auto yes = valueFor(type, depth - 1), no = valueFor(type, depth - 1);
        if (yes && no) return conditional(condition(depth - 1), *yes, *no);
    }
    const Wish isSame = [&](const Type& other) { return &other == &type; };
    if (auto result = depth > 0 && oneIn(2) ? resultOfCall(isSame, depth) : std::nullopt) return result;
    return place(isSame, Use::read, depth);
}

// x = y    x += y    ++x    x--
Expression Generator::change(const Expression& place, int depth) {
    if (oneIn(2) || place.type->isBool()) return assignment(place, number(depth)); // no `x += y` of standard C fits
    if (oneIn(3)) {
        const Text sign = oneOf({"++", "--"}), operand = place.at(Level::postfix);
        const Text stepped = oneIn(2) ? sign + operand : operand + sign;
        return {place.type, onlyStandard("(") + stepped + onlyStandard(")"), Level::unary};
    }
    if (oneIn(12)) return update(place, "*", constant(floatType, 0.5, "0.5"));
    if (place.type->kind == Type::real) {
        const std::string sign = oneOf({"+", "-", "/"});
        return update(place, sign, rightOperand(place, sign, depth));
    }
    const std::string sign = oneOf({"+", "-", "*", "/", "%", "&", "|", "^", "<<", ">>"});
    const Expression value = rightOperand(place, sign, depth);
    return update(place, sign, value.type->kind == Type::real ? integer(3) : value);
}

std::optional<Expression> Generator::changeInPassing(int depth) {
    const auto variable =
        std::ranges::find_if(variables_, [](auto& each) { return each.isSetAside && !each.isChanged; });
    if (variable == variables_.end()) return {};
    variable->isChanged = true;
    const Expression changed = change(partOf(variable->value, isNumber, depth - 1), depth - 1);
    if (!oneIn(3)) return changed;

    // Behind a comma, "&&" and "||" the change has happened.
    variable->isSetAside = false;
    const Expression then = number(depth - 1);
    variable->isSetAside = true;
    return oneIn(2) ? comma(changed, then) : logical(changed, oneOf({"&&", "||"}), then);
}

// f(x)    f(x).member
std::optional<Expression> Generator::resultOfCall(const Wish& wish, int depth) {
    const auto isWished = [&](const Member& member) { return wish(*member.type); };
    std::vector<Function> candidates;
    std::ranges::copy_if(functions_, back_inserter(candidates), [&](const Function& each) {
        return each.isQuiet && (wish(*each.result) || std::ranges::any_of(each.result->members, isWished));
    });
    const auto result = candidates.empty() ? std::nullopt : call(oneOf(candidates), depth - 1);
    return result ? std::optional(partOf(*result, wish, depth - 1)) : std::nullopt;
}

std::optional<Expression> Generator::call(const Function& callee, int depth) {
    constexpr int budget = 400;
    if (current_.cost + rounds_ * callee.cost > budget) return {};
    current_.cost += rounds_ * callee.cost;

    Text arguments;
    for (const Parameter& parameter : callee.parameters) {
        if (parameter.usual && oneIn(2)) {
            const std::string value = converted(*parameter.type, *parameter.usual).text.standard;
            arguments.standard += arguments.standard.empty() ? value : ", " + value;
            continue;
        }
        const Wish isSame = [&](const Type& type) { return &type == parameter.type; };
        const auto value =
            parameter.isReference ? place(isSame, Use::pointTo, depth) : valueFor(*parameter.type, depth);
        if (!value) return {};
        arguments.addToList(parameter.isReference ? onlyStandard("&") + value->text
                                                  : converted(*parameter.type, *value).at(Level::assignment));
    }
    return Expression{callee.result ? callee.result : &intType, callee.name + "(" + arguments + ")"};
}

}
