#include "common/model/value.h"
#include "interfaces/celko.h"
#include "system/text.h"
#include "testing/code/test_module.h"

#include <gtest/gtest.h>

namespace {

constexpr LONG tooltip = EKvFormat_Tooltip;

// Expected HTML is written with [keyword] and with "~" for an indent.
std::string html(std::string_view shorthand) {
    std::string text;
    for (const char c : shorthand)
        text += c == '['   ? "<font color=#0000ff>"
                : c == ']' ? "</font>"
                : c == '~' ? "&nbsp;&nbsp;&nbsp;&nbsp;"
                           : std::string(1, c);
    return text;
}

// A value of the code generator that only tells what it holds.
struct Operand final : com::Object<IKvCodeGenValue> {
    EKvCodeGenValue kind = EKvCodeGenValue_Empty;
    IKvType* type = nullptr;
    IKvValue* constant = nullptr;
    IKvVariable* variable = nullptr;

    HRESULT get_Kind(EKvCodeGenValue* result) override { return returnValue(kind, result); }
    HRESULT get_Type(IKvType** result) override { return returnObject(type, result); }
    HRESULT get_Const(IKvValue** result) override { return returnObject(constant, result); }
    HRESULT get_Variable(IKvVariable** result) override { return returnObject(variable, result); }

    HRESULT Clear() override { return E_NOTIMPL; }
    HRESULT Clone(IKvCodeGenValue**) override { return E_NOTIMPL; }
    HRESULT Copy(IKvCodeGenValue*) override { return E_NOTIMPL; }
    HRESULT Xcg(IKvCodeGenValue*) override { return E_NOTIMPL; }
    HRESULT get_BoolNotKind(EKvCodeGenValue*) override { return E_NOTIMPL; }
    HRESULT get_Function(IKvFunction**) override { return E_NOTIMPL; }
    HRESULT get_Property(IKvProperty**) override { return E_NOTIMPL; }
    HRESULT get_Object(IKvObject**) override { return E_NOTIMPL; }
    HRESULT get_Jmp(EKvJmp*) override { return E_NOTIMPL; }
    HRESULT get_Block(IKvBasicBlock**) override { return E_NOTIMPL; }
    HRESULT get_LastOperand(IKvCodeGenValue**) override { return E_NOTIMPL; }
    HRESULT put_LastOperand(IKvCodeGenValue*) override { return E_NOTIMPL; }
    HRESULT SetType(IKvType*) override { return E_NOTIMPL; }
    HRESULT SetConst(IKvValue*) override { return E_NOTIMPL; }
    HRESULT SetVariable(IKvVariable*) override { return E_NOTIMPL; }
    HRESULT SetFunction(IKvFunction*) override { return E_NOTIMPL; }
    HRESULT SetProperty(IKvProperty*) override { return E_NOTIMPL; }
    HRESULT SetObject(IKvObject*) override { return E_NOTIMPL; }
    HRESULT SetSrcItem(IKvSrcItem*) override { return E_NOTIMPL; }
    HRESULT SetBoolNot() override { return E_NOTIMPL; }
    HRESULT ClearBoolNot() override { return E_NOTIMPL; }
    HRESULT SetBoolAnd(IKvBasicBlock*) override { return E_NOTIMPL; }
    HRESULT SetBoolOr(IKvBasicBlock*) override { return E_NOTIMPL; }
    HRESULT SetCmp(EKvJmp) override { return E_NOTIMPL; }
};

class CFormatter : public testing::Test, public TestModule {
protected:
    template <class... Parameters>
    std::string ask(HRESULT (IKvLangFormatter::*method)(Parameters...), auto... arguments) {
        Bstr text;
        com::check((formatter.get()->*method)(arguments..., text.put()));
        return text.utf8();
    }
    std::string item(const Ref<IKvSrcItem>& item, LONG format = 0, LONG hiArg = -1) {
        return ask(&IKvLangFormatter::FormatItem, item.get(), nullptr, format, hiArg);
    }

    Ref<IKvSrcItem> typeItem(const char* name, Type type) {
        return made(types, &IKvTypeMgr::CreateTypeItem, Bstr(name), type.get());
    }
    Ref<IKvVariable> variable(const char* name, Type type) {
        return made(com::get(*module, &IKvModule::get_VariableMgr), &IKvVariableMgr::CreateVariable, EKvVariable_Global,
                    Bstr(name), type.get(), nullptr);
    }
    Ref<IKvDecl> declare(const Ref<IKvSrcItem>& item, const char* comment) {
        return made(com::get(*module, &IKvModule::get_DeclMgr), &IKvDeclMgr::CreateDecl, EKvDecl_Definition, EKvLang_C,
                    item.get(), nullptr, Bstr("a.kc"), 0, 0, Bstr(comment));
    }

