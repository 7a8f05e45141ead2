#include "mofa/disassembler.h"
#include "mofa/test/sample_objects.h"
#include "mofa/test/test_model.h"
#include "mofa/writer.h"

using namespace mofa;

namespace {

// Saves a model as an object file and loads it through the component.
Ref<IMofaFile> loadModel(const TemporaryFolder& folder, TestModel& model) {
    writeTables(model, container::Kind::object);
    std::string path = folder / "model.obj";
    files::replace(path, model.file->save(container::Kind::object));
    return loadFile(path);
}

template <class Face> LONG indexOf(const Ref<Face>& element) {
    LONG index = -1;
    if (element) element->get_Idx(&index);
    return index;
}

// The position of what a find method returns, -1 for none.
template <class Face, class Find> LONG found(Find&& find) {
    Ref<Face> element;
    HRESULT result = find(element.put());
    EXPECT_EQ(result, element ? S_OK : S_FALSE);
    return indexOf(element);
}

}

TEST(Queries, InnerScopesAndLocalsHideOuterOnes) {
    TemporaryFolder folder;
    TestModel model;
    Index source = model.sourceFile("a.kbs");
    model.functions = {{0, "f", model.address("?F:f", defined | code, 10), 0}};
    model.scopes = {{{source, 1, 1, 10}, {source, 9, 1, 50}, none, 0}, {{source, 3, 1, 20}, {source, 5, 1, 30}, 0, 0}};
    model.global("x", 7, dataType(MOFA_TYPE_BYTE));
    model.variables.push_back({0, "X", model.address("!x", defined, 0), 0, dataType(MOFA_TYPE_WORD)});
    model.variables.push_back({MOFA_VAR_STATIC, "y", model.address("!y", defined, 2), 1, dataType(MOFA_TYPE_WORD)});
    auto file = loadModel(folder, model);

    for (auto [address, scope] : {std::pair(5, -1), {10, 0}, {25, 1}, {35, 0}, {50, -1}})
        EXPECT_EQ(found<IMofaScope>([&](auto result) { return file->FindScopeByCodeAddress(address, result); }), scope)
            << address;
    struct {
        LONG codeAddress;
        const char16_t* name;
        LONG variable;
    } names[] = {{25, u"x", 1}, {25, u"Y", 2}, {35, u"y", -1}, {60, u"x", 0}};
    for (auto& [codeAddress, name, variable] : names)
        EXPECT_EQ(found<IMofaVariable>(
                      [&](auto result) { return file->FindVariableByName(codeAddress, Bstr(name), result); }),
                  variable);
    for (auto [codeAddress, address, variable] : {std::tuple(25, 0, 1), {60, 0, -1}, {25, 7, 0}})
        EXPECT_EQ(found<IMofaVariable>(
                      [&](auto result) { return file->FindVariableByAddress(codeAddress, address, result); }),
                  variable);

    VARIANT_BOOL isLocal = VARIANT_TRUE;
    Ref<IMofaVariable> variable;
    file->get_Variable(2, variable.put());
    variable->get_IsLocal(&isLocal);
    EXPECT_EQ(isLocal, VARIANT_FALSE); // static
    Ref<IMofaScope> outer, parent;
    file->get_Scope(0, outer.put());
    EXPECT_EQ(outer->get_ParentScope(parent.put()), S_OK);
    EXPECT_FALSE(parent);
}

TEST(Queries, LinesAreFoundByAddressAndBySource) {
    TemporaryFolder folder;
    TestModel model;
    Index first = model.sourceFile("x.kbs"), again = model.sourceFile("X.KBS"), other = model.sourceFile("y.kbs");
    model.lines = {{first, 3, 2}, {again, 7, 8}, {other, 1, 20}};
    auto file = loadModel(folder, model);
    EXPECT_EQ(file->get_LineInfo(3, Ref<IMofaLineInfo>().put()), E_INVALIDARG);
    for (auto [address, line] : {std::pair(1, -1), {2, 0}, {19, 1}, {1000, 2}})
        EXPECT_EQ(found<IMofaLineInfo>([&](auto result) { return file->FindLineInfoByAddress(address, result); }), line)
            << address;
    for (auto [name, number, line] :
         {std::tuple(u"x.KBS", 1, 0), {u"x.kbs", 4, 1}, {u"x.kbs", 9, 1}, {u"z.kbs", 1, -1}})
        EXPECT_EQ(
            found<IMofaLineInfo>([&](auto result) { return file->FindLineInfoByLine(Bstr(name), number, result); }),
            line);
    // One group for both spellings of the first name: two groups of 8 bytes, three lines of 8 bytes.
    EXPECT_EQ(model.file->bytes(MOFA_SECTION_LINE_INFO).size(), 40u);
}

