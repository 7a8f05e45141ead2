// Every operator with every two types of numbers, computed by the device and by this program.

#include "testing/devices/application_of.h"

#include <cmath>

namespace {

struct Type {
    const char* name;
    int width;
    bool isUnsigned;
    std::vector<double> values;
};

const std::vector<Type> types{
    {"Byte", 8, true, {0, 1, 7, 200, 255}},
    {"Char", 8, false, {0, 1, -1, -128, 127}},
    {"Word", 16, true, {0, 3, 255, 40000, 65535}},
    {"Short", 16, false, {0, -1, -32768, 300, 32767}},
    {"Dword", 32, true, {0, 2, 65536, 2147483648, 4294967295}},
    {"Long", 32, false, {0, -1, -2147483648, 100000, 2147483647}},
    {"Real", 32, false, {0, 1.5, -2.25, 100000, 3.75}},
};
bool isReal(const Type& type) { return !std::strcmp(type.name, "Real"); }

// A calculation takes the widest type, and of two types of one width the unsigned one.
bool isUnsigned(const Type& a, const Type& b) {
    for (const char* name : {"Dword", "Long", "Word", "Short", "Byte"})
        for (const Type* type : {&a, &b})
            if (!std::strcmp(type->name, name)) return type->isUnsigned;
    return false;
}

uint32_t bits(double value) { return uint32_t(int64_t(value)); }

struct Operator {
    const char* name;
    uint32_t (*ofUnsigned)(uint32_t a, uint32_t b);
    int64_t (*ofSigned)(int64_t a, int64_t b) = nullptr; // where it differs
    float (*ofReals)(float a, float b) = nullptr;        // none: reals lose their fraction first
};

const Operator operators[] = {
    {"+", [](uint32_t a, uint32_t b) { return a + b; }, nullptr, [](float a, float b) { return a + b; }},
    {"-", [](uint32_t a, uint32_t b) { return a - b; }, nullptr, [](float a, float b) { return a - b; }},
    {"*", [](uint32_t a, uint32_t b) { return a * b; }, nullptr, [](float a, float b) { return a * b; }},
    {"/", [](uint32_t a, uint32_t b) { return a / b; }, [](int64_t a, int64_t b) { return a / b; },
     [](float a, float b) { return a / b; }},
    {"Mod", [](uint32_t a, uint32_t b) { return a % b; }, [](int64_t a, int64_t b) { return a % b; }},
    {"And", [](uint32_t a, uint32_t b) { return a & b; }},
    {"Or", [](uint32_t a, uint32_t b) { return a | b; }},
    {"Xor", [](uint32_t a, uint32_t b) { return a ^ b; }},
    {"Shl", [](uint32_t a, uint32_t b) { return a << (b & 31); }},
    {"Shr", [](uint32_t a, uint32_t b) { return a >> (b & 31); }},
};

struct Condition {
    const char* expression;
    bool (*holds)(double a, double b);
};

const Condition conditions[] = {
    {"a = b", [](double a, double b) { return a == b; }},
    {"a <> b", [](double a, double b) { return a != b; }},
    {"a < b", [](double a, double b) { return a < b; }},
    {"a > b", [](double a, double b) { return a > b; }},
    {"a <= b", [](double a, double b) { return a <= b; }},
    {"a >= b", [](double a, double b) { return a >= b; }},
    {"Not (a < b)", [](double a, double b) { return !(a < b); }},
    {"a >= b And a <> b", [](double a, double b) { return a > b; }},
    {"a = b Or b < a", [](double a, double b) { return a >= b; }},
};

// One result and the text of its calculation.
template <class T> using Results = std::vector<std::pair<T, std::string>>;

struct Expected {
    Results<uint32_t> integers;
    Results<float> reals;
};

Expected expected(const Type& left) {
    Expected all;
    for (const Type& right : types) {
        bool unsignedPair = isUnsigned(left, right), realPair = isReal(left) || isReal(right);
        auto operand = [&](double value) {
            return realPair ? double(float(value)) : unsignedPair ? double(bits(value)) : double(int32_t(bits(value)));
        };
        for (double a : left.values)
            for (double b : right.values) {
                auto text = [&](const char* name) {
                    return text::format("%s %.10g %s %s %.10g", left.name, a, name, right.name, b);
                };
                for (const Operator& operation : operators) {
                    bool isDivision = operation.ofSigned;
                    if (realPair && operation.ofReals)
                        all.reals.push_back(
                            {isDivision && !b ? 0 : operation.ofReals(float(a), float(b)), text(operation.name)});
                    else if (isDivision && !b)
                        all.integers.push_back({0, text(operation.name)});
                    else if (isDivision && (realPair || !unsignedPair))
                        all.integers.push_back(
                            {uint32_t(operation.ofSigned(int32_t(bits(a)), int32_t(bits(b)))), text(operation.name)});
                    else
                        all.integers.push_back({operation.ofUnsigned(bits(a), bits(b)), text(operation.name)});
                }
                for (const Condition& condition : conditions)
                    all.integers.push_back({condition.holds(operand(a), operand(b)), text(condition.expression)});
            }
    }
    return all;
}

// Dim values_Byte(5) As Byte = {0,1,7,200,255}
std::string tables() {
    std::string source;
    for (const Type& type : types) {
        std::string values;
        for (double value : type.values)
            values += (values.empty() ? "" : ",") + text::format("%.10g", value);
        source += text::format("Dim values_%s(%d) As %s = {%s}\n", type.name, type.values.size(), type.name, values);
    }
    return source;
}

std::string calculations(const Type& left, const Type& right) {
    std::string source = text::format("Sub %s_with_%s()\nDim i As Byte\nDim j As Byte\nDim a As %s\nDim b As %s\n"
                                      "For i = 0 To 4\nFor j = 0 To 4\na = values_%s(i)\nb = values_%s(j)\n",
                                      left.name, right.name, left.name, right.name, left.name, right.name);
    for (const Operator& operation : operators) {
        const char* keep = operation.ofReals && (isReal(left) || isReal(right)) ? "keep_real" : "keep";
        std::string line = text::format("%s(a %s b)", keep, operation.name);
        source += operation.ofSigned ? text::format("If b <> 0 Then %s Else %s(0)\n", line, keep) : line + "\n";
    }
    for (const Condition& condition : conditions)
        source += text::format("keep(%s)\n", condition.expression);
    return source + "Next\nNext\nEnd Sub\n";
}

// The memory holds the results for one type on the left, which a key chooses.
std::string calculator() {
    std::string source = tables() + R"(
Dim integers(4000) As Long
Dim reals(4000) As Real
Dim integer_count As Word
Dim real_count As Word
Sub keep(value As Long)
    integers(integer_count) = value
    integer_count = integer_count + 1
End Sub
Sub keep_real(value As Real)
    reals(real_count) = value
    real_count = real_count + 1
End Sub
Sub on_sys_init()
    keypad.panel = True
    keypad.nokey = 255
    keypad.enabled = True
End Sub
)";
    std::string calls;
    for (size_t key = 0; key < types.size(); ++key)
        for (const Type& right : types) {
            source += calculations(types[key], right);
            calls += text::format("If key = %d Then %s_with_%s()\n", key, types[key].name, right.name);
        }
    return source +
           "Sub on_key(action As Byte, key As Byte)\nIf action <> KEY_PRESSED Then Exit Sub\n"
           "integer_count = 0\nreal_count = 0\n" +
           calls + "End Sub\n";
}

