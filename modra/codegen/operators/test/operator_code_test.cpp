#include "modra/codegen/test/test_program.h"

#include <bit>
#include <cmath>

namespace {

// A numeric type, and values at its edges.
struct Numeric {
    const char* name;
    EKvType kind;
    int size;
    bool isSigned;
    std::vector<double> edges;

    bool isFloat() const { return kind == EKvType_Float; }
    uint32_t imageOf(double value) const {
        return isFloat() ? std::bit_cast<uint32_t>(float(value)) : uint32_t(int64_t(value));
    }
};

const Numeric numerics[] = {
    {"bool", EKvType_Bool, 1, false, {0, 1}},
    {"char", EKvType_Int8, 1, true, {-128, -1, 0, 7, 127}},
    {"byte", EKvType_UInt8, 1, false, {0, 3, 128, 255}},
    {"short", EKvType_Int16, 2, true, {-32768, -1, 0, 15, 32767}},
    {"word", EKvType_UInt16, 2, false, {0, 1, 32768, 65535}},
    {"long", EKvType_Int32, 4, true, {-2147483648.0, -1, 0, 31, 65536, 2147483647}},
    {"dword", EKvType_UInt32, 4, false, {0, 2, 65536, 2147483648.0, 4294967295.0}},
    {"float", EKvType_Float, 4, true, {-2.5, -1, 0, 127, 3e9}},
};

bool divides(LONG kind) { return kind == EKvBinOp_Div || kind == EKvBinOp_Mod; }

// How the dialect computes with two integers: they are extended by their own signs to the width of the computation,
// and then read with the sign of the pair. That width is the registers' at least.
struct Integers {
    int resultBits, bits;
    bool isSigned;

    Integers(const Numeric& left, const Numeric& right, int registerBits)
        : resultBits(std::max(left.size, right.size) == 4 ? 32 : 16), bits(std::max(resultBits, registerBits)),
          isSigned(left.size == right.size ? left.isSigned && right.isSigned
                                           : (left.size > right.size ? left : right).isSigned) {}

    uint64_t unsignedOf(double value) const { return uint64_t(int64_t(value)) & ((uint64_t(1) << bits) - 1); }
    int64_t valueOf(double value) const {
        return isSigned ? int64_t(unsignedOf(value) << (64 - bits)) >> (64 - bits) : int64_t(unsignedOf(value));
    }

    // Nothing where the result is the device's own affair.
    std::optional<uint64_t> compute(EKvBinOp kind, double left, double right) const {
        const int64_t a = valueOf(left), b = valueOf(right);
        const bool shifts = kind == EKvBinOp_Shl || kind == EKvBinOp_Shr;
        if ((divides(kind) && b == 0) || (shifts && (right < 0 || right >= resultBits))) return {};
        switch (kind) {
        case EKvBinOp_Add: return a + b;
        case EKvBinOp_Sub: return a - b;
        case EKvBinOp_Mul: return uint64_t(a) * uint64_t(b);
        case EKvBinOp_Div: return a / b;
        case EKvBinOp_Mod: return a % b;
        case EKvBinOp_Shl: return uint64_t(a) << b;
        case EKvBinOp_Shr: return unsignedOf(left) >> b;
        case EKvBinOp_And: return a & b;
        case EKvBinOp_Xor: return a ^ b;
        default: return a | b;
        }
    }
};

struct OperatorCode : TestProgram {
    void put(const std::string& name, const Numeric& type, double value) {
        const uint32_t image = type.imageOf(value);
        std::memcpy(memoryOf(name).data(), &image, size_t(type.size));
    }
    uint32_t imageOf(const std::string& name) {
        const std::span<uint8_t> bytes = memoryOf(name);
        uint32_t image = 0;
        std::memcpy(&image, bytes.data(), bytes.size());
        return image;
    }