TEST(Queries, EntriesRememberWhereTheyWereLinked) {
    TemporaryFolder folder;
    TestModel model;
    model.address("?V:other", defined);
    model.function("f", 0);
    auto object = loadModel(folder, model), output = newMofaFile();
    Ref<IMofaFunction> function, linked;
    object->get_Function(0, function.put());
    EXPECT_EQ(function->get_LinkedFunction(linked.put()), S_FALSE);
    EXPECT_EQ(output->LinkObjFile(output.get()), E_INVALIDARG);
    ASSERT_EQ(output->LinkObjFile(object.get()), S_OK);
    EXPECT_EQ(function->get_LinkedFunction(linked.put()), S_OK);
    EXPECT_EQ(indexOf(linked), 0);
    EXPECT_EQ(function->put_LinkedFunction(nullptr), S_OK);
    EXPECT_EQ(function->get_LinkedFunction(linked.put()), S_FALSE);

    // Entries outlive their file's next load.
    ASSERT_EQ(object->Load(Bstr(folder / "missing.obj")), HRESULT(0x80070002));
    Bstr name;
    EXPECT_EQ(function->get_Name(name.put()), S_OK);
    EXPECT_EQ(name.view(), u"f");
    LONG count = -1;
    object->get_FunctionCount(&count);
    EXPECT_EQ(count, 0);
}

TEST(DataTypes, AreMadeWithNameAndSize) {
    auto factory = com::create<IMofaDataTypeFactory>(u"mofa.mofadatatypefactory");
    auto describe = [](HRESULT result, const Ref<IMofaDataType>& type) {
        com::ErrorObject error;
        if (FAILED(result)) return com::takeErrorObject(error) ? text::narrow(error.description) : "";
        Bstr name;
        LONG size = 0;
        type->get_Name(name.put()), type->get_Size(&size);
        return name.utf8() + " " + std::to_string(size);
    };
    auto simple = [&](int kind) {
        Ref<IMofaDataType> type;
        HRESULT result = factory->CreateSimpleType(MOFA_DATA_TYPES(kind), type.put());
        return describe(result, type);
    };
    auto string = [&](LONG capacity) {
        Ref<IMofaDataType> type, array;
        HRESULT result = factory->CreateStringType(capacity, type.put());
        if (FAILED(result)) return describe(result, type);
        result = factory->CreateArrayType(3, type.get(), array.put());
        return describe(result, array);
    };
    auto bits = [&](int base, LONG offset, LONG count) {
        Ref<IMofaDataType> type;
        HRESULT result = factory->CreateBitFieldType(MOFA_DATA_TYPES(base), offset, count, type.put());
        return describe(result, type);
    };
    EXPECT_EQ(simple(MOFA_TYPE_REAL), "real 4");
    EXPECT_EQ(simple(MOFA_TYPE_STRING), "invalid simple data type '9'");
    EXPECT_EQ(string(20), "string(20)(3) 68");
    EXPECT_EQ(string(255), "string(255)(3) 773");
    EXPECT_EQ(string(256), "string capacity must not exceed 255");
    EXPECT_EQ(string(-1), "string capacity must not exceed 255");
    EXPECT_EQ(bits(MOFA_TYPE_WORD, 4, 3), "word:4:3 2");
    EXPECT_EQ(bits(MOFA_TYPE_BYTE, 15, 16), "byte:15:16 1");
    EXPECT_EQ(bits(MOFA_TYPE_DWORD, 16, 1), "bit offset and bit count must be between 0..16");
    EXPECT_EQ(bits(MOFA_TYPE_DWORD, 0, 1), "invalid bitfield base data type '6'");
}

