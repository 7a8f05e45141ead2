#include "system/dual.h"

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

    EXPECT_EQ(invoke(calculator.get(), 2, DISPATCH_METHOD, {Variant(calculator.get())}), DISP_E_TYPEMISMATCH);
    EXPECT_EQ(invoke(calculator.get(), 2, DISPATCH_METHOD, {}), DISP_E_BADPARAMCOUNT);
    EXPECT_EQ(invoke(calculator.get(), 2, DISPATCH_PROPERTYGET, {u""}), DISP_E_MEMBERNOTFOUND);
    EXPECT_EQ(invoke(calculator.get(), 3, DISPATCH_METHOD, {}), DISP_E_MEMBERNOTFOUND);
}

namespace {

struct IShelf : Interface<IDispatch, "{7D1F0A52-3B6C-4E18-9A47-C2E85B90D613}"> {
    virtual HRESULT get_Thing(VARIANT* thing) = 0;
    virtual HRESULT put_Thing(VARIANT thing) = 0;
};

class Shelf : public com::Dispatch<Shelf, IShelf> {
public:
    HRESULT get_Thing(VARIANT* thing) override { return returnVariant(thing_, thing); }
    HRESULT put_Thing(VARIANT thing) override { return VariantCopy(&thing_, &thing); }
    static std::span<const com::Member<Shelf>> members() {
        static const com::Member<Shelf> table[] = {com::getter<Shelf, &IShelf::get_Thing>(7),
                                                   com::setter<Shelf, &IShelf::put_Thing>(7)};
        return table;
    }

private:
    Variant thing_;
};

}

TEST(Automation, MembersAreFoundByTheirNamesInAnyCase) {
    auto shelf = com::make<Shelf>();
    auto idOf = [&](Bstr name) {
        BSTR names = name;
        DISPID id = 0;
        const HRESULT result = shelf->GetIDsOfNames({}, &names, 1, 0, &id);
        EXPECT_EQ(result, id == DISPID_UNKNOWN ? DISP_E_UNKNOWNNAME : S_OK);
        return id;
    };
    EXPECT_EQ(idOf(u"tHING"), 7);
    for (const char16_t* name : {u"get_Thing", u"Thin", u""})
        EXPECT_EQ(idOf(name), DISPID_UNKNOWN);

    Variant thing;
    EXPECT_EQ(invoke(shelf.get(), 7, DISPATCH_PROPERTYPUT, {u"vase"}), S_OK);
    EXPECT_EQ(invoke(shelf.get(), 7, DISPATCH_PROPERTYGET, {}, &thing), S_OK);
    EXPECT_EQ(com::textOf(thing).view(), u"vase");
}

TEST(Automation, ArgumentsAreConvertedToTheDeclaredTypes) {
    const std::pair<Variant, const char*> cases[] = {
        // as a number, a truth and a text
        {Variant(), "0 no "},
        {VARIANT{VT_NULL, {0}}, "- no "},
        {LONG(-12), "-12 yes -12"},
        {true, "-1 yes true"},
        {11.6, "12 yes 11.6"},
        {1e10, "- yes 10000000000"},
        {1e21, "- yes 1e+21"},
        {4294967295.0, "-1 yes 4294967295"},
        {std::numeric_limits<double>::quiet_NaN(), "- no NaN"},
        {u" 12 ", "12 yes  12 "},
        {u"12x", "- - 12x"},
        {u"False", "- no False"},
        {Variant(com::make<Shelf>().get()), "- - -"},
    };
    for (auto [value, expected] : cases) {
        const DISPPARAMS params{&value, nullptr, 1, 0};
        const Arguments arguments(params);
        auto tried = [](auto convert) -> std::string {
            std::string converted = "-";
            com::guard([&] { converted = convert(); });
            return converted;
        };
        EXPECT_EQ(tried([&] { return std::to_string(arguments.number(0)); }) + " " +
                      tried([&] { return arguments.truth(0) ? "yes" : "no"; }) + " " +
                      tried([&] { return bstrUtf8(arguments.text(0)); }),
                  expected);
    }
}
