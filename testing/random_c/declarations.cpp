// A program from top to bottom: its types, variables and functions.

#include "testing/random_c/generator.h"

namespace random_c {

namespace {

const Text helpers{
    R"(void note(long n) { write(n); } )"
    R"(void noteReal(float x) { note(*(long*)&x); } )"
    R"(void noteText(string s) { write("'" + s + "'"); } )",

    "#include <stdint.h>\n"
    R"(int printf(const char*, ...), snprintf(char*, __SIZE_TYPE__, const char*, ...); )"
    R"(int strcmp(const char*, const char*); )"
    R"(typedef struct { char letters[256]; } string; )"
    R"(static void note(int32_t n) { printf("%d ", n); } )"
    R"(static void noteReal(float x) { note((union { float x; int32_t n; }){x}.n); } )"
    R"(static void noteText(string s) { printf("'%s' ", s.letters); } )"
    R"(static int64_t whole(float x) { return x >= -0x1p31f && x < 0x1p32f ? (int64_t)x : 0x80000000; } )"
    R"(static string cut(string s, int capacity) { s.letters[capacity] = 0; return s; } )"
    R"(static string decimal(long long n) { string s; snprintf(s.letters, 256, "%lld", n); return s; } )"
    R"(static int order(string a, string b) { return strcmp(a.letters, b.letters); } )"
    R"(static string joined(string a, string b) { )"
    R"(string s; snprintf(s.letters, 256, "%s%s", a.letters, b.letters); return s; } )"};

const Text hidden = onlyStandard("static ");

}

void Generator::line(const Text& text) { program_ += std::string(size_t(4 * nesting_), ' ') + text + "\n"; }

RandomProgram Generator::program() {
    line(helpers);
    line(hidden + "float tamed(float x) { return x > 100000 || x < -100000 ? 1.25 : x; }");
    numberTypes_ = {&boolType, &charType,     &charType,     &byteType, &byteType, &shortType,        &intType,
                    &intType,  &unsignedType, &unsignedType, &longType, &longType, &unsignedLongType, &floatType};
    for (const int capacity : {between(1, 5), between(6, 20)}) {
        const Text name("string<" + std::to_string(capacity) + ">", "string");
        stringTypes_.push_back(&keep({.kind = Type::string, .name = name, .count = capacity}));
    }
    enumeration();
    overlay();
    for (int count = between(1, 3); count > 0; --count)
        structure();

    current_.isQuiet = true;
    // With one of each there is always something to return.
    for (const Type* type : recordTypes_) {
        variables_.push_back({.value = {type, newName("g")}, .isOutside = true});
        line(hidden + type->declare(variables_.back().value.text) + " = " + initialiser(*type) + ";");
    }
    for (int count = between(6, 12); count > 0; --count)
        oneIn(6) ? pointerVariable(true) : global();
    if (oneIn(2)) property();
    for (int count = between(2, 6); count > 0; --count) {
        function();
        if (oneIn(4)) global();
    }
    start();
    return {program_.dialect, program_.standard};
}

const Type& Generator::numberType() { return *oneOf(numberTypes_); }

// What can be assigned, passed and returned.
const Type& Generator::valueType() {
    if (oneIn(8)) return *oneOf(stringTypes_);
    return oneIn(6) && !recordTypes_.empty() ? *oneOf(recordTypes_) : numberType();
}

const Type& Generator::storedType() {
    const Type* type = &valueType();
    if (oneIn(4)) type = &keep({.kind = Type::array, .count = between(1, type->isNumber() ? 8 : 3), .element = type});
    if (oneIn(16)) type = &keep({.kind = Type::array, .count = between(2, 3), .element = type});
    return *type;
}

void Generator::enumeration() {
    const std::string tag = newName("E");
    std::string members;
    int64_t value = -1;
    for (int count = between(2, 4); count > 0; --count) {
        const std::string name = newName("e");
        const int step = oneOf({1, 1, 1, 5, 130, 300, 33000});
        value += step;
        members += name + (step == 1 ? "" : " = " + std::to_string(value)) + ", ";
        enumerators_.push_back(constant(literalType(value), double(value), name));
    }
    line("enum " + tag + " { " + members + "};");
    Type type = literalType(value);
    type.name.dialect = "enum " + tag;
    numberTypes_.push_back(&keep(type));
}

// Its first member covers the others, which so have a value from the start.
void Generator::overlay() {
    const Type& bytes = keep({.kind = Type::array, .count = 4, .element = oneIn(2) ? &charType : &byteType});
    Type type{.kind = Type::overlay, .name = "union " + newName("U")};
    Text body;
    for (const Type* each : {&longType, &bytes, oneIn(2) ? &intType : &unsignedType, &byteType}) {
        type.members.push_back({newName("m"), each});
        body += each->declare(type.members.back().name) + "; ";
    }
    line(type.name + " { " + body + "};");
    recordTypes_.push_back(&keep(type));
}

void Generator::structure() {
    Type type{.kind = Type::structure, .name = "struct " + newName("S")};
    Text body;
    const auto add = [&](const Type& memberType) {
        type.members.push_back({newName("m"), &memberType});
        body += memberType.declare(type.members.back().name) + "; ";
    };
    add(numberType());
    for (int count = below(4); count > 0; --count) {
        if (!oneIn(3)) {
            add(oneIn(2) ? numberType() : storedType());
            continue;
        }
        Type field = *oneOf({&boolType, &charType, &byteType, &intType, &unsignedType});
        for (int fields = between(1, 3); fields > 0; --fields) {
            field.bits = between(1, oneIn(3) ? 8 * field.size : 5);
            add(keep(field));
        }
    }
    if (oneIn(4)) line({"#pragma pack(" + std::to_string(oneOf({1, 2, 4})) + ")", ""});
    line(type.name + " { " + body + "};");
    recordTypes_.push_back(&keep(type));
}

Text Generator::initialiser(const Type& type) {
    if (type.kind == Type::real) return (oneIn(2) ? realLiteral() : literal()).text;
    if (type.isBool()) return converted(type, literal()).text;
    if (type.kind == Type::integer) return literal().text;
    if (type.kind == Type::string) {
        const std::string letters = stringLiteral().text.dialect;
        return {letters, "{" + letters.substr(0, std::min(letters.size() - 1, size_t(type.count) + 1)) + "\"}"};
    }
    const int all = type.kind == Type::array ? type.count : type.kind == Type::overlay ? 1 : int(type.members.size());
    Text list;
    for (int at = 0, given = oneIn(4) ? between(1, all) : all; at < given; ++at)
        list.addToList(initialiser(type.element ? *type.element : *type.members[size_t(at)].type));
    return "{" + list + "}";
}

void Generator::global() {
    const Type& type = storedType();
    const std::string name = newName("g");
    const Text declaration = (oneIn(4) ? "static " : hidden) + type.declare(name);
    if (oneIn(8)) {
        line(declaration + ";");
    } else if (type.isNumber() && oneIn(3)) {
        const Text value = converted(type, number(2)).at(Level::assignment);
        line(declaration + Text(" = " + value.dialect + ";", ";"));
        lateInitialisations_ += name + " = " + value.standard + "; ";
    } else {
        line(declaration + " = " + initialiser(type) + ";");
    }
    variables_.push_back({.value = {&type, name}, .isOutside = true});
}

// To standard C it is the variable that lies behind it.
void Generator::property() {
    const Type& type = oneIn(5) ? *oneOf(stringTypes_) : numberType();
    const std::string name = newName("q"), store = newName("g");
    const std::string getter = type.declare("get()").dialect,
                      setter = "void set(" + type.declare("value").dialect + ")";
    line(hidden + type.declare(store) + " = " + initialiser(type) + ";");
    line({"property " + name + " { " + getter + "; " + setter + "; };", ""});
    line({getter + " { return " + store + "; } " + setter + " { " + store + " = value; }", ""});
    variables_.push_back({.value = {&type, {name, store}}, .isOutside = true, .isProperty = true});
}

void Generator::local() {
    const Type& type = storedType();
    const std::string name = newName("v");
    const bool isStatic = !current_.isQuiet && oneIn(6);
    const auto value = isStatic || type.kind == Type::array || oneIn(5) ? std::nullopt : valueFor(type, 2);
    const Text first = value ? converted(type, *value).at(Level::assignment) : initialiser(type);
    line((isStatic ? "static " : "") + type.declare(name) + " = " + first + ";");
    variables_.push_back({.value = {&type, name}, .isPrivate = contains(type, &Type::isNumber) && oneIn(2)});
}

void Generator::pointerVariable(bool isGlobal) {
    const bool hasNeighbours = oneIn(2);
    const Type::Kind kind = oneOf({Type::integer, Type::integer, Type::real, Type::structure, Type::overlay});
    const Wish suits = [&](const Type& type) {
        if (hasNeighbours) return type.kind == Type::array && type.count >= 3;
        return type.kind == kind && !type.bits;
    };
    const auto example = place(suits, Use::pointTo, 0);
    if (!example) return;
    const Type* target = hasNeighbours ? example->type->element : example->type;
    const Type& type = keep({.kind = Type::pointer, .element = target, .hasNeighbours = hasNeighbours});
    const std::string name = newName("p");
    const Text value = address(type, 2)->at(Level::assignment);
    if (isGlobal) {
        line(hidden + type.declare(name) + Text(" = " + value.dialect + ";", ";"));
        lateInitialisations_ += name + " = " + value.standard + "; ";
    } else {
        line(type.declare(name) + " = " + value + ";");
    }
    variables_.push_back({.value = {&type, name}, .isOutside = isGlobal});
}

Text Generator::parameter(Function& function, bool isLast) {
    const Type* type = &valueType();
    if (oneIn(6)) {
        function.parameters.push_back({type, true});
        const std::string name = newName("r");
        variables_.push_back({.value = {type, {name, "(*" + name + ")"}}, .isOutside = true});
        return type->declare(Text("&", "*") + name);
    }
    if (oneIn(8)) type = &keep({.kind = Type::pointer, .element = type, .hasNeighbours = oneIn(4)});
    function.parameters.push_back({type, false});
    const std::string name = newName(type->kind == Type::pointer ? "p" : "a");
    variables_.push_back({.value = {type, name}, .isPrivate = type->isNumber() && oneIn(2)});
    if (!isLast || !type->isNumber() || oneIn(2)) return type->declare(name);
    const Expression usual = function.parameters.back().usual.emplace(oneIn(6) ? realLiteral() : literal());
    return type->declare(name) + Text(" = " + usual.text.dialect, "");
}

void Generator::function() {
    const size_t globals = variables_.size();
    current_ = {.name = newName("f"), .isQuiet = !oneIn(3)};
    if (current_.isQuiet || !oneIn(3)) current_.result = &valueType();
    // A result is written straight to where it is wanted, and so may be longer than its type says.
    if (current_.result && current_.result->kind == Type::string) current_.result = &stringType;
    Text parameters;
    for (int count = below(5); count > 0; --count)
        parameters.addToList(parameter(current_, count == 1));

    callCounters_.push_back(newName("calls"));
    line(hidden + "long " + callCounters_.back() + ";");
    const Text head = current_.name + "(" + parameters + ")";
    line((oneIn(4) ? "static " : hidden) + (current_.result ? current_.result->declare(head) : "void " + head) + " {");
    ++nesting_;
    line(callCounters_.back() + "++;");
    for (int count = below(7); count > 0; --count)
        statement();
    if (current_.result) returnStatement();
    --nesting_;
    line("}");

    variables_.erase(variables_.begin() + ptrdiff_t(globals), variables_.end());
    ++current_.cost;
    functions_.push_back(std::exchange(current_, {.name = "", .isQuiet = true}));
}

void Generator::start() {
    current_ = {.name = "start"};
    const Text steps = stepsThroughReferences();
    line("void start() { " + onlyStandard(lateInitialisations_));
    ++nesting_;
    line(steps);
    for (int count = between(2, 5); count > 0; --count) {
        beginExpression();
        local();
    }
    for (int count = between(15, 30); count > 0; --count) {
        current_.cost /= 2;
        statement();
    }
    for (const Variable& variable : variables_)
        noteAll(variable.value);
    for (const std::string& counter : callCounters_)
        line("note(" + counter + ");");
    --nesting_;
    line("}");
}

void Generator::noteAll(const Expression& value) {
    const Type& type = *value.type;
    switch (type.kind) {
    case Type::integer: return line("note(" + exact(value).at(Level::assignment) + ");");
    case Type::real: return line("noteReal(" + value.at(Level::assignment) + ");");
    case Type::string: return line("noteText(" + value.at(Level::assignment) + ");");
    case Type::pointer: return noteAll(element(value, integer(0)));
    case Type::overlay: return noteAll(member(value, type.members.front()));
    case Type::structure:
        for (const Member& each : type.members)
            noteAll(member(value, each));
        return;
    case Type::array:
        const std::string name = newName("i");
        line("for (int " + name + " = 0; " + name + " < " + std::to_string(type.count) + "; " + name + "++) {");
        ++nesting_;
        noteAll(element(value, {&intType, name}));
        --nesting_;
        line("}");
    }
}

}

RandomProgram makeRandomProgram(uint32_t seed) { return random_c::Generator(seed).program(); }
