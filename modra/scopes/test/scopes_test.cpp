#include "modra/test/test_module.h"

using com::get;
using testing::ElementsAre;

namespace {

struct Scopes : testing::Test, TestModule {
    Ref<IKvScope> at(LONG line, LONG column, const char* path = "a.kc") {
        return resultOf(*scopes, &IKvScopeMgr::FindScopeBySrcPos, Bstr(path), line, column);
    }
};
using Declarations = Scopes;

}

TEST_F(Scopes, NestAndCanBeEnteredAgain) {
    EXPECT_EQ(get(*get(*global(), &IKvScope::get_End), &IKvSrcAnchor::get_Address), KV_NONE);
    const auto f = function("f");
    const auto body = begin(10, 4);
    f->put_Scope(body.get());
    const auto block = begin(11, 0);
    EXPECT_EQ(get(*block, &IKvScope::get_Level), 2u);
    EXPECT_EQ(get(*block, &IKvScope::get_Function), f);
    EXPECT_EQ(resultOf(*scopes, &IKvScopeMgr::EndScope, Bstr("a.kc"), 12, 1), body);
    end(20, 1);
    EXPECT_EQ(resultOf(*scopes, &IKvScopeMgr::PushScope, block.get()), block);
    EXPECT_FALSE(get(*scopes, &IKvScopeMgr::get_IsGlobalScope));
    const auto outermost = global();
    EXPECT_EQ(resultOf(*scopes, &IKvScopeMgr::PopScope), outermost);
    EXPECT_EQ(resultOf(*scopes, &IKvScopeMgr::PopScope), outermost);
    EXPECT_EQ(resultOf(*scopes, &IKvScopeMgr::FindScopeByAddress, 5), outermost);

    EXPECT_EQ(scopes->EndScope(nullptr, 0, 0, nullptr), S_FALSE);
    EXPECT_EQ(scopes->EndScope(nullptr, 0, 0, nullptr), E_UNEXPECTED);
    EXPECT_EQ(scopes->BeginScope(nullptr, 0, 0, nullptr), E_UNEXPECTED);
    EXPECT_FALSE(resultOf(*decls, &IKvDeclMgr::FindDeclByAddress, Bstr("f"), 0, VARIANT_TRUE));
}

TEST_F(Scopes, TheInnermostThatHoldsAPositionIsFound) {
    const auto a = begin(10, 1), b = begin(12, 5);
    end(15, 1);
    const auto included = begin(1, 0, "b.kh"), deeper = begin(2, 0, "b.kh");
    end(3, 0, "b.kh"), end(4, 0, "b.kh");
    begin(17, 0), end(17, 0);
    end(20, 1);
    const auto c = begin(30, 0), sameStart = begin(30, 0);
    end(31, 0), end(32, 0);
    const auto readAgain = begin(2, 0);
    end(4, 0);

    const struct {
        LONG line, column;
        Ref<IKvScope> scope;
    } cases[] = {
        {1, 0, nullptr}, {3, 0, readAgain}, {10, 0, nullptr}, {10, 1, a},         {12, 4, a},
        {12, 5, b},      {13, 0, b},        {15, 1, a},       {16, 0, a},         {17, 0, a},
        {20, 0, a},      {20, 1, nullptr},  {31, 0, c},       {30, 0, sameStart}, {32, 0, nullptr},
    };
    for (const auto& [line, column, scope] : cases)
        EXPECT_EQ(at(line, column, "A.kc"), scope) << line << ", " << column;
    EXPECT_EQ(at(2, 5, "b.kh"), deeper);
    EXPECT_EQ(at(3, 5, "b.kh"), included);
    EXPECT_FALSE(at(16, 0, "b.kh"));
    EXPECT_FALSE(at(13, 0, "c.kc"));
}

TEST_F(Scopes, KeepACopyOfTheirContext) {
    const auto scope = begin();
    Variant context;
    scope->get_Context(&context);
    EXPECT_EQ(context.vt, VT_EMPTY);
    scope->put_Context(Variant(u"loop"));
    scope->get_Context(&context);
    EXPECT_EQ(bstrUtf8(context.bstrVal), "loop");
}

TEST_F(Declarations, AreFoundFromTheInsideOut) {
    const auto outer = define("Count");
    define("x");
    const auto scope = begin(10);
    define("x");
    const auto inner = define("x");
    declare(function("f"));
    EXPECT_EQ(find("x"), inner);
    EXPECT_EQ(find("Count"), outer);
    EXPECT_FALSE(find("count"));
    EXPECT_EQ(resultOf(*scope, &IKvScope::FindDeclNoCase, Bstr("count"), 1), outer);
    EXPECT_FALSE(resultOf(*scope, &IKvScope::FindDecl, Bstr("Count"), VARIANT_FALSE));
    end(20);

    EXPECT_THAT(namesIn(get(*scope, &IKvScope::get_DeclList)), ElementsAre("x", "x", "f"));
    EXPECT_THAT(namesIn(get(*scope, &IKvScope::get_DeclListEx, EKvSrcItem_Function)), ElementsAre("f"));
    EXPECT_FALSE(get(*scope, &IKvScope::get_DeclListEx, EKvSrcItem__KindCount));
    EXPECT_EQ(resultOf(*decls, &IKvDeclMgr::FindDeclBySrcPos, Bstr("X"), Bstr("a.kc"), 15, 0), inner);
    EXPECT_EQ(resultOf(*decls, &IKvDeclMgr::FindDeclBySrcPos, Bstr("count"), Bstr("a.kc"), 25, 0), outer);
    EXPECT_EQ(resultOf(*decls, &IKvDeclMgr::FindDeclByAddress, Bstr("count"), 0, VARIANT_FALSE), outer);
    EXPECT_FALSE(resultOf(*decls, &IKvDeclMgr::FindDeclByAddress, Bstr("count"), 0, 1));
}

