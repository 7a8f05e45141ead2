#include "interfaces/mofa.h"
#include "modra/test/test_module.h"

using com::get;
using testing::ElementsAre;

namespace {

struct Addresses : testing::Test, TestModule {
    Ref<IKvAddress> create(EKvAddress kind, const char* tag) {
        return resultOf(*addresses, &IKvAddressMgr::CreateAddress, kind, Bstr(tag));
    }
};

struct Variables : testing::Test, TestModule {
    void enterFunction(const char* name) { function(name)->put_Scope(begin().get()); }
    Ref<IKvVariable> local(ULONG_PTR size) { return variable("local", ofSize(size), EKvVariable_Local); }
    Ref<IKvVariable> temp(ULONG_PTR size) {
        return resultOf(*variables, &IKvVariableMgr::CreateTempVariable, ofSize(size).get());
    }
    ULONG_PTR allocate(const Ref<IKvVariable>& variable) {
        com::check(variables->AllocateVariable(variable.get()));
        return get(*get(*variable, &IKvVariable::get_Address), &IKvAddress::get_Address);
    }
    void free(const Ref<IKvVariable>& variable) { com::check(variables->FreeVariable(variable.get())); }
    ULONG_PTR localSize() { return get(*variables, &IKvVariableMgr::get_LocalSize); }
    ULONG_PTR globalSize() { return get(*variables, &IKvVariableMgr::get_GlobalSize); }
};

std::string tagOf(const Ref<IKvAddress>& address) { return get(*address, &IKvAddress::get_Tag); }
std::string tagOf(const Ref<IKvVariable>& variable) { return tagOf(get(*variable, &IKvVariable::get_Address)); }

}

TEST_F(Addresses, BeginUnsetAndAreListedByKind) {
    const auto code = create(EKvAddress_Code, "?F:main"), data = create(EKvAddress_Data, "");
    EXPECT_EQ(get(*code, &IKvAddress::get_Flags), MOFA_ADDR_CODE);
    EXPECT_EQ(get(*data, &IKvAddress::get_Flags), 0);
    EXPECT_EQ(get(*code, &IKvAddress::get_Address), KV_NONE);
    data->put_Address(-1);
    EXPECT_EQ(get(*data, &IKvAddress::get_Address), KV_NONE);
    code->MakePrivateTag();
    data->MakePrivateTag();
    EXPECT_EQ(tagOf(code), "!F:main");
    EXPECT_EQ(tagOf(data), "");
    EXPECT_THAT(itemsOf(get(*addresses, &IKvAddressMgr::get_AddressList, EKvAddress_Data)), ElementsAre(data));
    EXPECT_EQ(addresses->CreateAddress(EKvAddress__KindCount, nullptr, nullptr), E_INVALIDARG);
    EXPECT_EQ(addresses->FindAddress(EKvAddress_Data, 0, Ref<IKvAddress>().put()), E_INVALIDARG);
    EXPECT_EQ(resultOf(*addresses, &IKvAddressMgr::GenerateLocalVariableTag, Bstr("i"), Bstr("main"), 0),
              "?L:i:local(main:0)");
}

TEST_F(Addresses, DerivedOnesHangOffTheRoot) {
    const auto root = create(EKvAddress_Data, "?V:buf");
    const auto at4 = get(*root, &IKvAddress::get_Offset, 4), at6 = get(*at4, &IKvAddress::get_Offset, 2);
    EXPECT_EQ(tagOf(at6), "?V:buf+6");
    EXPECT_EQ(get(*at6, &IKvAddress::get_Parent), root);
    EXPECT_EQ(get(*at6, &IKvAddress::get_Address), 6u);
    EXPECT_EQ(get(*root, &IKvAddress::get_Offset, 6), at6);
    EXPECT_EQ(get(*at6, &IKvAddress::get_Offset, -2), at4);
    EXPECT_EQ(tagOf(get(*root, &IKvAddress::get_Offset, 0)), "?V:buf+0");
    EXPECT_EQ(tagOf(get(*root, &IKvAddress::get_Offset, -1)), "?V:buf+-1");
    EXPECT_EQ(root->put_Parent(at4.get()), E_INVALIDARG);
}

