#include "system/dispatch.h"

#include <gtest/gtest.h>

using com::Arguments;

TEST(Automation, NoTextDiffersFromAnEmptyOne) {
    Bstr none, empty(u"");
    EXPECT_EQ(none.get(), nullptr);
    EXPECT_NE(empty.get(), nullptr);
    EXPECT_EQ(Bstr(none).get(), nullptr);
    EXPECT_NE(Bstr(empty).get(), nullptr);
    EXPECT_EQ(none.view(), empty.view());
    EXPECT_EQ(Bstr(std::u16string_view(u"a\0b", 3)).view().size(), 3u);
    EXPECT_EQ(Bstr("\u20AC\xFF").view(), u"\u20AC\xDCFF");
}

TEST(Automation, CopiedValuesAreIndependent) {
    Variant texts;
    texts.vt = VT_ARRAY | VT_BSTR;
    texts.parray = safeArrayOf(std::vector<std::u16string>{u"one", u"", u"three"});
    Variant copy = texts;
    texts = Variant(u"something else");
    EXPECT_EQ(safeArrayTexts(copy.parray), (std::vector<std::u16string>{u"one", u"", u"three"}));
    copy = copy;
    EXPECT_EQ(safeArrayTexts(copy.parray).size(), 3u);

    int context = 0;
    Variant reference;
    reference.vt = VT_BYREF;
    reference.byref = &context;
    EXPECT_EQ(Variant(reference).byref, &context);
}

namespace {

// Sums and joins: 1 Sum(number, number), 2 Join(text, text).
class Calculator : public com::Dispatch<Calculator, IDispatch> {
public:
    static std::span<const com::Member<Calculator>> members() {
        static constexpr com::Member<Calculator> table[] = {
            {1, DISPATCH_METHOD, 2,
             [](Calculator&, const Arguments& arguments, VARIANT* result) {
                 *result = Variant(arguments.number(0) - arguments.number(1));
                 return S_OK;
             }},
            {2, DISPATCH_METHOD, 1,
             [](Calculator& self, const Arguments& arguments, VARIANT*) {
                 self.last = bstrUtf8(arguments.text(0));
                 return S_OK;
             }},
        };
        return table;
    }
    std::string last;
};

}

TEST(Automation, MembersAreInvokedByNumber) {
    auto calculator = com::make<Calculator>();
    VARIANT result{VT_EMPTY, {0}};
    EXPECT_EQ(invoke(calculator.get(), 1, DISPATCH_METHOD, {LONG(5), LONG(3)}, &result), S_OK);
    EXPECT_EQ(result.lVal, 2);
    EXPECT_EQ(invoke(calculator.get(), 2, DISPATCH_METHOD, {u"text"}), S_OK);
    EXPECT_EQ(calculator->last, "text");

    EXPECT_EQ(invoke(calculator.get(), 2, DISPATCH_METHOD, {LONG(5)}), DISP_E_TYPEMISMATCH);
    EXPECT_EQ(invoke(calculator.get(), 2, DISPATCH_METHOD, {}), DISP_E_BADPARAMCOUNT);
    EXPECT_EQ(invoke(calculator.get(), 2, DISPATCH_PROPERTYGET, {u""}), DISP_E_MEMBERNOTFOUND);
    EXPECT_EQ(invoke(calculator.get(), 3, DISPATCH_METHOD, {}), DISP_E_MEMBERNOTFOUND);
}
