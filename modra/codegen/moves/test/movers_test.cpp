#include "modra/codegen/test/test_program.h"

namespace {

using namespace std::string_literals;

template <class T> std::string bytesOf(T number) { return {reinterpret_cast<const char*>(&number), sizeof number}; }

struct Movers : TestProgram {
    // What `source` holds, and then `target`. Bytes of the target beyond these stay as they were.
    struct Case {
        Type target, source;
        std::string given, expected;
    };
    static constexpr char untouched = '\xA5';

    std::string contentsOf(const std::string& name) { return {memoryOf(name).begin(), memoryOf(name).end()}; }

    // A member between two others, of a structure that is named or reached by a pointer.
    Operand boxed(const std::string& name, const Type& type) {
        return global(name, structure(name.c_str(), {int32, type, int32}));
    }
    Operand middleOf(const Operand& box, bool throughPointer) const {
        return member(throughPointer ? apply(EKvUnOp_Indir, apply(EKvUnOp_Addr, box)) : box, "b");
    }

    // A string keeps its capacity.
    std::string filled(const std::string& name, const Type& type) {
        std::string contents(memoryOf(name).size(), untouched);
        if (com::get(*type, &IKvType::get_Type) == EKvType_String) contents[5] = char(sizeOf(type) - 2);
        std::ranges::copy(contents, memoryOf(name).begin());
        return contents;
    }

    // Each between variables, between members, between references, and from a constant into a member.
    void expectMoves(const std::vector<Case>& cases, bool fromConstants) {
        enum Way { variables, members, references, constant };
        const int ways = fromConstants ? 4 : 3;
        const auto nameOf = [](const char* what, size_t index, int way) {
            return text::format("%s %d.%d", what, index, way);
        };
        for (size_t index = 0; index < cases.size(); ++index)
            for (int way = 0; way < ways; ++way) {
                const Case& each = cases[index];
                const Operand source = boxed(nameOf("source", index, way), each.source);
                const Operand target = boxed(nameOf("target", index, way), each.target);
                const Operand plainSource = global(nameOf("plain source", index, way), each.source);
                const Operand plainTarget = global(nameOf("plain target", index, way), each.target);
                define(nameOf("move", index, way), [&] {
                    if (way == variables) return assign(plainTarget, plainSource);
                    const Operand into = middleOf(target, way == references);
                    std::string image = each.given;
                    image.resize(sizeOf(each.source));
                    assign(into, way == constant ? this->constant(resultOf(*constants, &IKvConstMgr::CreateValue,
                                                                           each.source.get(), image.data()))
                                                 : middleOf(source, way == references));
                });
            }
        load();

        for (size_t index = 0; index < cases.size(); ++index)
            for (int way = 0; way < ways; ++way) {
                const Case& each = cases[index];
                const std::string target = nameOf("target", index, way), plain = nameOf("plain target", index, way);
                std::string expected = filled(target, each.target);
                std::ranges::copy(expected.substr(4, sizeOf(each.target)), memoryOf(plain).begin());
                expected.replace(4, each.expected.size(), each.expected);
                filled(nameOf("source", index, way), each.source);
                std::ranges::copy(each.given, memoryOf(nameOf("source", index, way)).begin() + 4);
                std::ranges::copy(each.given, memoryOf(nameOf("plain source", index, way)).begin());

                run(nameOf("move", index, way));
                EXPECT_EQ(contentsOf(way == variables ? plain : target),
                          way == variables ? expected.substr(4, sizeOf(each.target)) : expected)
                    << signatureOf(each.target) << " = " << signatureOf(each.source) << ", way " << way;
            }
    }

