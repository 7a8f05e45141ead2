#include "common/container/records.h"
#include "common/model/buffer.h"
#include "interfaces/mofa.h"
#include "modra/types/test/test_types.h"

using testing::ElementsAre;

namespace {

using Bytes = std::vector<BYTE>;

Ref<IKvBuffer> typesIn(IKvObjFile& file) { return com::get(file, &IKvObjFile::get_Section, MOFA_SECTION_TYPES); }

struct TypeRecords : testing::Test, TestTypes {
    const Ref<IKvObjFile> file = com::create<IKvObjFile>(CLSID_KvObjFile);
    Bytes section;

    Bytes saved() {
        com::check(module->Save(file.get()));
        const auto bytes = bytesOf(*typesIn(*file));
        return {bytes.begin(), bytes.end()};
    }

    std::vector<Type> loaded() {
        const TestModule target;
        com::check(target.module->Load(file.get()));
        std::vector<Type> all = itemsOf(com::get(*target.types, &IKvTypeMgr::get_TypeList));
        std::erase_if(all, [](const Type& type) { return bool(type.as<IKvFunctionType>()); });
        return {all.begin() + EKvType__CountSimple, all.end()};
    }

    void record(BYTE code, const char* name, DWORD size, DWORD count) {
        const auto symbol = DWORD(resultOf(*file, &IKvObjFile::GetSymbol, Bstr(name)));
        appendBytes(section, MOFA_TYPE_ENTRY{code, symbol, size, count, 0});
    }
    void derived(BYTE code, MOFA_DATA_TYPE base) {
        record(code, "", 2, 1);
        appendBytes(section, base);
    }
    void holder(const char* name, MOFA_DATA_TYPE member, DWORD offset = 0, DWORD size = 2) {
        record(MOFA_TYPE_STRUCT_C, name, size, 1);
        appendBytes(section, MOFA_STRUCT_MEMBER_ENTRY{MOFA_NONE, member, offset});
    }
    // Of loading the records that were made since the last time.
    std::string outcome() {
        com::check(typesIn(*file)->Write(section.data(), section.size()));
        section.clear();
        try {
            loaded();
            return "loads";
        } catch (const com::ComError& error) {
            return text::format("%08X %s", error.code(), error.what());
        }
    }
};

}

TEST_F(TypeRecords, DescribeMembersInFiveBytes) {
    const TestTypes header;
    const std::pair<Type, Bytes> cases[] = {
        {int16, {5, 0, 0, 0, 0}},
        {string(20), {9, 20, 0, 0, 0}},
        {bitField(word, 3, 4), {0x0E, 4, 0x33, 0, 0}},
        {bitField(word, 0, 16), {0x0E, 4, 0xF0, 0, 0}},
        {bitField(simple(EKvType_Bool), 7, 1), {0x0E, 2, 0x07, 0, 0}},
        {header.bitField(header.enumeration("e", {1000}), 0, 12), {0x0E, 5, 0xB0, 0, 0}},
        {registered(syscallDraft(nothing, {})), {20, 0xFF, 0xFF, 0xFF, 0xFF}},
        {header.pointer(byte), {15, 1, 0, 0, 0}}, // in no list of this module
    };
    const auto all = named(EKvType_Struct, "all").as<IKvStructType>();
    for (const auto& [type, bytes] : cases)
        com::check(all->AddMember(Bstr("m"), type.get(), 0, nullptr));

    const Bytes section = saved();
    ByteReader reader(section);
    reader.read<MOFA_TYPE_ENTRY>();
    for (const auto& [type, expected] : cases) {
        Bytes bytes;
        appendBytes(bytes, reader.read<MOFA_STRUCT_MEMBER_ENTRY>().m_Type);
        EXPECT_EQ(bytes, expected) << signatureOf(type);
    }
    EXPECT_EQ(reader.read<MOFA_TYPE_ENTRY>().m_Type, MOFA_TYPE_POINTER);
}

TEST_F(TypeRecords, KeepTheLinkerFromSharingWhatIsAFilesOwn) {
    pointer(structure("shared", {byte}));
    array(pointer(named(EKvType_Struct, "opaque")), 2);
    pointer(structure("!unnamed", {byte}));
    resultOf(*types, &IKvTypeMgr::CreateNamedType, EKvType_Union, Bstr("local"), Bstr("!local"));
    structure("", {});
    structure("empty", {});

    std::vector<std::string> names;
    EXPECT_TRUE(container::forEachRecord<MOFA_TYPE_ENTRY>(saved(), [&](MOFA_TYPE_ENTRY head, ByteReader& rest) {
        const DWORD name = head.m_dwName;
        names.push_back(name == MOFA_NONE ? "" : resultOf(*file, &IKvObjFile::FindSymbol, name));
        const bool hasMembers = head.m_Type == MOFA_TYPE_STRUCT_C || head.m_Type == MOFA_TYPE_UNION;
        rest.readBytes(hasMembers ? head.m_nElementCount * sizeof(MOFA_STRUCT_MEMBER_ENTRY) : sizeof(MOFA_DATA_TYPE));
    }));
    EXPECT_THAT(names, ElementsAre("shared", "?P?Sshared", "!opaque", "", "", "!unnamed", "", "!local", "", "empty"));
}

