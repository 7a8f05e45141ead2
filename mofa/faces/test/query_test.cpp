#include "mofa/model/disassembler.h"
#include "mofa/model/writer.h"
#include "mofa/test/sample_objects.h"
#include "mofa/test/test_model.h"

using namespace mofa;

namespace {

// Saves a model as an object file and loads it through the component.
Ref<IMofaFile> loadModel(const TemporaryFolder& folder, TestModel& model) {
    writeTables(model, container::Kind::object);
    std::string path = folder / "model.obj";
    files::replace(path, model.file->save(container::Kind::object));
    return loadFile(path);
}

// The position of an entry, -1 for none.
template <class Face> LONG indexOf(const Ref<Face>& entry) { return entry ? com::get(*entry, &Face::get_Idx) : -1; }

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
        EXPECT_EQ(indexOf(com::get(*file, &IMofaFile::FindScopeByCodeAddress, address)), scope) << address;
    struct {
        LONG codeAddress;
        const char* name;
        LONG variable;
    } names[] = {{25, "x", 1}, {25, "Y", 2}, {35, "y", -1}, {60, "x", 0}};
    for (auto& [codeAddress, name, variable] : names) {
        Ref<IMofaVariable> found;
        EXPECT_EQ(file->FindVariableByName(codeAddress, Bstr(name), found.put()), variable < 0 ? S_FALSE : S_OK);
        EXPECT_EQ(indexOf(found), variable) << name << " at " << codeAddress;
    }
    for (auto [codeAddress, address, variable] : {std::tuple(25, 0, 1), {60, 0, -1}, {25, 7, 0}}) {
        Ref<IMofaVariable> found;
        file->FindVariableByAddress(codeAddress, address, found.put());
        EXPECT_EQ(indexOf(found), variable) << address << " at " << codeAddress;
    }
    EXPECT_FALSE(com::get(*com::get(*file, &IMofaFile::get_Variable, 2), &IMofaVariable::get_IsLocal)); // static
    Ref<IMofaScope> parent;
    EXPECT_EQ(com::get(*file, &IMofaFile::get_Scope, 0)->get_ParentScope(parent.put()), S_OK);
    EXPECT_FALSE(parent);
}

TEST(Queries, EntriesTellWhereTheyAreUsed) {
    TemporaryFolder folder;
    TestModel model;
    const Index source = model.sourceFile("a.kbs"), f = model.function("f", MOFA_FUN_DOEVENTS, {1}),
                g = model.function("g", 0);
    model.scopes = {{{source, 1, 1, 0}, {source, 9, 1, 9}, none, f}};
    model.variables.push_back({0, "n", model.address("!n", defined, 4, {{MOFA_REF_CODE, 7}}), 0, dataType(3)});
    model.bytes(MOFA_SECTION_CODE, 16);
    model.file->bytes(MOFA_SECTION_RDATA) = {'-', 'a', 'b', '-'};
    model.readOnlyItems = {{1, 2, {{MOFA_REF_CODE, 3}, {MOFA_REF_CODE, 11}}}};
    model.syscalls = {{"beep", 5}};
    model.objects = {{"sys", {{"timer", 7, 8, dataType(MOFA_TYPE_BYTE)}}}};
    auto file = loadModel(folder, model);

    const auto caller = com::get(*file, &IMofaFile::FindFunctionByName, Bstr("F"));
    const auto callee = com::get(*file, &IMofaFile::FindFunctionByCodeAddress, 1);
    EXPECT_EQ(indexOf(callee), LONG(g));
    EXPECT_EQ(indexOf(com::get(*caller, &IMofaFunction::get_Callee, 0)), LONG(g));
    EXPECT_EQ(com::get(*callee, &IMofaFunction::get_CallerCount), 1);
    EXPECT_EQ(indexOf(com::get(*callee, &IMofaFunction::get_Caller, 0)), LONG(f));
    EXPECT_EQ(callee->get_Caller(1, Ref<IMofaFunction>().put()), E_INVALIDARG);
    EXPECT_EQ(com::get(*callee, &IMofaFunction::get_LocalCount), 0);
    const auto local = com::get(*caller, &IMofaFunction::get_LocalVariable, 0);
    EXPECT_EQ(com::get(*local, &IMofaVariable::get_Name), "n");
    EXPECT_EQ(indexOf(com::get(*local, &IMofaVariable::get_OwnerFunction)), LONG(f));
    const auto use = com::get(*com::get(*local, &IMofaVariable::get_Address), &IMofaAddress::get_Reference, 0);
    EXPECT_EQ(com::get(*use, &IMofaReference::get_Address), 7);

    const auto item = com::get(*file, &IMofaFile::get_RData, 0).as<IMofaRData>();
    char bytes[3] = {};
    EXPECT_EQ(item->GetData(bytes, 1), HRESULT(0x8007007A));
    EXPECT_EQ(item->GetData(bytes, 3), S_OK);
    EXPECT_STREQ(bytes, "ab");
    EXPECT_EQ(com::get(*item, &IMofaRData::GetRefCount), 2);
    EXPECT_EQ(com::get(*com::get(*item, &IMofaRData::GetReference, 1), &IMofaReference::get_Address), 11);

    EXPECT_EQ(indexOf(com::get(*file, &IMofaFile::FindSyscallByNumber, 5)), 0);
    EXPECT_EQ(indexOf(com::get(*file, &IMofaFile::FindSyscallByName, Bstr("BEEP"))), 0);
    const auto property = com::get(*com::get(*file, &IMofaFile::FindObjectByName, Bstr("SYS")),
                                   &IMofaObject::FindPropertyByName, Bstr("Timer"));
    EXPECT_EQ(com::get(*property, &IMofaProperty::get_SyscallSet), 8);
    EXPECT_EQ(indexOf(com::get(*file, &IMofaFile::FindCodeAddress, 1)), 1);
    Ref<IMofaSyscall> missing;
    EXPECT_EQ(file->FindSyscallByNumber(7, missing.put()), S_FALSE);
}