    const Ref<IKvLangFormatter> formatter = com::create<IKvLangFormatter>(CLSID_KvCLangFormatter);
    const Ref<IKvFunctionMgr> functions = com::get(*module, &IKvModule::get_FunctionMgr);
    const Type integer = simple(EKvType_Int16), character = simple(EKvType_Int8);
};

}

TEST_F(CFormatter, TypesWithAndWithoutAName) {
    const struct {
        Type type;
        const char *alone, *named;
    } cases[] = {
        {nullptr, "void", "void"},
        {simple(EKvType_UInt32), "unsigned long", "unsigned long x"},
        {string(255), "string", "string x"},
        {string(16), "string <16>", "string <16> x"},
        {pointer(pointer(character)), "char**", "char** x"},
        {pointer(integer, EKvType_Reference), "int&", "int& x"},
        {array(array(integer, 3, EKvType_ArrayB), 2), "int[2][3]", "int x[2][3]"},
        {array(pointer(character), 0), "char*[]", "char* x[]"},
        {bitField(integer, 1, 3), "int:3", "int x:3"},
        {named(EKvType_Enum, "E"), "enum E", "enum E x"},
        {named(EKvType_Union, "!unnamed_union"), "union <unnamed>", "union <unnamed> x"},
        {named(EKvType_StructB, "S"), "structb S", "structb S x"},
        {function(integer, {integer, character}, EKvCallConv_Syscall), "int __syscall (int, char)",
         "int __syscall (int, char)"},
        {pointer(function(integer, {integer})), "int (int)*", "int (int)* x"},
        {made(types, &IKvTypeMgr::GetSimplePropertyType, integer.get(), VARIANT_FALSE), "int property",
         "int property x"},
    };
    for (const auto& [type, alone, named] : cases) {
        EXPECT_EQ(ask(&IKvLangFormatter::FormatType, type.get(), 0), alone);
        EXPECT_EQ(ask(&IKvLangFormatter::Format, type.get(), Bstr("x"), nullptr, 0), named);
    }
}

TEST_F(CFormatter, TypesInHtml) {
    const std::pair<Type, const char*> cases[] = {
        {string(16), "[string] &lt;16&gt;"},
        {named(EKvType_Struct, "!unnamed_struct"), "[struct] <font color=#808080>&lt;unnamed&gt;</font>"},
        {function(integer, {}, EKvCallConv_Syscall), "[int] [__syscall] ()"},
        {function(integer, {character}), "[int] ([char])"},
        {function(integer, {character, integer}), "[int] (<br>~[char],<br>~[int]<br>~)"},
    };
    for (const auto& [type, text] : cases)
        EXPECT_EQ(ask(&IKvLangFormatter::FormatType, type.get(), EKvFormat_Html), html(text));
}

TEST_F(CFormatter, Items) {
    const auto object = made(functions, &IKvFunctionMgr::CreateObject, Bstr("sock"));
    const auto member = variable("state", string(16));
    member->put_Parent(object.get());
    const auto constants = com::get(*module, &IKvModule::get_ConstMgr);
    const auto value = com::make<CKvValue>(integer.get(), "\xFF");
    const auto constant = made(constants, &IKvConstMgr::CreateConstItem, nullptr, Bstr("N"), value.get());

    EXPECT_EQ(item(variable("a", array(integer, 1284))), "int a[1284];");
    EXPECT_EQ(item(member), "string <16> sock.state;");
    EXPECT_EQ(item(object, EKvFormat_NoSemicolon), "object sock");
    EXPECT_EQ(item(typeItem("text", pointer(character))), "typedef char* text;");
    EXPECT_EQ(item(constant), "const N = 255;");
    EXPECT_EQ(item(constant, EKvFormat_Hex), "const N = 255 (0x00ff);");
    EXPECT_EQ(item(made(constants, &IKvConstMgr::CreateConstItem, nullptr, Bstr("M"), nullptr)), "const M = ?;");
    EXPECT_EQ(ask(&IKvLangFormatter::FormatValue, value.get(), EKvFormat_Hex), "255 (0x00ff)");
}

TEST_F(CFormatter, OnlyTheArgumentThatIsAskedForIsBold) {
    const auto type = function(simple(EKvType_Void), {integer, integer});
    const auto f = made(functions, &IKvFunctionMgr::CreateFunction, Bstr("f"), type.get());
    EXPECT_EQ(item(f, tooltip, 0), html("[void] (<br>~<b>[int]</b>,<br>~[int]<br>~);"));

    const auto decl = declare(f, "").as<IKvFunctionDecl>();
    for (const char* name : {"a", "b"})
        com::check(decl->AddArgumentDecl(Bstr(name), integer.get(), nullptr, nullptr, nullptr));
    EXPECT_EQ(item(f, 0, 1), "void f(int a, int b);");
    EXPECT_EQ(item(f, tooltip, -1), html("[void] f([int] a, [int] b);"));
    EXPECT_EQ(item(f, tooltip, 1), html("[void] f([int] a, <b>[int] b</b>);"));
    EXPECT_EQ(item(f, tooltip, -2), html("[void] f(<b>[int] a</b>, <b>[int] b</b>);"));
}

