#include "modra/codegen/test/test_constants.h"

#include <cmath>

namespace {

struct Folding : testing::Test, TestConstants {
    Value fold(const Value& left, EKvBinOp kind, const Value& right) const {
        return resultOf(*operators, &IKvOperatorMgr::ConstBinaryOperator, kind, left.get(), right.get());
    }
    // "!= < <=": those that hold.
    std::string compare(const Value& left, const Value& right) const {
        std::string holding;
        LONG kind = 0;
        for (const char* name : {"==", "!=", "<", "<=", ">", ">="})
            if (resultOf(*operators, &IKvOperatorMgr::ConstRelationalOperator, EKvRelOp(kind++), left.get(),
                         right.get()))
                holding += (holding.empty() ? "" : " ") + std::string(name);
        return holding;
    }
};

TEST_F(Folding, OfTwoOperandsGivesTheSmallestTypeThatHoldsTheResult) {
    const Value address = image(pointer(int32), 100);
    const struct {
        Value left;
        EKvBinOp kind;
        Value right;
        const char* expected;
    } cases[] = {
        {fold(number(2), EKvBinOp_Add, number(3)), EKvBinOp_Mul, number(4), "i1: 14"},
        {number(30000), EKvBinOp_Add, number(30000), "u2: 60 EA"},
        {image(int32, 1), EKvBinOp_Add, number(1), "i4: 02 00 00 00"},
        {number(INT32_MAX), EKvBinOp_Add, number(1), "integer overflow"},
        {number(100), EKvBinOp_Sub, number(200), "i1: 9C"},
        {image(word, 5), EKvBinOp_Sub, image(word, 10), "integer overflow"},
        {image(dword, 5), EKvBinOp_Sub, number(10), "integer overflow"},
        {number(-2), EKvBinOp_Mul, number(40000), "i4: 80 C7 FE FF"},
        {image(dword, -1), EKvBinOp_Mul, image(dword, -1), "integer overflow"},
        {number(-7), EKvBinOp_Div, number(2), "i1: FD"},
        {number(-400), EKvBinOp_Div, number(40000), "i1: 00"},
        {number(INT32_MIN), EKvBinOp_Div, number(-1), "integer overflow"},
        {number(7), EKvBinOp_Mod, number(-2), "i1: 01"},
        {number(-6), EKvBinOp_Mod, number(200), "i1: FA"},
        {number(-2), EKvBinOp_Mod, image(dword, 7), "u4: 02 00 00 00"},
        {number(5), EKvBinOp_Mod, number(0), "integer division by zero"},
        {number(0xFF), EKvBinOp_Shl, number(24), "u4: 00 00 00 FF"},
        {number(1), EKvBinOp_Shl, number(40), "integer overflow"},
        {number(1), EKvBinOp_Shl, number(320), "i1: 00"},
        {number(-8), EKvBinOp_Shr, number(1), "i1: FC"},
        {number(-8), EKvBinOp_Shr, number(200), "i1: FF"},
        {number(-2), EKvBinOp_And, number(255), "u1: FE"},
        {number(-2), EKvBinOp_Xor, number(255), "i2: 01 FF"},
        {number(5), EKvBinOp_Or, number(3), "i1: 07"},
        {number(1), EKvBinOp_Div, fraction(4), "f4: 00 00 80 3E"},
        {fraction(1), EKvBinOp_Sub, number(3), "f4: 00 00 00 C0"},
        {fraction(1), EKvBinOp_Div, fraction(-0.0f), "floating point division by zero"},
        {fraction(1), EKvBinOp_Mod, number(2), "invalid operator for this type"},
        {literal({"a\0", 2}), EKvBinOp_Add, stringOf("\xFF"), "?S3: 03 FF 61 00 FF"},
        {number(2), EKvBinOp_Add, address, "?Ri4: 6C 00"},
        {address, EKvBinOp_Sub, number(26), "?Ri4: FC FF"},
        {address, EKvBinOp_Sub, image(pointer(int32), 104), "i1: FF"},
        {image(pointer(nothing), 4), EKvBinOp_Sub, address, "invalid operator for these types"},
        {address, EKvBinOp_Idx, number(-1), "?Ri4: 60 00"},
        {literal("abc"), EKvBinOp_Idx, number(1), "i1: 62"},
        {literal("abc"), EKvBinOp_Idx, number(-1), "too many initializers"},
        {stringOf("abc"), EKvBinOp_Idx, number(1), "invalid operator for the operand type(s)"},
    };
    for (const auto& each : cases)
        EXPECT_EQ(outcomeOf([&] { return describe(fold(each.left, each.kind, each.right)); }), each.expected)
            << describe(each.left) << " " << each.kind << " " << describe(each.right);
    EXPECT_EQ(bytesOf(*fold(literal(std::string(200, 'a')), EKvBinOp_Add, literal(std::string(100, 'b')))).size(),
              257u);
}

TEST_F(Folding, OfOneOperand) {
    const struct {
        EKvUnOp kind;
        Value operand;
        const char* expected;
    } cases[] = {
        {EKvUnOp_Minus, number(200), "i2: 38 FF"},
        {EKvUnOp_Minus, image(dword, 5), "i4: FB FF FF FF"},
        {EKvUnOp_Minus, number(INT32_MIN), "integer overflow"},
        {EKvUnOp_Minus, fraction(2), "f4: 00 00 00 C0"},
        {EKvUnOp_Not, image(int16, -6), "i1: 05"},
        {EKvUnOp_Not, image(dword, 0x80000000), "u4: FF FF FF 7F"},
        {EKvUnOp_Not, fraction(2), "invalid operator for this type"},
        {EKvUnOp_Addr, number(1), "cannot take an address of a const"},
        {EKvUnOp_Indir, image(pointer(int8), 100), "?Ri1: 64 00"},
    };
    for (const auto& each : cases)
        EXPECT_EQ(outcomeOf([&] {
                      return describe(
                          resultOf(*operators, &IKvOperatorMgr::ConstUnaryOperator, each.kind, each.operand.get()));
                  }),
                  each.expected);
}

TEST_F(Folding, ComparesPlainNumbersWithTheirSignAndStringsAsBytes) {
    const char *less = "!= < <=", *equal = "== <= >=", *greater = "!= > >=";
    EXPECT_EQ(compare(number(-1), number(200)), less);
    EXPECT_EQ(compare(number(-1), image(dword, 200)), greater);
    EXPECT_EQ(compare(number(1), fraction(1)), equal);
    EXPECT_EQ(compare(fraction(NAN), fraction(NAN)), less);
    EXPECT_EQ(compare(number(-300), fraction(NAN)), greater);
    EXPECT_EQ(compare(literal("abc"), stringOf("abc")), equal);
    EXPECT_EQ(compare(stringOf("\xFF"), stringOf("a")), greater);
    EXPECT_EQ(compare(stringOf("a"), stringOf({"a\0", 2})), less);
    EXPECT_EQ(compare(image(pointer(int8), 0x8000), image(pointer(int8), 1)), greater);

    VARIANT_BOOL isEqual;
    EXPECT_EQ(operators->IsEqual(number(3).get(), image(int32, 3).get(), &isEqual), S_OK);
    EXPECT_EQ(isEqual, 1);
    EXPECT_EQ(operators->IsEqual(stringOf("3").get(), number(3).get(), &isEqual), S_FALSE);
    EXPECT_EQ(isEqual, 0);
}

TEST_F(Folding, FindsElementsAndMembersWithinTheirBounds) {
    const auto element = [&](const Type& type, ULONG_PTR index) {
        return outcomeOf([&] {
            ULONG_PTR offset;
            const Type found =
                resultOf(*operators, &IKvOperatorMgr::ConstIndexOperatorToOffsetOperator, type.get(), index, &offset);
            return signatureOf(found) + " at " + std::to_string(offset);
        });
    };
    EXPECT_EQ(element(array(int16, 4), 3), "i2 at 6");
    EXPECT_EQ(element(array(int16, 4), 4), "too many initializers");
    EXPECT_EQ(element(array(int16, 4, EKvType_ArrayB), 3), "i2 at 8");
    EXPECT_EQ(element(structure("pair", {int32, int8}), 1), "i1 at 4");
    EXPECT_EQ(element(structure("one", {int32}), 1), "too many initializers");
    EXPECT_EQ(element(structure("basic", {int32}, EKvType_StructB), 0), "invalid operator for the operand type(s)");

    const auto part = [&](ULONG_PTR offset) {
        return outcomeOf([&] {
            return describe(
                resultOf(*operators, &IKvOperatorMgr::ConstOffsetOperator, literal("abc").get(), offset, int16.get()));
        });
    };
    EXPECT_EQ(part(2), "i2: 63 00");
    EXPECT_EQ(part(3), "offset operator overflow");
    EXPECT_EQ(part(ULONG_PTR(-1)), "offset operator overflow");
}

struct Selection : Folding {};

TEST_F(Selection, GivesTheResultTypesOfTheDialect) {
    const struct {
        Type left;
        EKvBinOp kind;
        Type right;
        const char* expected;
    } cases[] = {
        {int16, EKvBinOp_Add, byte, "i2"},
        {int8, EKvBinOp_Add, byte, "u2"},
        {int16, EKvBinOp_Div, word, "u2"},
        {word, EKvBinOp_Div, int32, "i4"},
        {int32, EKvBinOp_Shl, dword, "u4"},
        {enumeration("sign", {-1}), EKvBinOp_Mul, pointer(int8, EKvType_Reference), "i2"},
        {property(int16, true), EKvBinOp_Add, real, "f4"},
        {string(200), EKvBinOp_Add, string(100), "?S255"},
        {array(int8, 10), EKvBinOp_Add, array(int8, 0), "?S10"},
        {int16, EKvBinOp_Add, array(real, 3), "?Pf4"},
        {pointer(real), EKvBinOp_Sub, pointer(real), "i2"},
        {array(real, 3, EKvType_ArrayB), EKvBinOp_Idx, byte, "?Rf4"},
        {string(5), EKvBinOp_Idx, int32, "?Ri1"},
        {int16, EKvBinOp_Mod, real, "invalid operator for this type"},
        {int16, EKvBinOp_Sub, pointer(real), "invalid operator for this type"},
        {array(real, 3, EKvType_ArrayB), EKvBinOp_Add, byte, "invalid operator for this type"},
    };
    for (const auto& each : cases)
        EXPECT_EQ(outcomeOf([&] {
                      return signatureOf(resultOf(*operators, &IKvOperatorMgr::GetBinaryOperatorType, each.kind,
                                                  each.left.get(), each.right.get()));
                  }),
                  each.expected)
            << signatureOf(each.left) << " " << each.kind << " " << signatureOf(each.right);

    const auto unary = [&](EKvUnOp kind, const Type& type) {
        return outcomeOf(
            [&] { return signatureOf(resultOf(*operators, &IKvOperatorMgr::GetUnaryOperatorType, kind, type.get())); });
    };
    EXPECT_EQ(unary(EKvUnOp_Minus, byte), "u2");
    EXPECT_EQ(unary(EKvUnOp_Addr, pointer(real, EKvType_Reference)), "?Pf4");
    EXPECT_EQ(unary(EKvUnOp_Indir, pointer(pointer(real))), "?R?Pf4");
    EXPECT_EQ(unary(EKvUnOp_Deref, pointer(real)), "invalid operator for this type");

    Ref<IKvBinaryOperator> none;
    EXPECT_EQ(operators->GetBinaryOperator(EKvBinOp_Mod, real.get(), real.get(), none.put()), S_FALSE);
    EXPECT_EQ(operators->GetBinaryOperator(EKvBinOp__Count, real.get(), real.get(), none.put()), E_INVALIDARG);
}

TEST_F(Selection, GivesComparisonsTheirJump) {
    const auto jump = [&](const Type& left, EKvRelOp kind, const Type& right) -> std::optional<EKvJmp> {
        const auto found = resultOf(*operators, &IKvOperatorMgr::GetRelationalOperator, kind, left.get(), right.get());
        if (!found) return {};
        return com::get(*found, &IKvRelationalOperator::get_Jmp);
    };
    EXPECT_EQ(jump(int16, EKvRelOp_Lt, byte), EKvJmp_Jl);
    EXPECT_EQ(jump(int8, EKvRelOp_Lt, byte), EKvJmp_Jb);
    EXPECT_EQ(jump(real, EKvRelOp_Ge, int8), EKvJmp_Jae);
    EXPECT_EQ(jump(array(int8, 2), EKvRelOp_Gt, string(2)), EKvJmp_Ja);
    EXPECT_EQ(jump(pointer(int8), EKvRelOp_Ne, int16), EKvJmp_Jne);
    EXPECT_EQ(jump(pointer(int8), EKvRelOp_Lt, int16), std::nullopt);
    EXPECT_EQ(jump(array(int8, 2), EKvRelOp_Eq, array(int8, 2)), std::nullopt);
}

}
