#include "testing/random_c/generator.h"

#include <algorithm>
#include <set>
#include <utility>

namespace random_c {

// No other name has a "p" in it.
static bool namesPointer(const Expression& place) { return place.text.dialect.find('p') != std::string::npos; }

void Generator::statements(int count) {
    const size_t inSight = variables_.size();
    ++nesting_;
    while (count-- > 0)
        statement();
    --nesting_;
    variables_.erase(variables_.begin() + ptrdiff_t(inSight), variables_.end());
}

void Generator::block(const Text& head, const Text& tail) {
    line(head + "{");
    statements(between(0, 3) + oneIn(2));
    line(tail);
}

void Generator::statement() {
    current_.cost += rounds_;
    beginExpression();
    switch (below(nesting_ < 4 ? 22 : 15)) {
    case 0: return local();
    case 1: return oneIn(2) ? pointerVariable(false) : pointerStatement();
    case 2: return callStatement();
    case 3: return jumpStatement();
    case 4: return current_.isQuiet ? simpleStatement() : stepsThroughPointer();
    case 15:
    case 16:
    case 17: return ifStatement();
    case 18:
    case 19: return rounds_ > 4 ? simpleStatement() : oneIn(5) ? walk() : loop();
    case 20: return switchStatement();
    case 21: return gotoStatement();
    default: return simpleStatement();
    }
}

void Generator::simpleStatement() {
    if (oneIn(12)) return line(number(3).text + ";");
    if (current_.isQuiet || !oneIn(3)) return assignmentStatement();
    if (oneIn(8)) return noteAll(text(2));
    noteAll(number(between(1, 4)));
}

void Generator::assignmentStatement() {
    const Type::Kind kind = oneIn(4) ? oneOf({Type::string, Type::structure, Type::overlay}) : Type::integer;
    const Wish wish = [&](const Type& type) { return kind == Type::integer ? type.isNumber() : type.kind == kind; };
    const bool appends = kind == Type::string && oneIn(3);
    const auto target = place(wish, Use::write, appends ? 0 : 2);
    if (!target) return line(";");
    if (appends) return line(update(*target, "+", text(1)).text + ";");
    if (kind == Type::integer) return line(change(*target, between(0, 3)).text + ";");
    if (const auto value = valueFor(*target->type, 2)) line(assignment(*target, *value).text + ";");
}

void Generator::pointerStatement() {
    const size_t at = size_t(below(variables_.size()));
    const auto pointer = std::find_if(variables_.begin() + ptrdiff_t(at), variables_.end(), [&](const Variable& each) {
        return each.value.type->kind == Type::pointer && !each.isCounter && !(current_.isQuiet && each.isOutside);
    });
    if (pointer == variables_.end()) return;
    addressable_ = size_t(pointer - variables_.begin());
    if (const auto value = address(*pointer->value.type, 2)) line(assignment(pointer->value, *value).text + ";");
    addressable_ = SIZE_MAX;
}

// The result goes to a place that the function may read and change, but not move.
void Generator::callStatement() {
    if (functions_.empty()) return;
    const Function callee = oneOf(functions_);
    const auto result = current_.isQuiet && !callee.isQuiet ? std::nullopt : call(callee, 2);
    if (!result) return;
    const Wish takesIt = [&](const Type& type) {
        if (callee.result == &stringType) return type.kind == Type::string;
        return callee.result->isNumber() ? type.isNumber() : &type == callee.result;
    };
    const auto target = callee.result && !oneIn(5) ? place(takesIt, Use::write, 0) : std::nullopt;
    line((target && !namesPointer(*target) ? assignment(*target, *result) : *result).text + ";");
}

void Generator::jumpStatement() {
    const bool returns = jumps_.empty() || oneIn(6);
    if (returns && current_.name == "start") return; // its end notes the variables
    if (!oneIn(8)) line("if (" + test() + ")");
    returns ? returnStatement() : line(oneOf(jumps_) + ";");
}

void Generator::returnStatement() {
    if (!current_.result) return line("return;");
    beginExpression();
    line("return " + converted(*current_.result, *valueFor(*current_.result, 3)).text + ";");
}

Text Generator::test() {
    beginExpression();
    return exact(condition(between(1, 3))).text;
}

void Generator::ifStatement() {
    block("if (" + test() + ") ");
    while (oneIn(4))
        block("else if (" + test() + ") ");
    if (oneIn(2)) block("else ");
}

// A counter ends each loop, whatever else its test says.
void Generator::loop() {
    const Type& type = *oneOf({&charType, &byteType, &intType, &unsignedType, &longType});
    const int rounds = between(1, 4);
    const std::string name = newName("i"), limit = std::to_string(rounds);
    const auto goesOn = [&](const std::string& counting) {
        beginExpression();
        rounds_ *= rounds + 1;
        const Expression inTime{&boolType, "(" + counting + " < " + limit + ")"};
        const Text text = oneIn(2) ? inTime.text : logical(inTime, "&&", condition(2)).text;
        rounds_ /= rounds + 1;
        return text;
    };
    const Text declaration = type.declare(name) + " = 0;";
    const int form = below(4);
    const Text check = goesOn(form == 0 ? name : form == 1 ? name + "++" : "++" + name);
    beginExpression();
    const Text step = oneIn(3) ? ", " + number(2).at(Level::assignment) : "";

    variables_.push_back({.value = {&type, name, Level::postfix, {0, double(rounds)}}, .isCounter = true});
    if (form == 0) {
        loopBody(rounds, "for (" + declaration + " " + check + "; " + name + "++" + step + ") ", "}");
    } else {
        line(declaration);
        if (form == 1) loopBody(rounds, "while (" + check + ") ", "}");
        if (form == 2) loopBody(rounds, "do ", "} while (" + check + ");");
        if (form == 3) loopBody(rounds, "for (;;) { if (!(" + check + ")) break; ", "} }");
    }
    variables_.pop_back();
}

// for (int* p = a; p <= &a[3]; p++)
void Generator::walk() {
    const auto row =
        place([](const Type& type) { return type.kind == Type::array && type.count < 6; }, Use::pointTo, 0);
    if (!row || namesPointer(*row)) return;
    const Type& type = keep({.kind = Type::pointer, .element = row->type->element});
    const std::string name = newName("p");
    const Text last = "&" + element(*row, integer(row->type->count - 1)).text;
    const Text step = oneOf({name + "++", "++" + name, name + " += 1"});
    variables_.push_back({.value = {&type, name}, .isCounter = true});
    loopBody(row->type->count,
             "for (" + type.declare(name) + " = " + row->text + "; " + name + " <= " + last + "; " + step + ") ", "}");
    variables_.pop_back();
}

void Generator::loopBody(int rounds, const Text& head, const Text& tail) {
    jumps_.insert(jumps_.end(), {"break", "continue"});
    rounds_ *= rounds;
    block(head, tail);
    rounds_ /= rounds;
    jumps_.resize(jumps_.size() - 2);
}

void Generator::switchStatement() {
    Expression key = oneIn(3) ? wholeNumber(2) : index(-2, 5, 2);
    key = key.type->size == 4 || key.type->isBool() ? cast(oneIn(2) ? intType : charType, key) : exact(key);
    line("switch (" + key.text + ") {");
    jumps_.push_back("break");
    std::set<int> taken;
    const int sections = below(6), defaultSection = below(8);
    for (int section = 0; section < sections; ++section) {
        const int value = oneIn(6) ? oneOf({-128, 127, 255, -32768, 32767, 65534}) : between(-1, 5);
        const bool isNew = key.type->range().holds({double(value), double(value)}) && taken.insert(value).second;
        if (section != defaultSection && !isNew) continue;
        line(section == defaultSection ? "default: ;" : "case " + std::to_string(value) + ": ;");
        statements(below(3));
        if (!oneIn(3)) line("    break;");
    }
    jumps_.pop_back();
    line("}");
}

void Generator::gotoStatement() {
    const std::string first = newName("label"), second = newName("label"), end = newName("label");
    jumps_.push_back("goto " + end);
    if (oneIn(2)) {
        block("");
    } else if (oneIn(2) || rounds_ > 4) {
        line("goto " + second + ";");
        block(first + ": ", "} goto " + end + ";");
        block(second + ": ", "} goto " + first + ";");
    } else {
        const std::string counter = newName("i");
        line("int " + counter + " = 2;");
        rounds_ *= 2;
        block(first + ": ", "} if (--" + counter + ") goto " + first + ";");
        rounds_ /= 2;
    }
    jumps_.pop_back();
    line(end + ": ;");
}

}
