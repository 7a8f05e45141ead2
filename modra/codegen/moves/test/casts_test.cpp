#include "modra/codegen/test/test_constants.h"

namespace {

struct Casts : testing::Test, TestConstants {};

TEST_F(Casts, GiveWhatTheDeviceWouldCompute) {
    const Type field = bitField(int16, 2, 3), colour = enumeration("colour", {-1, 300});
    const struct {
        Value value;
        Type type;
        const char* expected;
    } cases[] = {
        {image(int16, 300), int8, "i1: 2C"},
        {image(int8, -1), word, "u2: FF FF"},
        {image(byte, 255), int32, "i4: FF 00 00 00"},
        {image(dword, 0xFFFFFFFF), real, "f4: 00 00 80 4F"},
        {image(int32, -1), real, "f4: 00 00 80 BF"},
        {fraction(2.9f), int16, "i2: 02 00"},
        {image(int16, 256), boolean, "b: 01"},
        {fraction(0.5f), boolean, "b: 01"},
        {image(int16, 0), boolean, "b: 00"},
        {image(int8, 2), boolean, "b: 02"},
        {image(int8, 2), bitField(boolean, 3, 1), "b:3:4: 08"},
        {fraction(-2.9f), int16, "i2: FE FF"},
        {fraction(3e9f), dword, "u4: 00 5E D0 B2"},
        {fraction(1e30f), int32, "i4: 00 00 00 80"},
        {number(5), field, "i2:2:5: 14 00"},
        {number(-1), field, "i2:2:5: 1C 00"},
        {image(field, 0xFFF7), int16, "i2: FD FF"},
        {image(bitField(word, 2, 3), 0xFFF7), real, "f4: 00 00 A0 40"},
        {image(bitField(dword, 0, 32), -2), dword, "u4: FE FF FF FF"},
        {image(bitField(colour, 4, 2), 0x30), int16, "i2: FF FF"},
        {image(colour, -1), int32, "i4: FF FF FF FF"},
        {image(pointer(int8), 0x8000), int32, "i4: 00 80 00 00"},
        {number(-1), pointer(int8), "?Pi1: FF FF"},
        {literal("ab"), string(10), "?S2: 02 0A 61 62"},
        {stringOf({"a\0\xFF", 3}), string(10), "?S3: 03 0A 61 00 FF"},
        {image(string(4), 0x7878'6261'0402), string(10), "?S2: 02 0A 61 62"},
        {number(7), string(10), "cannot cast values"},
        {stringOf("7"), int16, "cannot cast values"},
        {image(enumeration("hard", {1}, EKvType_EnumH), 1), int16, "cannot cast values"},
        {image(array(int16, 2), 1), string(10), "cannot cast values"},
    };
    for (const auto& each : cases)
        EXPECT_EQ(
            outcomeOf([&] { return describe(resultOf(*moves, &IKvMoveMgr::Cast, each.value.get(), each.type.get())); }),
            each.expected)
            << describe(each.value);
}

TEST_F(Casts, ToAClientsOwnTypesAnswerFalseForWhatIsNone) {
    LONG whole = 1;
    float part = 1;
    Bstr text;
    EXPECT_EQ(moves->CastValueToLong(stringOf("7").get(), &whole), S_FALSE);
    EXPECT_EQ(moves->CastValueToFloat(stringOf("7").get(), &part), S_FALSE);
    EXPECT_EQ(moves->CastValueToString(number(7).get(), text.put()), S_FALSE);
    EXPECT_TRUE(whole == 0 && part == 0);

    EXPECT_EQ(resultOf(*moves, &IKvMoveMgr::CastValueToLong, fraction(-7.5f).get()), -7);
    EXPECT_EQ(resultOf(*moves, &IKvMoveMgr::CastValueToFloat, number(-7).get()), -7);
    EXPECT_EQ(resultOf(*moves, &IKvMoveMgr::CastValueToString, literal("é").get()), "é");
}

struct MoveRules : Casts {};

TEST_F(MoveRules, SayWhatMayBeAssignedAndWhatMayBeBound) {
    const Type point = structure("point", {int16, int16}), other = structure("other", {int16, int16});
    const struct {
        Type target, source;
        EKvCanMove move;
        EKvCanMoveRef bind = EKvCanMoveRef_None;
    } cases[] = {
        {int16, int32, EKvCanMove_Implicit, EKvCanMoveRef_OnlyIfConst},
        {pointer(word, EKvType_Reference), property(int16, true), EKvCanMove_Implicit, EKvCanMoveRef_Implicit},
        {int32, bitField(int16, 0, 3), EKvCanMove_Implicit},
        {real, real, EKvCanMove_Implicit, EKvCanMoveRef_Implicit},
        {real, int32, EKvCanMove_Implicit},
        {string(3), string(9), EKvCanMove_Implicit, EKvCanMoveRef_Implicit},
        {pointer(byte), string(9), EKvCanMove_Implicit},
        {pointer(int16), string(9), EKvCanMove_Explicit},
        {int16, pointer(int8), EKvCanMove_Explicit},
        {pointer(int8), int16, EKvCanMove_OnlyIfNull},
        {pointer(int8), real, EKvCanMove_None},
        {pointer(int8), pointer(int8), EKvCanMove_Implicit, EKvCanMoveRef_Implicit},
        {pointer(int8), pointer(nothing), EKvCanMove_Implicit},
        {pointer(string(3)), pointer(string(9)), EKvCanMove_Implicit},
        {pointer(int8), pointer(byte), EKvCanMove_Explicit},
        {pointer(int8), array(int8, 3), EKvCanMove_Implicit},
        {pointer(byte), array(int8, 3), EKvCanMove_Explicit},
        {array(byte, 10), array(int8, 4), EKvCanMove_Implicit},
        {array(int8, 10), array(byte, 4), EKvCanMove_None},
        {point, point, EKvCanMove_Implicit, EKvCanMoveRef_Implicit},
        {point, other, EKvCanMove_None},
        {point, string(4), EKvCanMove_Implicit},
        {string(4), array(int8, 4, EKvType_ArrayB), EKvCanMove_None},
        {pointer(nothing, EKvType_Reference), point, EKvCanMove_None, EKvCanMoveRef_Implicit},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(signatureOf(each.target) + " = " + signatureOf(each.source));
        EKvCanMove move;
        EKvCanMoveRef bind;
        EXPECT_EQ(moves->CanMove(each.target.get(), each.source.get(), &move), each.move ? S_OK : S_FALSE);
        EXPECT_EQ(moves->CanMoveRef(each.target.get(), each.source.get(), &bind), each.bind ? S_OK : S_FALSE);
        EXPECT_EQ(move, each.move);
        EXPECT_EQ(bind, each.bind);
    }
}

}