TEST_F(TypeRecords, LoadBackAlsoWhenTheyNameLaterOnes) {
    const auto outer = named(EKvType_StructB, "v").as<IKvStructType>();
    com::check(outer->AddMember(Bstr("next"), pointer(outer).get(), 0, nullptr));
    com::check(outer->AddMember(Bstr("names"), array(structure("inner", {string(3)}), 2).get(), 2, nullptr));
    com::check(outer->AddMember(Bstr("rest"), array(byte, 0).get(), 12, nullptr));
    const auto narrow = enumeration("b", {200}, EKvType_EnumH);
    com::check(narrow->put_BaseType(int8.get()));
    saved();

    const std::vector<Type> all = loaded();
    std::vector<std::string> texts;
    for (const Type& type : all)
        texts.push_back(text::format("%s %d", signatureOf(type), sizeOf(type)));
    ASSERT_THAT(texts, ElementsAre("?Nv 12", "?P?Nv 2", "?Sinner 5", "?A?Sinner[2] 10", "?Au1[0] 0", "?Nb 1", "?S3 5"));
    EXPECT_EQ(pointedTo(typeOfMember(all[0], "next")), all[0]);
    EXPECT_EQ(resultOf(*all[0], &IKvType::Modify, EKvModifyType_Address), all[1]);
    EXPECT_TRUE(com::get(*all[0], &IKvType::get_IsHeaderInitType));
    EXPECT_FALSE(com::get(*all[0].as<IKvNamedType>(), &IKvNamedType::get_SrcItem));
    EXPECT_EQ(signatureOf(com::get(*all[5].as<IKvEnumType>(), &IKvEnumType::get_BaseType)), "i1");
}

TEST_F(TypeRecords, AreRefusedWithTheReasonWhenTheyAreDamaged) {
    const MOFA_DATA_TYPE aWord{MOFA_TYPE_WORD, {0}};
    derived(MOFA_TYPE_STRING, aWord);
    EXPECT_EQ(outcome(), "8007000D invalid type record code 9");
    derived(MOFA_TYPE_POINTER, {MOFA_TYPE_FUNCTION, {0}});
    EXPECT_EQ(outcome(), "80070057 invalid data type code 20");
    derived(MOFA_TYPE_POINTER, {MOFA_TYPE_STRUCT, {1}});
    EXPECT_EQ(outcome(), "80070057 type 1 has no record");
    derived(MOFA_TYPE_ARRAY, {MOFA_TYPE_BITFIELD, {MOFA_TYPE_ENUM}});
    EXPECT_EQ(outcome(), "8007000D base type code 10 is not that of a simple type");
    record(MOFA_TYPE_UNION, "u", 2, 0x13B13B14);
    EXPECT_EQ(outcome(), "8007000D a type reaches beyond its section");
    holder("s", aWord, 2);
    EXPECT_EQ(outcome(), "8007000D a member of 's' lies outside its structure");
    holder("s", aWord), holder("s", aWord);
    EXPECT_EQ(outcome(), "loads");
    holder("s", aWord), holder("s", aWord, 0, 4);
    EXPECT_EQ(outcome(), "80070057 link stage type mismatch");
    holder("s", {MOFA_TYPE_ARRAY_C, {1}}), derived(MOFA_TYPE_ARRAY_C, {MOFA_TYPE_STRUCT_C, {0}});
    EXPECT_EQ(outcome(), "8007000D a structure holds itself");

    const std::string tooLong = "8007000D a chain of pointer and array types is circular or too long";
    derived(MOFA_TYPE_POINTER, {MOFA_TYPE_POINTER, {0}});
    EXPECT_EQ(outcome(), tooLong);
    for (DWORD length : {256, 257}) {
        for (DWORD next = 1; next < length; ++next)
            derived(MOFA_TYPE_POINTER, {MOFA_TYPE_POINTER, {next}});
        derived(MOFA_TYPE_POINTER, aWord);
        EXPECT_EQ(outcome(), length == 256 ? "loads" : tooLong);
    }
}