TEST_F(Variables, AreTaggedByKind) {
    module->put_FilePath(Bstr("/work/main.kc"));
    const auto outside = temp(1);
    allocate(outside);
    EXPECT_EQ(tagOf(outside), "!T:_tmp_var_1:temp(main.kc)");
    EXPECT_EQ(tagOf(variable("count", ofSize(1))), "?V:count");
    for (const char* name : {"f", "g"}) {
        variables->ClearLocals();
        enterFunction(name);
        variable("a", ofSize(1), EKvVariable_Arg);
        EXPECT_EQ(tagOf(variable("b", ofSize(1), EKvVariable_Arg)), text::format("?A:b:local(%s:1)", name));
        EXPECT_EQ(tagOf(variable("r", ofSize(1), EKvVariable_RetVal)), "?A:r");
        EXPECT_EQ(tagOf(local(1)), "!V:local");
        const auto inside = temp(1);
        EXPECT_FALSE(get(*inside, &IKvVariable::get_Address));
        allocate(inside);
        EXPECT_EQ(tagOf(inside), text::format("!T:_tmp_var_1:temp(%s)", name));
        end();
    }
}

TEST_F(Variables, TemporariesAreListedWhenTheirFunctionEnds) {
    temp(1);
    local(1);
    const auto list = get(*variables, &IKvVariableMgr::get_VariableList);
    EXPECT_THAT(namesIn(list), ElementsAre("local"));
    variables->ClearLocals();
    EXPECT_THAT(namesIn(list), ElementsAre("local", "_tmp_var_1"));
}

TEST_F(Variables, LocalsTakeTheLowestPlaceThatFits) {
    const auto a = local(4), b = local(2), c = local(4), d = local(3), e = local(1);
    EXPECT_THAT((std::vector{allocate(a), allocate(b), allocate(c)}), ElementsAre(0, 4, 6));
    free(b);
    EXPECT_EQ(allocate(d), 10u);
    EXPECT_EQ(allocate(e), 4u);
    EXPECT_EQ(localSize(), 13u);
    free(a), free(c), free(e);
    const auto joined = local(10);
    EXPECT_EQ(allocate(joined), 0u);
    free(joined), free(d);
    EXPECT_EQ(allocate(local(14)), 0u);
    variables->ClearLocals();
    EXPECT_EQ(localSize(), 0u);
    EXPECT_EQ(allocate(local(1)), 0u);
    EXPECT_EQ(variables->AllocateVariable(local(0xFFFFFFFF).get()), E_OUTOFMEMORY);
}

TEST_F(Variables, NeverFreeWhatIsAnothers) {
    const auto ofLastFunction = local(2);
    allocate(ofLastFunction);
    variables->ClearLocals();
    const auto empty = local(0), earlier = local(2), holder = local(2), member = temp(1);
    allocate(earlier);
    free(earlier);
    allocate(empty);
    ASSERT_EQ(allocate(holder), 0u);
    member->put_Address(get(*get(*holder, &IKvVariable::get_Address), &IKvAddress::get_Offset, 0).get());
    for (const auto& variable : {ofLastFunction, empty, earlier, member, temp(1)})
        free(variable);
    EXPECT_EQ(allocate(local(1)), 2u);
}

TEST_F(Variables, StaticsAndTheTemporariesOfInitialisersLieAmongTheGlobalsForGood) {
    EXPECT_EQ(allocate(variable("first", ofSize(2))), 0u);
    const auto ofInitialiser = temp(4);
    EXPECT_EQ(allocate(ofInitialiser), 2u);
    free(ofInitialiser);
    enterFunction("f");
    const auto counter = local(1);
    counter->put_IsStatic(1);
    EXPECT_EQ(allocate(counter), 6u);
    free(counter);
    EXPECT_EQ(allocate(temp(3)), 0u);
    EXPECT_EQ(allocate(variable("last", ofSize(1))), 7u);
    EXPECT_EQ(globalSize(), 8u);
    EXPECT_EQ(localSize(), 3u);
}

TEST_F(Variables, NeedATypeAndTemporariesAScope) {
    EXPECT_EQ(variables->AllocateVariable(variable("untyped", nullptr).get()), E_POINTER);
    const auto homeless = temp(1);
    homeless->put_Scope(nullptr);
    EXPECT_EQ(variables->AllocateVariable(homeless.get()), E_POINTER);
}
