#include "modra/test/test_module.h"

using com::get;

namespace {
struct Constants : testing::Test, TestModule {};
}

TEST_F(Constants, IntegersGetTheSmallestTypeThatHoldsThem) {
    constexpr LONG checked = EKvIntFlag_RangeCheck, isUnsigned = EKvIntFlag_Unsigned, isLong = EKvIntFlag_Long;
    const struct {
        int64_t number;
        LONG flags;
        const char* expected;
    } cases[] = {
        {-128, 0, "i1: 80"},
        {127, 0, "i1: 7F"},
        {200, 0, "u1: C8"},
        {256, 0, "i2: 00 01"},
        {-129, 0, "i2: 7F FF"},
        {40000, 0, "u2: 40 9C"},
        {-40000, 0, "i4: C0 63 FF FF"},
        {0xFFFFFFFF, 0, "i1: FF"},
        {0x100000005, 0, "i1: 05"},
        {5, isUnsigned, "i1: 05"},
        {-1, isUnsigned, "u4: FF FF FF FF"},
        {0x7FFFFFFF, isUnsigned, "i4: FF FF FF 7F"},
        {5, isLong, "i4: 05 00 00 00"},
        {5, isLong | isUnsigned, "u4: 05 00 00 00"},
        {-0x80000000LL, checked, "i4: 00 00 00 80"},
        {0x80000000, checked | isUnsigned, "u4: 00 00 00 80"},
        {0x80000000, checked, "integer overflow"},
        {-1, checked | isUnsigned, "integer overflow"},
        {0x100000000, checked | isUnsigned, "integer overflow"},
    };
    for (const auto& [number, flags, expected] : cases) {
        try {
            EXPECT_EQ(describe(resultOf(*constants, &IKvConstMgr::CreateIntValueEx, number, flags)), expected);
        } catch (const com::ComError& error) {
            EXPECT_STREQ(error.what(), expected);
            EXPECT_EQ(error.code(), HRESULT_FROM_WIN32(4317));
        }
    }
    EXPECT_EQ(describe(resultOf(*constants, &IKvConstMgr::CreateUIntValue, -1)), "u4: FF FF FF FF");
    EXPECT_EQ(describe(resultOf(*constants, &IKvConstMgr::CreateFloatValue, 1.0f)), "f4: 00 00 80 3F");
    EXPECT_EQ(describe(get(*constants, &IKvConstMgr::get_One)), "i1: 01");
}

TEST_F(Constants, TextsLieAsInTheDevice) {
    const auto string = [&](const char* text, ULONG_PTR length, ULONG_PTR maxLength) {
        return describe(resultOf(*constants, &IKvConstMgr::CreateStringValueEx, text, length, maxLength));
    };
    EXPECT_EQ(string("abc", -1, -1), "?S3: 03 FF 61 62 63");
    EXPECT_EQ(string("abc", KV_NONE, 10), "?S3: 03 0A 61 62 63");
    EXPECT_EQ(string("a\0c", 3, 3), "?S3: 03 03 61 00 63");
    EXPECT_EQ(string(nullptr, -1, 300), "?S0: 00 FF");
    const auto cut = resultOf(*constants, &IKvConstMgr::CreateStringValue, std::string(300, 'a').c_str(), 300);
    EXPECT_THAT(describe(cut), testing::StartsWith("?S255: FF FF 61"));
    EXPECT_EQ(bytesOf(*cut).size(), 257u);
    EXPECT_EQ(describe(resultOf(*constants, &IKvConstMgr::CreateLiteralValue, "ab", -1, 0)), "?Ai1[3]: 61 62 00");
    EXPECT_EQ(describe(resultOf(*constants, &IKvConstMgr::CreateLiteralValue, "ab", 1, 1)), "?Au1[2]: 61 00");
    EXPECT_EQ(constants->CreateLiteralValue(nullptr, 2, 0, nullptr), E_POINTER);
}

TEST_F(Constants, AnItemKeepsItsTypeWhenItGetsAnotherValue) {
    const auto create = [&] {
        return resultOf(*constants, &IKvConstMgr::CreateConstItem, nullptr, Bstr("c"), nullptr);
    };
    const auto first = create(), second = create();
    first->put_Value(number(300).get());
    EXPECT_EQ(describe(get(*first, &IKvConstItem::get_Value)), "i2: 2C 01");
    EXPECT_EQ(get(*first, &IKvSrcItem::get_Type), simple(EKvType_Void));
    EXPECT_EQ(describe(get(*second, &IKvConstItem::get_Value)), "v:");
}

TEST_F(Constants, ReadOnlyDataOwnsItsBytes) {
    const auto original = number(300);
    const auto data = resultOf(*constants, &IKvConstMgr::CreateRData, original.get());
    bytesOf(*original)[0] = 0;
    EXPECT_EQ(describe(get(*data, &IKvRData::get_Value)), "i2: 2C 01");
    EXPECT_EQ(get(*get(*data, &IKvRData::get_Address), &IKvAddress::get_Tag), "rdata");

    const auto table = get(*resultOf(*constants, &IKvConstMgr::CreateRData, nullptr), &IKvRData::get_Value);
    EXPECT_FALSE(get(*table, &IKvValue::get_Type));
    table->Setup(ofSize(3).get(), nullptr);
    bytesOf(*table)[2] = 9;
    EXPECT_EQ(describe(table), "?Au1[3]: 00 00 09");
    constants->Clear();
    EXPECT_EQ(countOf(get(*constants, &IKvConstMgr::get_RDataList)), 2u);
}