TEST(Queries, LinesAreFoundByAddressAndBySource) {
    TemporaryFolder folder;
    TestModel model;
    Index first = model.sourceFile("x.kbs"), again = model.sourceFile("X.KBS"), other = model.sourceFile("y.kbs");
    model.lines = {{first, 3, 2}, {again, 7, 8}, {other, 1, 20}};
    auto file = loadModel(folder, model);
    EXPECT_EQ(file->get_LineInfo(3, Ref<IMofaLineInfo>().put()), E_INVALIDARG);
    for (auto [address, line] : {std::pair(1, -1), {2, 0}, {19, 1}, {1000, 2}})
        EXPECT_EQ(indexOf(com::get(*file, &IMofaFile::FindLineInfoByAddress, address)), line) << address;
    for (auto [name, number, line] : {std::tuple("x.KBS", 1, 0), {"x.kbs", 4, 1}, {"x.kbs", 9, 1}, {"z.kbs", 1, -1}}) {
        Ref<IMofaLineInfo> found;
        file->FindLineInfoByLine(Bstr(name), number, found.put());
        EXPECT_EQ(indexOf(found), line) << name << " line " << number;
    }
    // One group for both spellings of the first name: two groups of 8 bytes, three lines of 8 bytes.
    EXPECT_EQ(model.file->bytes(MOFA_SECTION_LINE_INFO).size(), 40u);
}

TEST(Queries, EntriesRememberWhereTheyWereLinked) {
    TemporaryFolder folder;
    TestModel model;
    model.address("?V:other", defined);
    model.function("f", 0);
    auto object = loadModel(folder, model), output = newMofaFile();
    auto function = com::get(*object, &IMofaFile::get_Function, 0);
    Ref<IMofaFunction> linked;
    EXPECT_EQ(function->get_LinkedFunction(linked.put()), S_FALSE);
    EXPECT_EQ(output->LinkObjFile(output.get()), E_INVALIDARG);
    ASSERT_EQ(output->LinkObjFile(object.get()), S_OK);
    EXPECT_EQ(function->get_LinkedFunction(linked.put()), S_OK);
    EXPECT_EQ(indexOf(linked), 0);
    EXPECT_EQ(function->put_LinkedFunction(nullptr), S_OK);
    EXPECT_EQ(function->get_LinkedFunction(linked.put()), S_FALSE);

    // Entries outlive their file's next load.
    ASSERT_EQ(object->Load(Bstr(folder / "missing.obj")), HRESULT(0x80070002));
    EXPECT_EQ(com::get(*function, &IMofaFunction::get_Name), "f");
    EXPECT_EQ(com::get(*object, &IMofaFile::get_FunctionCount), 0);
}

TEST(DataTypes, AreMadeWithNameAndSize) {
    auto factory = com::create<IMofaDataTypeFactory>(u"mofa.mofadatatypefactory");
    auto describe = [](HRESULT result, const Ref<IMofaDataType>& type) {
        com::ErrorObject error;
        if (FAILED(result)) return com::takeErrorObject(error) ? text::narrow(error.description) : "";
        return com::get(*type, &IMofaDataType::get_Name) + " " +
               std::to_string(com::get(*type, &IMofaDataType::get_Size));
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
    for (LONG i = 0; i < 4; ++i)
        sizes += std::to_string(com::get(*com::get(*file, &IMofaFile::get_Type, i), &IMofaTypeDesc::get_Size)) + " ";
    EXPECT_EQ(sizes, "17 99 22 20 ");
    for (auto [typeName, offset] : {std::pair("BASIC", 5), {"c", 9}}) {
        auto type = com::get(*file, &IMofaFile::FindTypeByName, Bstr(typeName)).as<IMofaStructTypeDesc>();
        auto member = com::get(*type, &IMofaStructTypeDesc::FindMemberByName, Bstr("C"));
        EXPECT_EQ(com::get(*member, &IMofaStructMember::get_Offset), offset);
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
    EXPECT_EQ(failureOf([&] { instructionAt(model, {0x1F, 0x12, 0}, 1); }),
              "instruction is beyound code section bounds");
    EXPECT_EQ(instructionAt(model, {0x1F, 0x12, 0, 0}, 1)->size, 3);
}
