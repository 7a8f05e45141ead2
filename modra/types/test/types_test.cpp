#include "modra/types/test/test_types.h"

#include <thread>

using testing::ElementsAre;

namespace {

struct Types : testing::Test, TestTypes {};

LONG compare(const Ref<IKvType>& a, const Ref<IKvType>& b) { return resultOf(*a, &IKvType::Compare, b.get()); }

std::string propertiesOf(const Ref<IKvType>& type) {
    const std::pair<HRESULT (IKvType::*)(VARIANT_BOOL*), const char*> questions[] = {
        {&IKvType::get_IsIntegerType, "integer "},      {&IKvType::get_IsSignedType, "signed "},
        {&IKvType::get_IsNumericType, "numeric "},      {&IKvType::get_IsRegCompatibleType, "register "},
        {&IKvType::get_IsAutoSizeArrayType, "open "},   {&IKvType::get_IsCharArrayType, "characters "},
        {&IKvType::get_IsCharPointerType, "text "},     {&IKvType::get_IsHeaderInitType, "header "},
        {&IKvType::get_HasConstructor, "constructor "}, {&IKvType::get_IsIncomplete, "incomplete "}};
    std::string answers;
    for (auto [question, name] : questions)
        if (com::get(*type, question)) answers += name;
    return answers + std::to_string(com::get(*type, &IKvType::get_AlignFactor));
}

}

TEST_F(Types, HaveTheirSignaturesAndSizesAndAreMadeOnce) {
    const auto all = [&] {
        return std::vector<std::tuple<Type, std::string, ULONG_PTR>>{
            {simple(EKvType_Bool), "b", 1},
            {simple(EKvType_Float), "f4", 4},
            {string(300), "?S255", 257},
            {string(0), "?S0", 2},
            {pointer(int16), "?Pi2", 2},
            {pointer(int16, EKvType_Reference), "?Ri2", 2},
            {array(byte, 10), "?Au1[10]", 10},
            {array(byte, 10, EKvType_ArrayB), "u1(10)", 12},
            {resultOf(*types, &IKvTypeMgr::GetLiteralType, 5, VARIANT_FALSE), "?Ai1[6]", 6},
            {resultOf(*types, &IKvTypeMgr::GetLiteralType, 5, 1), "?Au1[6]", 6},
            {bitField(word, 3, 4), "u2:3:7", 2},
            {bitField(word, 4, 4), "u2:4:8", 2},
            {registered(syscallDraft(int16, {byte, pointer(int8)})), "?FSi2(u1,?Pi1)", 0},
            {property(int32, true), "?Y{?FSi4(),}", 0},
            {property(int32, false), "?Y{?FSi4(),?FSv(i4)}", 0},
            {resultOf(*types, &IKvTypeMgr::GetPropertyType, nullptr, nullptr), "?Y{,}", 0},
            {named(EKvType_Enum, "e"), "e", 1},
            {named(EKvType_EnumH, "e"), "?Ee", 1},
            {named(EKvType_Struct, "e"), "?Se", 0},
            {named(EKvType_Union, "e"), "?Ue", 0},
            {named(EKvType_Enum, "b"), "?Nb", 1},
            {named(EKvType_StructB, "v"), "?Nv", 0},
        };
    };
    const auto first = all();
    for (const auto& [type, signature, size] : first) {
        EXPECT_EQ(signatureOf(type), signature);
        EXPECT_EQ(sizeOf(type), size) << signature;
    }
    EXPECT_TRUE(all() == first);

    const TestTypes other;
    for (const auto& [type, signature, size] : first) {
        const Type copy = other.registered(type), clone = resultOf(*type, &IKvType::Clone, other.types.get());
        EXPECT_TRUE(copy != type && clone != copy && other.registered(type) == copy) << signature;
        EXPECT_EQ(compare(copy, type) | compare(clone, type), 0) << signature;
        EXPECT_EQ(registered(copy), type) << signature;
    }
}