    void declareOperands() {
        for (const Numeric& type : numerics)
            for (const char* side : {"left ", "right "})
                global(side + std::string(type.name), simple(type.kind));
    }
    static void forEachPair(const std::function<void(const Numeric&, const Numeric&, const std::string&)>& visit) {
        for (const Numeric& left : numerics)
            for (const Numeric& right : numerics)
                visit(left, right, text::format("%s with %s", left.name, right.name));
    }
    // Runs the function of each pair of types on all their edges.
    void
    runOnEdges(const std::function<void(const Numeric&, double, const Numeric&, double, const std::string&)>& check) {
        forEachPair([&](const Numeric& left, const Numeric& right, const std::string& name) {
            for (double a : left.edges)
                for (double b : right.edges) {
                    put("left " + std::string(left.name), left, a);
                    put("right " + std::string(right.name), right, b);
                    run(name);
                    check(left, a, right, b, name);
                }
        });
    }
};
INSTANTIATE_TEST_SUITE_P(, OperatorCode, bothWidths, nameOfWidth);

TEST_P(OperatorCode, ComputesWithEveryPairOfNumericTypes) {
    const auto lastFor = [](const Numeric& left, const Numeric& right) {
        return left.isFloat() || right.isFloat() ? EKvBinOp_Div : EKvBinOp_Or;
    };
    const auto result = [](const std::string& pair, LONG kind) { return pair + " " + std::to_string(kind); };
    declareOperands();
    forEachPair([&](const Numeric& left, const Numeric& right, const std::string& name) {
        const Operand x = named("left " + std::string(left.name)), y = named("right " + std::string(right.name));
        for (LONG kind = 0; kind <= lastFor(left, right); ++kind)
            global(result(name, kind), resultOf(*operators, &IKvOperatorMgr::GetBinaryOperatorType, EKvBinOp(kind),
                                                typeOf(x).get(), typeOf(y).get()));
        for (bool dividing : {false, true})
            define(dividing ? name + " divided" : name, [&] {
                for (LONG kind = 0; kind <= lastFor(left, right); ++kind)
                    if (divides(kind) == dividing) assign(named(result(name, kind)), apply(x, EKvBinOp(kind), y));
            });
    });
    load();

    runOnEdges([&](const Numeric& left, double a, const Numeric& right, double b, const std::string& name) {
        if (b != 0) run(name + " divided");
        if (left.isFloat() || right.isFloat()) {
            const float x = float(a), y = float(b), expected[] = {x + y, x - y, x * y, x / y};
            for (LONG kind = 0; kind <= (y ? EKvBinOp_Div : EKvBinOp_Mul); ++kind)
                EXPECT_EQ(read<float>(result(name, kind)), expected[kind])
                    << result(name, kind) << ": " << a << ", " << b;
            return;
        }
        const Integers pair(left, right, device.dataBits);
        for (LONG kind = 0; kind <= EKvBinOp_Or; ++kind) {
            const std::optional<uint64_t> expected = pair.compute(EKvBinOp(kind), a, b);
            if (!expected) continue;
            EXPECT_EQ(imageOf(result(name, kind)), pair.resultBits == 16 ? uint16_t(*expected) : uint32_t(*expected))
                << result(name, kind) << ": " << a << ", " << b;
        }
    });
}

TEST_P(OperatorCode, ComparesEveryPairOfNumericTypes) {
    declareOperands();
    const Operand outcomes = global("outcomes", array(boolean, EKvRelOp__Count));
    forEachPair([&](const Numeric& left, const Numeric& right, const std::string& name) {
        const Operand x = named("left " + std::string(left.name)), y = named("right " + std::string(right.name));
        define(name, [&] {
            for (LONG kind = 0; kind < EKvRelOp__Count; ++kind) {
                const Operand outcome = apply(outcomes, EKvBinOp_Idx, constant(kind));
                assign(outcome, apply(x, EKvRelOp(kind), y));
            }
        });
    });
    load();

    runOnEdges([&](const Numeric& left, double a, const Numeric& right, double b, const std::string& name) {
        const Integers pair(left, right, 16); // also where the registers are wider
        const bool asFloats = left.isFloat() || right.isFloat();
        const double x = asFloats ? float(a) : double(pair.valueOf(a)),
                     y = asFloats ? float(b) : double(pair.valueOf(b));
        const std::span<uint8_t> found = memoryOf("outcomes");
        EXPECT_EQ(std::vector(found.begin(), found.end()),
                  (std::vector<uint8_t>{x == y, x != y, (x < y), x <= y, x > y, x >= y}))
            << name << ": " << a << ", " << b;
    });
}

TEST_P(OperatorCode, NegatesAndComplementsEveryNumericType) {
    for (const Numeric& type : numerics) {
        const std::string name = type.name;
        const Operand x = global("x " + name, simple(type.kind));
        const Type wide = type.size == 4 ? simple(type.kind) : word;
        const Operand negated = global("-" + name, wide), complement = global("~" + name, wide);
        define(name, [&] {
            assign(negated, apply(EKvUnOp_Minus, x));
            if (!type.isFloat()) assign(complement, apply(EKvUnOp_Not, x));
        });
    }
    load();
    for (const Numeric& type : numerics)
        for (double value : type.edges) {
            const std::string name = type.name;
            const uint32_t mask = type.size == 4 ? ~0u : 0xFFFF;
            put("x " + name, type, value);
            run(name);
            EXPECT_EQ(imageOf("-" + name), type.imageOf(-value) & mask) << name << " " << value;
            EXPECT_EQ(imageOf("~" + name), type.isFloat() ? 0 : ~type.imageOf(value) & mask) << name << " " << value;
        }
}

TEST_P(OperatorCode, OfLongsAndPointersIsLoweredByTheWidthOfAnAddress) {
    const Type address = pointer(int8);
    const auto sum = resultOf(*operators, &IKvOperatorMgr::GetBinaryOperator, EKvBinOp_Add, int32.get(), int8.get());
    const auto less =
        resultOf(*operators, &IKvOperatorMgr::GetRelationalOperator, EKvRelOp_Lt, address.get(), address.get());
    const EKvTacStage stage = device.dataBits == 32 ? EKvTacStage_Hi : EKvTacStage_Mid;
    EXPECT_EQ(com::get(*sum, &IKvBinaryOperator::get_TacStage), stage);
    EXPECT_EQ(com::get(*less, &IKvRelationalOperator::get_TacStage), stage);
}

// Expressions over a few globals, each with the value that it must have.
struct Expressions : TestProgram {
    struct Case {
        const char* source;
        std::function<Operand()> build;
        double expected;
    };