template <class T> void expectSame(const std::vector<T>& results, const Results<T>& expected) {
    for (size_t i = 0; i < results.size(); ++i)
        EXPECT_EQ(results[i], expected[i].first) << expected[i].second;
}

TEST(Computing, EveryOperatorWithEveryTwoTypes) {
    Application application = applicationOf(calculator());
    for (uint8_t key = 0; key < types.size(); ++key) {
        application.press(key);
        auto [integers, reals] = expected(types[key]);
        ASSERT_EQ(application.value<uint16_t>("integer_count"), integers.size());
        ASSERT_EQ(application.value<uint16_t>("real_count"), reals.size());
        expectSame(application.values<uint32_t>("integers", integers.size()), integers);
        expectSame(application.values<float>("reals", reals.size()), reals);
    }
}

double converted(double value, const Type& to) {
    if (isReal(to)) return float(value);
    uint32_t low = bits(value) << (32 - to.width);
    return to.isUnsigned ? double(low >> (32 - to.width)) : double(int32_t(low) >> (32 - to.width));
}

// Directly, and by way of a text.
TEST(Computing, EveryConversion) {
    std::string source = tables() + "Dim results(490) As String(16)\nDim count As Word\nSub on_sys_init()\n"
                                    "Dim i As Byte\nDim text As String\n";
    for (const Type& to : types)
        source += text::format("Dim as_%s As %s\n", to.name, to.name);
    Results<std::string> expected;
    for (const Type& from : types) {
        source += text::format("For i = 0 To 4\ntext = values_%s(i)\n", from.name);
        for (const Type& to : types)
            source += text::format("as_%s = values_%s(i)\nresults(count) = as_%s\nas_%s = text\n"
                                   "results(count + 1) = as_%s\ncount = count + 2\n",
                                   to.name, from.name, to.name, to.name, to.name);
        source += "Next\n";
        for (double value : from.values)
            for (const Type& to : types)
                for (const char* way : {"", " by way of a text"})
                    expected.push_back({text::format("%.10g", converted(value, to)),
                                        text::format("%s %.10g as %s%s", from.name, value, to.name, way)});
    }
    expectSame(applicationOf(source + "End Sub\n").texts("results", expected.size(), 16), expected);
}

TEST(Texts, AreJoinedAndCompared) {
    const std::vector<std::string> texts{"", "a", "ab", "b", "B"};
    std::string source =
        "Dim texts(5) As String(2) = {\"\", \"a\", \"ab\", \"b\", \"B\"}\nDim results(25) As String(16)\n"
        "Dim count As Byte\nSub on_sys_init()\nDim i As Byte\nDim j As Byte\nDim a As String\n"
        "Dim b As String(4)\nFor i = 0 To 4\nFor j = 0 To 4\na = texts(i)\nb = texts(j)\n"
        "results(count) = a + \"-\" + b\n";
    for (const Condition& condition : conditions)
        source += text::format("If %s Then results(count) = results(count) + \"1\" Else results(count) = "
                               "results(count) + \"0\"\n",
                               condition.expression);
    Application application = applicationOf(source + "count = count + 1\nNext\nNext\nEnd Sub\n");
    Results<std::string> expected;
    for (const std::string& a : texts)
        for (const std::string& b : texts) {
            std::string result = a + "-" + b;
            for (const Condition& condition : conditions)
                result += condition.holds(a.compare(b), 0) ? '1' : '0';
            expected.push_back({result, a + " and " + b});
        }
    expectSame(application.texts("results", expected.size(), 16), expected);
}

}
