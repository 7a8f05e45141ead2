// A register keeps what it has loaded only for a few instructions. To find one that is wrong about it, a few places are
// used over and over, each under several names: y = x - a; *p = 5; z = x - a;

#include "testing/random_c/generator.h"

namespace random_c {

void Generator::shortSteps(const std::vector<Expression>& places) {
    const auto operand = [&] { return oneIn(5) ? integer(between(1, 3)) : oneOf(places); };
    for (int round = between(2, 4); round > 0; --round) {
        const Expression right = operand();
        for (int count = between(4, 8); count > 0; --count) {
            const Expression left = operand(), changed = oneOf(places);
            const Expression value = oneIn(2) ? left : arithmetic(left, oneOf({"+", "-", "^"}), right);
            line(assignment(changed, value).text + ";");
        }
        for (const Expression& each : places)
            noteAll(each);
    }
}

void Generator::stepsThroughPointer() {
    const Type& type = *oneOf({&intType, &unsignedType, &longType, &unsignedLongType});
    const std::string one = newName("v"), other = newName("v"), pointer = newName("p");
    const Expression overlay{recordTypes_.front(), newName("v")};
    line("{");
    ++nesting_;
    line(type.declare(one) + " = " + literal().text + ", " + other + " = 1;");
    line(overlay.type->declare(overlay.text) + " = " + initialiser(*overlay.type) + ";");

    std::vector<Expression> places{{&type, one}, {&type, other}};
    if (oneIn(2)) places.back() = member(overlay, overlay.type->members[type.size == 4 ? 0 : 2]);
    const Type& target = *places.back().type;
    line(target.declare("*" + pointer) + " = &" + places.back().text + ";");
    places.push_back({&target, "(*" + pointer + ")"});
    if (oneIn(2)) places.push_back(member(overlay, overlay.type->members.back()));
    const Wish isInteger = [](const Type& each) { return each.kind == Type::integer; };
    if (const auto any = oneIn(2) ? place(isInteger, Use::write, 0) : std::nullopt) places.push_back(*any);
    shortSteps(places);
    --nesting_;
    line("}");
}

// Defines a function, and gives its call.
Text Generator::stepsThroughReferences() {
    const Type& type = *oneOf({&intType, &longType});
    const std::string one = newName("g"), other = newName("g"), name = newName("f");
    line("static " + type.declare(one) + " = " + literal().text + ", " + other + " = 1;");

    std::vector<Expression> places{{&type, one}, {&type, other}};
    Text parameters, arguments;
    for (const std::string& reference : {newName("r"), newName("r")}) {
        parameters.addToList(type.declare(Text("&", "*") + reference));
        arguments.addToList(onlyStandard("&") + oneOf({one, other}));
        places.push_back({&type, {reference, "(*" + reference + ")"}});
    }
    line("static void " + name + "(" + parameters + ") {");
    ++nesting_;
    shortSteps(places);
    --nesting_;
    line("}");
    return name + "(" + arguments + ");";
}

}