    void expectValues(const std::function<void()>& prepare, std::initializer_list<Case> cases) {
        const Operand result = global("result", real);
        define("prepare", prepare);
        for (const Case& each : cases)
            define(each.source, [&] { assign(result, each.build()); });
        load();
        for (const Case& each : cases) {
            run("prepare");
            run(each.source);
            EXPECT_EQ(read<float>("result"), each.expected) << each.source;
        }
    }

    Operand at(const Operand& whole, const Operand& index) const { return apply(whole, EKvBinOp_Idx, index); }
    Operand at(const Operand& whole, LONG index) const { return at(whole, constant(index)); }
    Operand plus(const Operand& left, const Operand& right) const { return apply(left, EKvBinOp_Add, right); }
    Operand minus(const Operand& left, const Operand& right) const { return apply(left, EKvBinOp_Sub, right); }
    Operand times(const Operand& left, const Operand& right) const { return apply(left, EKvBinOp_Mul, right); }
    Operand follow(const Operand& address) const { return apply(EKvUnOp_Indir, address); }
    Operand addressOf(const Operand& place) const { return apply(EKvUnOp_Addr, place); }
    Operand as(const Type& type, const Operand& value) const {
        const Operand result = resultOf(*value, &IKvCodeGenValue::Clone);
        com::check(operators->CodeGenCastOperator(result.get(), type.get()));
        return result;
    }
    Operand quoted(const char* characters) const { return constant(literal(characters)); }
};
INSTANTIATE_TEST_SUITE_P(, Expressions, bothWidths, nameOfWidth);

TEST_P(Expressions, ReachElementsAndMembers) {
    const Type point = structure("point", {int8, int32});
    const Operand a = global("a", array(int32, 4)), p = global("p", pointer(int32)), q = global("q", pointer(int32));
    const Operand basic = global("basic", array(int16, 3, EKvType_ArrayB)), s = global("s", string(5));
    const Operand points = global("points", array(point, 2)), toArray = global("toArray", pointer(typeOf(a)));
    const Operand one = global("one", int32), two = global("two", byte), back = global("back", int8);
    const auto prepare = [&] {
        for (LONG index = 0; index < 4; ++index)
            assign(at(a, index), constant(10 + index));
        assign(p, plus(a, constant(1)));
        assign(q, addressOf(at(a, 2)));
        assign(toArray, addressOf(a));
        assign(at(basic, 2), constant(-7));
        assign(s, quoted("abc"));
        assign(member(at(points, 1), "b"), constant(70000));
        assign(one, constant(1));
        assign(two, constant(2));
        assign(back, constant(-1));
    };
    // clang-format off
    expectValues(prepare, {
        {"a[two]", [&] { return at(a, two); }, 12},
        {"a[one + two]", [&] { return at(a, plus(one, two)); }, 13},
        {"a[one < two]", [&] { return at(a, apply(one, EKvRelOp_Lt, two)); }, 11},
        {"p[back]", [&] { return at(p, back); }, 10},
        {"p[-1]", [&] { return at(p, -1); }, 10},
        {"*(a + two)", [&] { return follow(plus(a, two)); }, 12},
        {"*(a + 0)", [&] { return follow(plus(a, constant(0))); }, 10},
        {"*(two + p)", [&] { return follow(plus(two, p)); }, 13},
        {"*(a - back)", [&] { return follow(minus(a, back)); }, 11},
        {"*(*toArray + one)", [&] { return follow(plus(follow(toArray), one)); }, 11},
        {"*(q - two)", [&] { return follow(minus(q, two)); }, 10},
        {"*(p + two - one)", [&] { return follow(minus(plus(p, two), one)); }, 12},
        {"p - q", [&] { return minus(p, q); }, -1},
        {"(q + 1) - p", [&] { return minus(plus(q, constant(1)), p); }, 2},
        {"p < q", [&] { return apply(p, EKvRelOp_Lt, q); }, 1},
        {"p == 0", [&] { return apply(p, EKvRelOp_Eq, constant(0)); }, 0},
        {"basic[two]", [&] { return at(basic, two); }, -7},
        {"((short*)&basic)[3]", [&] { return at(as(pointer(int16), addressOf(basic)), 3); }, -7},
        {"s[two]", [&] { return at(s, two); }, 'c'},
        {"points[one].b", [&] { return member(at(points, one), "b"); }, 70000},
        {"(points + 1)->b", [&] { return member(follow(plus(points, constant(1))), "b"); }, 70000},
    });
    // clang-format on
}

TEST_P(Expressions, GiveConstantsAPlaceWhereOneIsNeeded) {
    const Operand n = global("n", int16);
    const auto address = [&](const Type& type, int64_t value) { return constant(image(pointer(type), value)); };
    const Type point = structure("point", {int32, int8});
    // Address 12 is in the platform's area, behind all arguments that are passed here.
    const auto prepare = [&] {
        assign(n, constant(2));
        assign(follow(address(int8, 12)), constant(42));
    };
    // clang-format off
    expectValues(prepare, {
        {"\"0123\"[n]", [&] { return at(quoted("0123"), n); }, '2'},
        {"\"0123\"[1]", [&] { return at(quoted("0123"), 1); }, '1'},
        {"(\"01\" + \"23\")[n]", [&] { return at(plus(quoted("01"), quoted("23")), n); }, '2'},
        {"*(char*)12", [&] { return follow(address(int8, 12)); }, 42},
        {"((char*)10)[n]", [&] { return at(address(int8, 10), n); }, 42},
        {"((char*)10)[2]", [&] { return at(address(int8, 10), 2); }, 42},
        {"*(1 + (char*)11)", [&] { return follow(plus(constant(1), address(int8, 11))); }, 42},
        {"(int)((long*)20 - 2)", [&] { return as(int16, minus(address(int32, 20), constant(2))); }, 12},
        {"((point*)8)->b", [&] { return member(follow(address(point, 8)), "b"); }, 42},
        {"(int)&((point*)0)->b", [&] { return as(int16, addressOf(member(follow(address(point, 0)), "b"))); }, 4},
    });
    // clang-format on
}

TEST_P(Expressions, ScaleAnIndexAsWideAsAnAddress) {
    const Operand p = global("p", pointer(array(int8, 200))), far = global("far", int16), back = global("back", int8);
    const auto prepare = [&] {
        assign(p, constant(1000));
        assign(far, constant(1000));
        assign(back, constant(-2));
    };
    const double wrap = std::exp2(device.dataBits);
    // clang-format off
    expectValues(prepare, {
        {"p + far", [&] { return as(dword, plus(p, far)); }, std::fmod(201000, wrap)},
        {"&p[far]", [&] { return as(dword, addressOf(at(p, far))); }, std::fmod(201000, wrap)},
        {"p + back", [&] { return as(dword, plus(p, back)); }, 600},
        {"p + -2", [&] { return as(dword, plus(p, constant(-2))); }, 600},
        {"(long)(char*)70000", [&] { return as(int32, as(pointer(int8), constant(70000))); }, std::fmod(70000, wrap)},
    });
    // clang-format on
}

TEST_P(Expressions, KeepTheirTypeWhenAnOperandChangesNothing) {
    const Operand i = global("i", int16), big = global("big", int16);
    const auto prepare = [&] {
        assign(i, constant(3));
        assign(big, constant(1000));
        assign(plus(constant(0), i), constant(4)); // a copy
        EXPECT_EQ(describe(com::get(*times(i, constant(0)), &IKvCodeGenValue::get_Const)), "i2: 00 00");
    };
    // clang-format off
    expectValues(prepare, {
        {"i * 1.0 / 2", [&] { return apply(times(i, constant(fraction(1))), EKvBinOp_Div, constant(2)); }, 1.5},
        {"big * 1L * big", [&] { return times(times(big, constant(image(int32, 1))), big); }, 1e6},
        {"i / 1", [&] { return apply(i, EKvBinOp_Div, constant(1)); }, 3},
        {"0 - i", [&] { return minus(constant(0), i); }, -3},
        {"1 / i", [&] { return apply(constant(1), EKvBinOp_Div, i); }, 0},
    });
    // clang-format on
}

TEST_P(Expressions, JoinAndCompareStrings) {
    const Operand s = global("s", string(4)), t = global("t", string(9));
    const auto prepare = [&] {
        assign(s, quoted("12"));
        assign(t, quoted("13"));
    };
    // clang-format off
    expectValues(prepare, {
        {"s + \".\" + t", [&] { return plus(plus(s, quoted(".")), t); }, 12.13f},
        {"\"-\" + s", [&] { return plus(quoted("-"), s); }, -12},
        {"s < t", [&] { return apply(s, EKvRelOp_Lt, t); }, 1},
        {"s >= t", [&] { return apply(s, EKvRelOp_Ge, t); }, 0},
        {"\"12\" == s", [&] { return apply(quoted("12"), EKvRelOp_Eq, s); }, 1},
        {"s + t != \"1213\"", [&] { return apply(plus(s, t), EKvRelOp_Ne, quoted("1213")); }, 0},
    });
    // clang-format on
}

TEST_P(Expressions, ReadPropertiesAsOperands) {
    const auto accessor = [&](const char* name) { return com::get(*named(name), &IKvCodeGenValue::get_Function); };
    const auto lamp = resultOf(*functions, &IKvFunctionMgr::CreateObject, Bstr("lamp"));
    const auto property = resultOf(*functions, &IKvFunctionMgr::CreateProperty, Bstr("level"),
                                   accessor("lamp_get").get(), accessor("lamp_set").get());
    com::check(lamp->AddMember(property.get()));
    declare(lamp);
    const Operand level = member(named("lamp"), "level"), i = global("i", int16);
    const auto prepare = [&] {
        assign(level, constant(7));
        assign(i, constant(3));
    };
    // clang-format off
    expectValues(prepare, {
        {"lamp.level * lamp.level", [&] { return times(level, level); }, 49},
        {"~lamp.level & 15", [&] { return apply(apply(EKvUnOp_Not, level), EKvBinOp_And, constant(15)); }, 8},
        {"lamp.level - (i < 5)", [&] { return minus(level, apply(i, EKvRelOp_Lt, constant(5))); }, 6},
        {"lamp.level = i > 2", [&] { return assign(level, apply(i, EKvRelOp_Gt, constant(2))), level; }, 1},
    });
    // clang-format on
}

TEST_P(Expressions, AreRefusedWithTheReason) {
    const Operand f = global("f", real), s = global("s", structure("s", {int8})), v = global("v", pointer(nothing));
    declare(resultOf(*functions, &IKvFunctionMgr::CreateObject, Bstr("lamp")));
    // clang-format off
    const std::pair<std::function<Operand()>, const char*> cases[] = {
        {[&] { return apply(EKvUnOp_Not, f); }, "invalid operator for this type"},
        {[&] { return apply(f, EKvBinOp_Mod, f); }, "invalid operator for these types"},
        {[&] { return apply(s, EKvRelOp_Eq, s); }, "invalid operator for these types"},
        {[&] { return minus(v, v); }, "invalid operator for these types"},
        {[&] { return member(f, "a"); }, "invalid operator for these types"},
        {[&] { return member(s, "z"); }, "member 'z' not found"},
        {[&] { return member(named("lamp"), "z"); }, "member 'z' not found"},
        {[&] { return addressOf(constant(1)); }, "cannot take an address of a const"},
        {[&] { return plus(quoted("abc"), member(s, "a")); }, "invalid operator for these types"},
        {[&] { return plus(constant(1), quoted("abc")); }, "invalid operator for these types"},
        {[&] { return addressOf(named("chr")); }, "invalid operand for address operator"},
    };
    // clang-format on
    for (const auto& [build, reason] : cases)
        EXPECT_EQ(failureOf([&] { build(); }), reason);
}

}