TEST_F(Declarations, OfImportsAreSearchedDepthFirstAlsoWhenThoseChangeLater) {
    const TestModule first, ofFirst, second, late;
    const auto deep = ofFirst.define("x"), shallow = second.define("x"), lateY = late.define("y");
    second.define("y");
    first.import(ofFirst);
    import(first), import(second), import(first);
    EXPECT_EQ(countOf(get(*module, &IKvModule::get_ImportList)), 3u);
    EXPECT_EQ(find("x"), deep);
    ofFirst.import(late);
    EXPECT_EQ(find("y"), lateY);
    first.module->Clear();
    EXPECT_EQ(find("x"), shallow);
}

// There are 2 to the 59th ways to the first header.
TEST_F(Declarations, AMissVisitsEachImportOnce) {
    const std::vector<TestModule> headers(60);
    for (size_t i = 0; i < headers.size(); ++i)
        for (size_t earlier = 0; earlier < i; ++earlier)
            headers[i].import(headers[earlier]);
    import(headers.back());
    EXPECT_FALSE(find("missing"));
    headers.front().import(TestModule());
    EXPECT_FALSE(find("missing"));
}

TEST_F(Declarations, DefinitionsOfPlacedVariablesAreFoundByAddress) {
    const auto placed = [&](const char* name, ULONG_PTR address, EKvDecl kind) {
        const auto item = variable(name, ofSize(1), EKvVariable_Local);
        get(*item, &IKvVariable::get_Address)->put_Address(address);
        declare(item, kind);
    };
    placed("outer", 1, EKvDecl_Definition);
    const auto f = function("f");
    const auto body = begin();
    f->put_Scope(body.get());
    placed("inner", 2, EKvDecl_Definition);
    placed("declared", 3, EKvDecl_Declaration);
    placed("unplaced", KV_NONE, EKvDecl_Definition);
    const auto found = [&](ULONG_PTR address, VARIANT_BOOL outwards) {
        return nameOf(resultOf(*body, &IKvScope::FindVariableByAddress, address, outwards));
    };
    EXPECT_THAT((std::vector{found(1, 1), found(1, 0), found(2, 0), found(3, 1), found(KV_NONE, 1)}),
                ElementsAre("outer", "(none)", "inner", "(none)", "(none)"));
    EXPECT_THAT(namesIn(get(*f, &IKvFunction::get_LocalList)), ElementsAre("inner", "unplaced"));
}

TEST_F(Declarations, TheDefinitionIsPrimaryAndOnlyFunctionsHaveArguments) {
    const auto f = function("f");
    const auto prototype = declare(f, EKvDecl_Declaration, 1);
    declare(f, EKvDecl_Declaration, 2);
    EXPECT_EQ(get(*f, &IKvSrcItem::get_PrimaryDecl), prototype);
    const auto definition = declare(f, EKvDecl_Definition, 3).as<IKvFunctionDecl>();
    EXPECT_EQ(get(*f, &IKvSrcItem::get_PrimaryDecl).as<IKvFunctionDecl>(), definition);
    definition->AddArgumentDecl(Bstr("a"), ofSize(1).get(), number(5).get(), nullptr, nullptr);
    const auto argument = itemsOf(get(*definition, &IKvFunctionDecl::get_ArgumentDeclList)).at(0);
    EXPECT_EQ(describe(get(*argument, &IKvFunctionArgumentDecl::get_DefaultValue)), "i1: 05");

    const auto copy = variable("copy", ofSize(1));
    decls->CloneDeclList(copy.get(), f.get());
    const auto clone = get(*copy, &IKvSrcItem::get_Definition);
    EXPECT_EQ(get(*get(*clone, &IKvDecl::get_SrcPos), &IKvSrcPos::get_Line), 3);
    EXPECT_EQ(get(*clone, &IKvDecl::get_Comment), "a comment");
    EXPECT_FALSE(clone.as<IKvFunctionDecl>());
    EXPECT_EQ(countOf(get(*decls, &IKvDeclMgr::get_DeclList)), 6u);
    EXPECT_FALSE(find("copy"));
    decls->CloneDeclList(f.get(), f.get());
    EXPECT_EQ(countOf(get(*f, &IKvSrcItem::get_DeclList)), 6u);
}