    std::string address(uint32_t value) const { return bytesOf(value).substr(0, size_t(device.dataBits / 8)); }
};
INSTANTIATE_TEST_SUITE_P(, Movers, bothWidths, nameOfWidth);

TEST_P(Movers, ConvertEveryNumberToEveryOther) {
    const std::pair<Type, double> sources[] = {{boolean, 1},        {int8, -128},    {byte, 255},
                                               {int16, -32768},     {word, 65535},   {int32, -70000},
                                               {dword, 4000000000}, {real, -300.75}, {real, 3e9}};
    const auto imageOf = [&](const Type& type, double value) {
        return type == real ? bytesOf(float(value)) : bytesOf(int64_t(value)).substr(0, sizeOf(type));
    };
    std::vector<Case> cases;
    for (const Type& target : {int8, byte, int16, word, int32, dword, real})
        for (const auto& [source, value] : sources)
            cases.push_back({target, source, imageOf(source, value), imageOf(target, value)});
    for (const auto& [source, value] : sources)
        cases.push_back(
            {boolean, source, imageOf(source, value), sizeOf(source) == 1 ? imageOf(boolean, value) : "\1"});
    for (const double value : {0.25, -0.0})
        cases.push_back({boolean, real, imageOf(real, value), std::string(1, value != 0)});
    cases.push_back({boolean, int32, "\0\0\1"s, "\1"});
    cases.push_back({boolean, int32, bytesOf(0), "\0"s});
    cases.push_back({boolean, word, "\0\1"s, "\1"});
    cases.push_back({boolean, pointer(int8), address(0x8000), "\1"});
    cases.push_back({pointer(int8), word, "\x00\x80"s, address(0x8000)});
    cases.push_back({int32, pointer(int8), address(0x8000), bytesOf(0x8000)});
    cases.push_back({pointer(real), pointer(int8), address(0x12345678), address(0x12345678)});
    cases.push_back({int32, enumeration("signs", {-1, 1}), "\xFF", bytesOf(-1)});
    expectMoves(cases, true);
}

TEST_P(Movers, LeaveTheBitsAroundAFieldAlone) {
    const Type small = bitField(int8, 2, 3), wide = bitField(word, 4, 9);
    expectMoves({{small, int32, bytesOf(-2), "\xB9"},
                 {small, real, bytesOf(2.5f), "\xA9"},
                 {wide, byte, "\xFF", "\xF5\xAF"},
                 {wide, small, "\x1C", "\xF5\xBF"},
                 {int32, small, "\x14", bytesOf(-3)},
                 {real, wide, "\xFF\xFF", bytesOf(511.0f)},
                 {real, small, "\x14", bytesOf(-3.0f)},
                 {bitField(boolean, 2, 1), byte, "\2", "\xA5"},
                 {bitField(boolean, 2, 1), word, "\0\1"s, "\xA5"},
                 {bitField(boolean, 2, 1), word, "\0\0"s, "\xA1"},
                 {boolean, wide, "\0\x10"s, "\1"}},
                true);
}

TEST_P(Movers, TurnNumbersIntoTextAndBack) {
    expectMoves({{string(11), int8, "\x80", "\4\13-128"},
                 {string(11), word, "\xFF\xFF",
                  "\5\13"
                  "65535"},
                 {string(11), int32, bytesOf(-70000), "\6\13-70000"},
                 {string(11), dword, bytesOf(4000000000u),
                  "\12\13"
                  "4000000000"},
                 {string(2), int16, bytesOf(int16_t(1234)),
                  "\2\2"
                  "12"},
                 {string(11), real, bytesOf(2.5f),
                  "\3\13"
                  "2.5"},
                 {string(11), bitField(int8, 2, 3), "\x14", "\2\13-3"},
                 {int8, string(6), "\2\6-5", "\xFB"},
                 {word, string(6),
                  "\3\6"
                  "300",
                  "\x2C\x01"},
                 {bitField(word, 4, 9), string(6),
                  "\3\6"
                  "255",
                  "\xF5\xAF"},
                 {int32, string(6), "\6\6-70000", bytesOf(-70000)},
                 {real, string(6),
                  "\3\6"
                  "2.5",
                  bytesOf(2.5f)}},
                false);
}

TEST_P(Movers, CopyNoMoreBytesThanBothSidesHave) {
    const Type three = structure("three", {int8, int16}), four = structure("four", {int16, int16});
    expectMoves({{string(5), string(3), "\3\3xyz", "\3\5xyz"},
                 {string(2), string(3), "\3\3xyz", "\2\2xy"},
                 {string(5), array(byte, 3), "x\0z"s, "\3\5x\0z"s},
                 {array(int8, 4), string(3), "\2\3xy", "xy\0\0"s},
                 {three, string(5), "\5\5vwxyz", "vwx"},
                 {three, three, "xyz", "xyz"},
                 {four, four, "wxyz", "wxyz"},
                 {array(int8, 1), array(int8, 1), "x", "x"},
                 {array(int8, 2), array(int8, 2), "xy", "xy"},
                 {array(int8, 3), array(int8, 2), "x\0"s, "x\0"s},
                 {array(int8, 9), array(int8, 2), "x\0"s, "x\0"s},
                 {array(int8, 2), array(int8, 4), "wxyz", "wx"},
                 {array(int8, 4), array(int8, 3), "xyz", "xyz"},
                 {array(int8, 300), array(int8, 300), std::string(300, 'x'), std::string(300, 'x')}},
                true);
}

TEST_P(Movers, CopyBetweenStringsAndAtMost255Bytes) {
    const std::string longest(255, 'x');
    expectMoves({{string(5), structure("three", {int8, int16}), "xyz", "\3\5xyz"},
                 {string(255), array(byte, 300), longest + "more", "\xFF\xFF" + longest},
                 {array(byte, 300), string(255), "\xFF\xFF" + longest, longest}},
                false);
}

TEST_P(Movers, PointToTheFirstElementOrCharacter) {
    const Operand letters = boxed("letters", string(5)), numbers = boxed("numbers", array(int16, 2));
    const Operand pointers = global("pointers", array(pointer(nothing), 4));
    define("point", [&] {
        LONG index = 0;
        for (const Operand& box : {letters, numbers})
            for (bool throughPointer : {false, true}) {
                const Operand target = apply(pointers, EKvBinOp_Idx, constant(index++));
                assign(target, middleOf(box, throughPointer));
            }
    });
    load();
    run("point");
    const std::string character = address(device.addressOf("letters") + 6),
                      element = address(device.addressOf("numbers") + 4);
    EXPECT_EQ(contentsOf("pointers"), character + character + element + element);
}

TEST_P(Movers, RefuseWithTheReason) {
    const Operand i = global("i", int16), p = global("p", pointer(int8)), s = global("s", string(3));
    const Operand plain = global("plain", structure("plain", {int8})),
                  holder = global("holder", structure("holder", {string(3)}));
    const auto accessor = [&](const char* name) { return com::get(*named(name), &IKvCodeGenValue::get_Function); };
    declare(resultOf(*functions, &IKvFunctionMgr::CreateProperty, Bstr("in"), accessor("lamp_get").get(), nullptr));
    declare(resultOf(*functions, &IKvFunctionMgr::CreateProperty, Bstr("out"), nullptr, accessor("lamp_set").get()));
    const std::tuple<Operand, Operand, const char*> cases[] = {
        {constant(1), i, "not an l-value"},
        {plain, holder, "cannot move values of these types"},
        {plain, constant(1), "cannot cast values"},
        {i, named("out"), "cannot read from write-only property 'out'"},
        {named("in"), i, "cannot write to read-only property 'in'"},
        {holder, s, "It's unsafe to assign strings to non-POD types"},
        {p, constant(literal("abc")), "invalid pointer assignment"},
    };
    for (const auto& [target, source, reason] : cases)
        EXPECT_EQ(failureOf([&] { assign(target, source); }), reason);

    const Ref<IKvVariable> reference = variable("reference", pointer(int32, EKvType_Reference));
    EXPECT_EQ(failureOf([&] {
                  com::check(
                      moves->CodeGenMoveRef(reference.get(), com::get(*i, &IKvCodeGenValue::get_Variable).get()));
              }),
              "cannot move references of these types");
}

}