TEST_F(Types, AnswerWhatTheyAre) {
    const std::pair<Type, const char*> cases[] = {
        {nothing, "0"},
        {simple(EKvType_Bool), "integer numeric register 1"},
        {int32, "integer signed numeric 4"},
        {simple(EKvType_Float), "numeric 4"},
        {bitField(enumeration("small", {-1}), 0, 2), "integer signed numeric register 1"},
        {enumeration("wide", {40000}), "integer numeric register 2"},
        {enumeration("opaque", {1}, EKvType_EnumH), "1"},
        {pointer(int8), "text 2"},
        {pointer(int8, EKvType_Reference), "2"},
        {array(int8, 0), "open characters 1"},
        {array(int32, 0, EKvType_ArrayB), "header constructor 4"},
        {array(string(3), 2), "header constructor 1"},
        {named(EKvType_Struct, "later"), "incomplete 1"},
        {structure("c", {int16, int32, string(1)}), "header constructor 4"},
        {structure("basic", {int16, int32, string(1)}, EKvType_StructB), "header constructor 1"},
        {structure("either", {int16, string(1)}, EKvType_Union), "constructor 2"},
    };
    for (const auto& [type, expected] : cases)
        EXPECT_EQ(propertiesOf(type), expected) << signatureOf(type);
    EXPECT_EQ(compare(int16, int32), -1);
    EXPECT_EQ(compare(string(10), string(1)), 1);
}

TEST_F(Types, RefuseWhatTheyCantBe) {
    Type type;
    EXPECT_EQ(types->GetSimpleType(EKvType_String, type.put()), E_INVALIDARG);
    EXPECT_EQ(types->GetSimpleType(EKvType(-1), type.put()), E_INVALIDARG);
    EXPECT_EQ(types->GetNamedType(EKvType_Function, nullptr, nullptr, nullptr), E_INVALIDARG);
    EXPECT_EQ(types->CreateNamedType(EKvType_BitField, nullptr, nullptr, nullptr), E_INVALIDARG);
    EXPECT_EQ(types->GetPointerType(EKvType_Array, byte.get(), nullptr), E_INVALIDARG);
    EXPECT_EQ(types->GetArrayType(EKvType_Array, nullptr, 1, nullptr), E_POINTER);
    EXPECT_EQ(byte->put_AlignFactor(2), E_NOTIMPL);

    type = byte;
    for (int stars = 0; stars < 256; ++stars)
        type = pointer(type);
    EXPECT_EQ(types->GetPointerType(EKvType_Pointer, type.get(), nullptr), HRESULT(0x8007000D));
}

TEST_F(Types, AreModifiedStepByStep) {
    const Type twice = pointer(pointer(int16));
    const std::tuple<Type, LONG, const char*> cases[] = {
        {pointer(enumeration("e", {200}), EKvType_Reference), EKvModifyType_Move, "u1"},
        {enumeration("h", {200}, EKvType_EnumH), EKvModifyType_Move, "?Eh"},
        {property(bitField(word, 1, 2), true), EKvModifyType_Move, "u2"},
        {twice, EKvModifyType_Move, "?P?Pi2"},
        {twice, EKvModifyType_Indirect, "?Pi2"},
        {twice, EKvModifyType_FullIndirect, "i2"},
        {array(int16, 3), EKvModifyType_ArrayToPointer, "?Pi2"},
        {array(int16, 3), EKvModifyType_ArrayToPointer | EKvModifyType_Indirect | EKvModifyType_Reference, "?Ri2"},
        {array(int16, 3, EKvType_ArrayB), EKvModifyType_ArrayToPointer, "i2(3)"},
        {pointer(int16, EKvType_Reference), EKvModifyType_Reference, "?Ri2"},
        {pointer(int16, EKvType_Reference), EKvModifyType_Dereference | EKvModifyType_Address, "?Pi2"},
        {syscallDraft(nothing, {}), EKvModifyType_Address, "?P?FSv()"},
    };
    for (const auto& [type, flags, expected] : cases)
        EXPECT_EQ(signatureOf(resultOf(*type, &IKvType::Modify, flags)), expected) << signatureOf(type);
}

TEST_F(Types, OfFunctionsKnowTheirFramesAndPropertiesTheirValues) {
    const auto frameOf = [&](const Type& result) {
        const auto type = registered(syscallDraft(result, {byte, pointer(int8)})).as<IKvFunctionType>();
        return com::get(*type, &IKvFunctionType::get_StackFrameSize);
    };
    EXPECT_EQ(frameOf(int16), 5u);
    EXPECT_EQ(frameOf(nothing), 3u);

    const auto valueOf = [&](const Ref<IKvFunctionType>& setter) {
        const auto type = resultOf(*types, &IKvTypeMgr::GetPropertyType, nullptr, setter.get());
        return com::get(*type, &IKvPropertyType::get_ValueType);
    };
    EXPECT_EQ(valueOf(syscallDraft(nothing, {word, byte})), word);
    EXPECT_EQ(valueOf(syscallDraft(word, {})), nothing);
    EXPECT_EQ(valueOf(nullptr), nothing);
}