TEST_F(CFormatter, ATipListsTheFirstTenMembersOfACompleteType) {
    std::vector<std::pair<std::string, LONG>> members;
    std::string lines;
    for (LONG i = 0; i < 12; ++i) {
        members.emplace_back(text::format("M%d", i), i);
        if (i < 10) lines += text::format("~<font color = #c0c000>M%d</font><br>", i);
    }
    EXPECT_EQ(item(typeItem("E", enumeration("E", members)), tooltip),
              html("[enum] E<br>{<br>" + lines + "<font color = #808080>(more)</font><br>};"));
    members.resize(10);
    EXPECT_EQ(item(typeItem("F", enumeration("F", members)), tooltip), html("[enum] F<br>{<br>" + lines + "};"));

    const auto point = named(EKvType_Struct, "P").as<IKvStructType>();
    com::check(point->AddMember(Bstr("x"), integer.get(), 0, nullptr));
    EXPECT_EQ(item(typeItem("P", point), tooltip), html("[struct] P;"));
    com::check(point->Complete());
    EXPECT_EQ(item(typeItem("P", point), EKvFormat_Members), html("struct P<br>{<br>~[int] x;<br>};"));
    EXPECT_EQ(item(typeItem("P", point)), "struct P;");
}

TEST_F(CFormatter, OnlyAnItemsCommentIsEscapedAndOnlyInHtml) {
    const auto a = variable("a", integer);
    declare(a, "a < b && c");
    const auto second = declare(a, "second");
    EXPECT_EQ(item(a, EKvFormat_Html), html("[int] a;"));
    EXPECT_EQ(item(a, tooltip), html("[int] a;<hr color=#c0c0c0>a &lt; b &amp;&amp; c"));
    EXPECT_EQ(item(a, EKvFormat_Comment), "int a;<hr color=#c0c0c0>a < b && c");
    EXPECT_EQ(ask(&IKvLangFormatter::FormatItem, a.get(), second.get(), EKvFormat_Comment, -1),
              "int a;<hr color=#c0c0c0>second");
    EXPECT_EQ(ask(&IKvLangFormatter::Format, integer.get(), nullptr, Bstr("<i>"), EKvFormat_Html),
              html("[int]<hr color=#c0c0c0><i>"));
}

TEST_F(CFormatter, OperandsOfTheCodeGenerator) {
    const auto value = com::make<CKvValue>(integer.get(), "\xFF");
    const auto operand = com::make<Operand>();
    const auto shownAs = [&](EKvCodeGenValue kind) {
        operand->kind = kind;
        return ask(&IKvLangFormatter::FormatCodeGenValue, operand.get(), EKvFormat_Html | EKvFormat_Hex);
    };
    EXPECT_THROW(shownAs(EKvCodeGenValue_Variable), com::ComError);
    operand->type = integer.get(), operand->constant = value.get(), operand->variable = variable("v", integer).get();
    EXPECT_EQ(shownAs(EKvCodeGenValue_Type), "int");
    EXPECT_EQ(shownAs(EKvCodeGenValue_Const), "255 (0x00ff)");
    EXPECT_EQ(shownAs(EKvCodeGenValue_Variable), "v");
    EXPECT_EQ(shownAs(EKvCodeGenValue_Object), "<?>");
}

TEST_F(CFormatter, WordsOutsideTheTablesAreQuestionMarks) {
    EXPECT_EQ(com::get(*com::create<IKvLangFormatter>(u"celko.KvCLangFormatter"), &IKvLangFormatter::get_Language),
              EKvLang_C);
    EXPECT_EQ(ask(&IKvLangFormatter::FormatSimpleType, EKvType_Property, 0), "property");
    EXPECT_EQ(ask(&IKvLangFormatter::FormatSimpleType, EKvType__Count, 0), "?");
    EXPECT_EQ(ask(&IKvLangFormatter::FormatUnaryOperator, EKvUnOp_Not, 0), "~");
    EXPECT_EQ(ask(&IKvLangFormatter::FormatUnaryOperator, EKvUnOp(-1), 0), "?");
    EXPECT_EQ(ask(&IKvLangFormatter::FormatBinaryOperator, EKvBinOp_Idx, 0), "[]");
    EXPECT_EQ(ask(&IKvLangFormatter::FormatBinaryOperator, EKvBinOp__Count, 0), "?");
    EXPECT_EQ(ask(&IKvLangFormatter::FormatRelationalOperator, EKvRelOp_Ge, 0), ">=");
}
