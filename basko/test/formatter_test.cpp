#include "basko/test/parsing.h"
#include "testing/code/test_module.h"

namespace {

// Keywords as [word], for tables that can be read.
std::string shortened(std::string html) {
    const std::string open = "<font color=#0000ff>", close = "</font>";
    for (size_t at; (at = html.find(open)) != html.npos;)
        html.replace(html.find(close, at), close.size(), "]").replace(at, open.size(), "[");
    return html;
}

}

TEST(Formatter, WritesTypes) {
    const TestModule m;
    const auto byte = m.simple(EKvType_UInt8), word = m.simple(EKvType_UInt16), none = m.simple(EKvType_Void);
    const struct {
        Ref<IKvType> type;
        const char *plain, *named;
    } cases[] = {
        {nullptr, "void", "[void]"},
        {m.simple(EKvType_Int16), "integer", "x [as] [integer]"},
        {m.string(255), "string", "x [as] [string]"},
        {m.string(20), "string(20)", "x [as] [string](20)"},
        {m.array(byte, 10, EKvType_ArrayB), "array(10) as byte", "x(10) [as] [byte]"},
        {m.array(m.array(word, 3), 2), "array(2)(3) as word", "x(2)(3) [as] [word]"},
        {m.pointer(word), "byref word", "[byref] x [as] [word]"},
        {m.bitField(word, 0, 3), "bitfield", "x [as] bitfield"},
        {m.named(EKvType_Union, "U"), "type U", "x [as] [type] U"},
        {m.function(none, {byte, word}), "sub (byte, word)", "sub (byte, word)"},
        {m.function(byte, {}, EKvCallConv_Syscall), "syscall () as byte", "syscall () as byte"},
        {TestModule::made(m.types, &IKvTypeMgr::GetSimplePropertyType, word.get(), VARIANT_TRUE), "property as word",
         "[property] x [as] [word]"},
    };
    const auto formatter = com::create<IKvLangFormatter>(u"basko.KvBasicLangFormatter");
    for (const auto& one : cases) {
        EXPECT_EQ(formatType(one.type), one.plain);
        EXPECT_EQ(shortened(com::call(*formatter, &IKvLangFormatter::Format, one.type.get(), Bstr("x"), nullptr, 1)),
                  one.named);
    }
    EXPECT_EQ(com::call(*formatter, &IKvLangFormatter::Format, byte.get(), Bstr("x"), Bstr("<b>"), 0),
              "x as byte<hr color=#c0c0c0><b>");
    EXPECT_EQ(com::call(*formatter, &IKvLangFormatter::FormatSimpleType, EKvType_Union, 0), "union");
    EXPECT_EQ(com::call(*formatter, &IKvLangFormatter::FormatBinaryOperator, EKvBinOp_Idx, 0), "idx");

    const auto functions = com::get(*m.module, &IKvModule::get_FunctionMgr);
    const auto undeclared =
        com::call(*functions, &IKvFunctionMgr::CreateFunction, Bstr("f"), m.function(none, {byte, word}).get());
    EXPECT_EQ(shortened(formatItem(undeclared, 1)), "[sub] ([byte],[word])");
    EXPECT_EQ(formatItem(com::call(*m.types, &IKvTypeMgr::CreateTypeItem, Bstr("text"), m.string(20).get())),
              "type text = string(20)");
}

TEST(Formatter, WritesItems) {
    Parsing parsing;
    parsing.parse(exampleText + std::string("const open\nobject o 'a < b\ntype t m(2) as byte n as e end type"));
    const auto tip = [&](const char* name, LONG hiArg = -1) {
        return shortened(formatItem(parsing.item(name), 7, hiArg));
    };
    EXPECT_EQ(tip("f", 1), "[function] f([byref] p [as] [dword], <b>q [as] [byte]</b>) [as] [integer]");
    EXPECT_EQ(tip("f", -2), "[function] f(<b>[byref] p [as] [dword]</b>, <b>q [as] [byte]</b>) [as] [integer]");
    EXPECT_THAT(tip("a"), testing::AllOf(testing::StartsWith("[const] a = "), testing::HasSubstr("16")));
    EXPECT_EQ(tip("open"), "[const] open");
    EXPECT_EQ(tip("o"), "[object] o<hr color=#c0c0c0>a &lt; b");
    EXPECT_EQ(tip("t"), "[type] t<hr color=#c0c0c0>m(2) [as] [byte]<br>n [as] [enum] e");
    EXPECT_EQ(tip("e"), "[enum] e<hr color=#c0c0c0><font color = #c0c000>x</font><br><font color = #c0c000>y</font><br>"
                        "<font color = #c0c000>z</font>");
}

TEST(Formatter, ListsTenMembersAndCutsNoText) {
    const std::string longName(300, 'n');
    Parsing parsing;
    parsing.parse("enum ten a b c d e f g h i j end enum enum more k l m n o p q r s t u end enum\n"
                  "type large a, b, c, d, e, f, g, h, i, j, k as byte end type dim " +
                  longName + " as byte");
    EXPECT_THAT(formatItem(parsing.item("ten"), 4), testing::EndsWith(">j</font>"));
    EXPECT_THAT(formatItem(parsing.item("more"), 4),
                testing::EndsWith(">t</font><br><font color = #808080>(more)</font>"));
    EXPECT_THAT(shortened(formatItem(parsing.item("large"), 4)),
                testing::EndsWith("<br>j [as] [byte]<font color = #808080>(more)</font>"));
    EXPECT_EQ(shortened(formatItem(parsing.item(longName), 7)), longName + " [as] [byte]");
}