TEST(UnregisteredFunctionType, HoldsItsTypesAndIsHeldByNoModule) {
    Ref<IKvFunctionType> draft = TestTypes().syscallDraft(TestTypes().string(7), {TestTypes().word});
    com::check(draft->AddArgumentType(draft.get()));
    EXPECT_EQ(signatureOf(draft), "?FS?S7(u2,?FS?S7(u2))");
    const Ref<IKvTypeList> arguments = com::get(*draft, &IKvFunctionType::get_ArgumentTypeList);
    const auto item = resultOf(*TestTypes().types, &IKvTypeMgr::CreateTypeItem, Bstr("f"), draft.get());
    draft = nullptr;
    EXPECT_EQ(signatureOf(com::get(*arguments, &IKvTypeList::get_Head)), "u2");
    EXPECT_EQ(signatureOf(com::get(*item, &IKvSrcItem::get_Type)), "?FS?S7(u2,?FS?S7(u2))");
}

TEST_F(Types, WithoutASignatureAreNotMixedUp) {
    const Type small = structure("!unnamed", {int8}), large = structure("!unnamed", {int32, int32});
    EXPECT_EQ(sizeOf(array(small, 3)), 3u);
    EXPECT_EQ(sizeOf(array(large, 3)), 24u);
    EXPECT_EQ(signatureOf(pointer(small)), "");
    EXPECT_NE(registered(syscallDraft(nothing, {small})), registered(syscallDraft(nothing, {large})));
    EXPECT_NE(compare(small, large), 0);
    EXPECT_EQ(compare(pointer(small), pointer(large)), -compare(pointer(large), pointer(small)));
    EXPECT_NE(compare(pointer(small), pointer(large)), 0);
    EXPECT_NE(compare(array(small, 1), array(small, 2)), 0);

    const TestTypes user, second;
    EXPECT_EQ(user.pointer(small), user.pointer(small));
    EXPECT_EQ(user.registered(pointer(small)), user.pointer(second.registered(small)));
    EXPECT_EQ(compare(user.pointer(small), second.pointer(small)), 0);
    EXPECT_EQ(registered(user.registered(small)), small);
}

TEST_F(Types, OfOneNameAreNotMixedUp) {
    const auto local = [&](const Type& member) {
        const auto type = resultOf(*types, &IKvTypeMgr::CreateNamedType, EKvType_Struct, Bstr("s"), Bstr("s"));
        com::check(type.as<IKvStructType>()->AddMember(Bstr("a"), member.get(), 0, nullptr));
        com::check(type.as<IKvStructType>()->Complete());
        return Type(type);
    };
    const Type small = local(byte), large = local(int32);
    EXPECT_EQ(sizeOf(array(small, 2)), 2u);
    EXPECT_EQ(sizeOf(array(large, 2)), 8u);
    EXPECT_EQ(sizeOf(named(EKvType_Struct, "s")), 0u) << "its tag finds neither";

    const TestTypes other;
    const Type copy = other.registered(small);
    EXPECT_EQ(other.named(EKvType_Struct, "s"), copy);
    EXPECT_EQ(other.registered(local(int8)), copy);
    EXPECT_EQ(sizeOf(other.registered(large)), 4u);
}

TEST_F(Types, OfEnumerationsGrowToHoldTheirMembers) {
    const std::pair<std::vector<LONG>, const char*> cases[] = {
        {{}, "i1"},          {{5, 200}, "u1"},   {{-1, 200}, "i2"}, {{200, -1}, "i2"}, {{1000, 40000}, "u2"},
        {{40000, -1}, "i4"}, {{70000, 1}, "i4"}, {{-40000}, "i4"},
    };
    for (const auto& [values, expected] : cases) {
        const auto type = enumeration("", values);
        const Type base = com::get(*type, &IKvEnumType::get_BaseType);
        EXPECT_EQ(signatureOf(base), expected);
        EXPECT_EQ(sizeOf(type), sizeOf(base));
    }

    const auto type = TestTypes().registered(enumeration("e", {-1, 200})).as<IKvEnumType>();
    EXPECT_FALSE(resultOf(*type, &IKvEnumType::FindMember, Bstr("IS200")));
    const auto member = resultOf(*type, &IKvEnumType::FindMemberNoCase, Bstr("IS200"));
    const auto item = com::get(*member, &IKvEnumMember::get_SrcItem).as<IKvConstItem>();
    EXPECT_EQ(describe(com::get(*item, &IKvConstItem::get_Value)), "u1: C8");
    EXPECT_EQ(com::get(*item, &IKvSrcItem::get_Type), Type(type));
    EXPECT_EQ(sizeOf(type), 2u);
}