TEST(DataTypes, OfAFileAreLaidOutAnew) {
    TemporaryFolder folder;
    TestModel model;
    std::vector<Member> members = {{"a", 9, dataType(MOFA_TYPE_BYTE)},
                                   {"b", 9, dataType(MOFA_TYPE_WORD)},
                                   {"c", 9, dataType(MOFA_TYPE_STRING, 10)}};
    model.types = {{MOFA_TYPE_STRUCT, "basic", 99, 0, {}, members},
                   {MOFA_TYPE_STRUCT_C, "c", 99, 0, {}, members},
                   {MOFA_TYPE_ARRAY, "word(10)", 0, 10, dataType(MOFA_TYPE_WORD)},
                   {MOFA_TYPE_ARRAY_C, "word[10]", 0, 10, dataType(MOFA_TYPE_WORD)}};
    auto file = loadModel(folder, model);
    std::string sizes;
    for (LONG i = 0; i < 4; ++i) {
        Ref<IMofaTypeDesc> type;
        LONG size = 0;
        file->get_Type(i, type.put());
        type->get_Size(&size);
        sizes += std::to_string(size) + " ";
    }
    EXPECT_EQ(sizes, "17 99 22 20 ");
    for (auto [typeName, offset] : {std::pair(u"BASIC", 5), {u"c", 9}}) {
        Ref<IMofaTypeDesc> type;
        Ref<IMofaStructMember> member;
        ASSERT_EQ(file->FindTypeByName(Bstr(typeName), type.put()), S_OK);
        ASSERT_EQ(type.as<IMofaStructTypeDesc>()->FindMemberByName(Bstr("C"), member.put()), S_OK);
        LONG found = 0;
        member->get_Offset(&found);
        EXPECT_EQ(found, offset);
    }
}

TEST(Disassembler, ShowsEveryKindOfOperand) {
    struct {
        std::vector<uint8_t> bytes;
        const char* narrow; // with 16-bit addresses
        const char* wide;   // with 24-bit code and 32-bit data addresses
    } cases[] = {
        {{0x1F, 0, 0, 0, 0, 0}, "", ""},
        {{0x1E, 5, 0, 0, 0, 0}, "5 beep", "5 beep"},
        {{0x25, 6, 1, 0, 0, 0}, "262 (?)", "262 (?)"},
        {{0x21, 0x10, 0, 0, 0, 0}, "@0010 lamp", "@00000010 lamp"},
        {{0x12, 0x45, 0x23, 0x01, 0, 0}, "@2345 (?)", "@012345 f"},
        {{0x51, 0x10, 0, 0, 0, 0}, "[@0010] lamp", "[@00000010] lamp"},
        {{0x29, 0x34, 0x11, 0, 0, 0}, "04:07 @0011 (?)", "04:07 @00000011 (?)"},
        {{0x69, 0x34, 0x10, 0, 0, 0}, "04:07 [@0010] lamp", "04:07 [@00000010] lamp"},
        {{0x2D, 0x34, 0, 0, 0, 0}, "04:08", "04:08"},
        {{0x8A, 0xFF, 0, 0, 0, 0}, "imm 255 (0xff)", "imm 255 (0xff)"},
        {{0x8C, 0x10, 0, 0, 0, 0}, "imm 0010 lamp", "imm 0010 lamp"},
        {{0x8C, 0xFF, 0xFF, 0, 0, 0}, "imm 65535 (ffff) ", "imm 65535 (ffff) "},
        {{0xB3, 0xFE, 0xFF, 0xFF, 0xFF, 0}, "imm -2 (fffffffe) ", "imm -2 (fffffffe) "},
    };
    for (DWORD flags : {0, int(MOFA_FLAG_CODE24 | MOFA_FLAG_DATA32)}) {
        TestModel model;
        model.file->flags = flags;
        model.address("f", defined | code, 0x12345);
        model.global("lamp", 0x10, dataType(MOFA_TYPE_BYTE));
        model.syscalls = {{"beep", 5}};
        Lookup lookup(model);
        for (auto& [bytes, narrow, wide] : cases)
            EXPECT_EQ(operandText(model, lookup, *instructionAt(model, bytes, 0), 0), flags ? wide : narrow);
    }
}

TEST(Disassembler, RefusesWhatIsNoInstruction) {
    TestModel model;
    EXPECT_FALSE(instructionAt(model, {}, 0));
    EXPECT_EQ(failureOf([&] { instructionAt(model, {0}, 0); }), "invalid opcode 0x00 at address 0x00000000");
    EXPECT_EQ(failureOf([&] {
                  instructionAt(model, {0x1F, 0x12, 0}, 1);
              }),
              "instruction is beyound code section bounds");
    EXPECT_EQ(instructionAt(model, {0x1F, 0x12, 0, 0}, 1)->size, 3);
}
