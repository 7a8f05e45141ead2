// Variables, their parts, and their addresses.

#include "testing/random_c/generator.h"

#include <algorithm>

namespace random_c {

static Expression addressOf(const Type& pointer, const Expression& place) {
    return {&pointer, onlyStandard("(") + "&" + place.at(Level::unary) + onlyStandard(")"), Level::unary};
}

static Expression moved(const Type& pointer, const Expression& left, const char* sign, const Expression& right) {
    const Text sum = exact(left).at(Level::sum) + sign + exact(right).at(Level::product);
    return {&pointer, onlyStandard("(") + sum + onlyStandard(")"), Level::sum};
}

std::optional<Expression> Generator::place(const Wish& wish, Use use, int depth) {
    std::vector<const Variable*> candidates;
    for (size_t at = 0; at < variables_.size(); ++at) {
        const Variable& variable = variables_[at];
        const bool leadsOutside = variable.isOutside || variable.value.type->kind == Type::pointer;
        if (variable.isSetAside || !contains(*variable.value.type, wish)) continue;
        if (use == Use::write && (variable.isCounter || (current_.isQuiet && leadsOutside))) continue;
        if (use == Use::pointTo && (variable.isCounter || variable.isPrivate || at >= addressable_)) continue;
        if (use == Use::pointTo && variable.isProperty) continue;
        candidates.push_back(&variable);
    }
    if (candidates.empty()) return {};
    // The same few again and again, so that they are still in registers.
    if (candidates.size() > 3 && oneIn(2)) candidates.erase(candidates.begin(), candidates.end() - 3);
    return partOf(Expression(oneOf(candidates)->value), wish, depth);
}

Expression Generator::partOf(const Expression& whole, const Wish& wish, int depth) {
    const Type& type = *whole.type;
    if (wish(type)) return whole;
    if (type.kind == Type::array) return partOf(element(whole, index(0, type.count - 1, depth - 1)), wish, depth);

    const Type& record = type.kind == Type::pointer ? *type.element : type;
    if (type.kind == Type::pointer && (record.members.empty() || wish(record) || oneIn(3)))
        return partOf(followed(whole, depth), wish, depth);
    std::vector<Member> members;
    std::ranges::copy_if(record.members, back_inserter(members),
                         [&](auto& each) { return contains(*each.type, wish); });
    const Member chosen = oneOf(members);
    if (type.kind != Type::pointer) return partOf(member(whole, chosen), wish, depth);
    return partOf({chosen.type, whole.at(Level::postfix) + "->" + chosen.name}, wish, depth);
}

// *p    p[i]    *(p + i)    *(p - i)
Expression Generator::followed(const Expression& pointer, int depth) {
    Expression target = pointer;
    if (pointer.type->hasNeighbours && !oneIn(4)) {
        const Expression distance = index(-1, 1, depth - 1);
        if (oneIn(2)) return element(pointer, distance);
        target = moved(*pointer.type, pointer, oneOf({" + ", " - "}), distance);
    }
    return {pointer.type->element, onlyStandard("(") + "*" + target.at(Level::unary) + onlyStandard(")"), Level::unary};
}

Expression Generator::index(int least, int most, int depth) {
    if (depth < 0 || oneIn(3)) return integer(between(least, most));
    const Range allowed{double(least), double(most)};
    Expression value = wholeNumber(depth);
    if (allowed.holds(value.range)) return exact(value);

    const int count = most - least + 1;
    if (value.range.low >= 0 && oneIn(2))
        value = arithmetic(value, "%", integer(count));
    else
        value = arithmetic(value, "&", integer(int(std::bit_floor(unsigned(count))) - 1));
    if (least < 0 && !value.type->isSigned) value = cast(oneIn(2) ? charType : intType, value);
    if (least != 0)
        value = least < 0 ? arithmetic(value, "-", integer(-least)) : arithmetic(value, "+", integer(least));
    return allowed.holds(value.range) ? exact(value) : integer(least);
}

// p    &x    &a[i]    a + i    c ? p : q
std::optional<Expression> Generator::address(const Type& pointer, int depth) {
    if (depth > 0 && oneIn(5)) {
        const Expression choice = condition(depth - 1);
        const auto yes = address(pointer, depth - 1), no = address(pointer, depth - 1);
        if (yes && no) return conditional(choice, *yes, *no);
    }
    const auto isAlike = [&](const Type& type) {
        return type.kind == Type::pointer && type.element == pointer.element &&
               type.hasNeighbours >= pointer.hasNeighbours;
    };
    if (auto other = oneIn(3) ? place(isAlike, Use::pointTo, depth) : std::nullopt) return other;
    if (!pointer.hasNeighbours) {
        const auto target = place([&](const Type& type) { return &type == pointer.element; }, Use::pointTo, depth);
        return target ? std::optional(addressOf(pointer, *target)) : std::nullopt;
    }
    const auto isRow = [&](const Type& type) {
        return type.kind == Type::array && type.element == pointer.element && type.count >= 3;
    };
    const auto row = place(isRow, Use::pointTo, depth);
    if (!row) return {};
    const Expression at = index(1, row->type->count - 2, depth - 1);
    if (oneIn(2)) return addressOf(pointer, element(*row, at));
    return oneIn(3) ? moved(pointer, at, " + ", *row) : moved(pointer, *row, " + ", at);
}

// &a[i] - &a[j]    &a[i] < &a[j]
std::optional<Expression> Generator::twoAddresses(int depth) {
    const auto row = place([](const Type& type) { return type.kind == Type::array; }, Use::read, 0);
    if (!row) return {};
    const Type& pointer = keep({.kind = Type::pointer, .element = row->type->element});
    const auto any = [&] { return addressOf(pointer, element(*row, index(0, row->type->count - 1, depth - 1))); };
    const Expression left = any(), right = any();
    if (oneIn(2)) return comparison(left, oneOf({"==", "!=", "<", "<=", ">", ">="}), right);
    Expression distance = moved(intType, left, " - ", right);
    distance.range = {double(-row->type->count), double(row->type->count)};
    return distance;
}

}