TEST_F(Types, OfStructuresTakeInAnonymousMembersAndLetThemGo) {
    const auto outer = named(EKvType_Struct, "outer").as<IKvStructType>();
    Ref<IKvStructMember> member;
    EXPECT_EQ(outer->AddMember(nullptr, structure("", {byte, string(2)}, EKvType_Union).get(), 8, member.put()), S_OK);
    EXPECT_FALSE(member);
    member = memberOf(outer, "b");
    EXPECT_EQ(com::get(*member, &IKvStructMember::get_Offset), 8u);
    EXPECT_EQ(sizeOf(outer), 12u);

    com::check(outer->RemoveAllMembers());
    EXPECT_FALSE(memberOf(outer, "b"));
    EXPECT_EQ(countOf(com::get(*outer, &IKvStructType::get_MemberList)), 0u);
    EXPECT_EQ(sizeOf(outer), 12u);
    EXPECT_FALSE(com::get(*outer, &IKvType::get_IsHeaderInitType));
    EXPECT_EQ(com::get(*com::get(*member, &IKvStructMember::get_SrcItem), &IKvSrcItem::get_FullName), "outer.b");
}

TEST_F(Types, ThatPointToThemselvesAreCopiedWithTheirDeclarations) {
    for (const char* tag : {"node", "!unnamed"}) {
        Type copy;
        {
            const TestTypes header;
            const auto node = header.structure(tag, {header.int32});
            const auto next = resultOf(*node, &IKvStructType::AddMember, Bstr("next"), header.pointer(node).get(), 4);
            header.declare(com::get(*node, &IKvNamedType::get_SrcItem));
            header.declare(com::get(*next, &IKvStructMember::get_SrcItem));
            copy = pointedTo(registered(header.pointer(node)));
        }
        EXPECT_EQ(typeOfMember(copy, "next"), pointer(copy));
        EXPECT_EQ(typeOfMember(copy, "a"), int32);
        EXPECT_EQ(propertiesOf(copy), "4");
    }
    EXPECT_THAT(namesIn(com::get(*decls, &IKvDeclMgr::get_DeclList)), ElementsAre("node", "next", "!unnamed", "next"));
    EXPECT_THAT(namesIn(com::get(*types, &IKvTypeMgr::get_TypeItemList)), ElementsAre("node", "!unnamed"));
}

TEST_F(Types, AreCopiedAlongAChainOfAnyLength) {
    Type last = byte;
    for (int count = 0; count < 50'000; ++count)
        last = structure("", {pointer(last)});
    const TestTypes other;
    other.registered(last);
    EXPECT_EQ(countOf(com::get(*other.types, &IKvTypeMgr::get_TypeList)), 9u + 100'000);
}

TEST_F(Types, AreForgottenByClearButForTheSimpleOnes) {
    const Type old = pointer(named(EKvType_Struct, "s"));
    com::check(types->Clear());
    EXPECT_EQ(countOf(com::get(*types, &IKvTypeMgr::get_TypeList)), 9u);
    EXPECT_EQ(simple(EKvType_Int16), int16);
    EXPECT_NE(pointer(named(EKvType_Struct, "s")), old);
    EXPECT_EQ(signatureOf(pointedTo(old)), "?Ss");
}

TEST_F(Types, AreModifiedAndListedByManyThreads) {
    std::vector<Type> results(4);
    std::vector<std::jthread> threads;
    for (Type& result : results)
        threads.emplace_back([&] {
            result = byte;
            for (int stars = 0; stars < 200; ++stars) {
                result = resultOf(*result, &IKvType::Modify, EKvModifyType_Address);
                signatureOf(com::get(*com::get(*types, &IKvTypeMgr::get_TypeList), &IKvTypeList::get_Tail));
            }
        });
    threads.clear();
    EXPECT_THAT(results, testing::Each(results[0]));
    EXPECT_EQ(countOf(com::get(*types, &IKvTypeMgr::get_TypeList)), 209u);
}
