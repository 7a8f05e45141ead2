#include "mofa/test/test_model.h"

using namespace mofa;

TEST(Linker, ReferencesFollowTheCodeThatTheyLieIn) {
    TestModel first, second, output;
    first.bytes(MOFA_SECTION_CODE, 10), first.bytes(MOFA_SECTION_INIT, 4), first.bytes(MOFA_SECTION_FILE_DATA, 6);
    first.resourceFiles = {{"page.html", 0, 6}};
    second.address("?F:f", defined | code, 3, {{MOFA_REF_CODE, 1}, {MOFA_REF_INIT, 1}, {MOFA_REF_HTML, 1}});
    Linker linker(output);
    linker.link(first);
    linker.link(second);
    const Address& linked = output.addresses[0];
    EXPECT_EQ(linked.value, 13u);
    EXPECT_EQ(DWORD(linked.references[0].m_dwReferencedFrom), 11u);
    EXPECT_EQ(DWORD(linked.references[1].m_dwReferencedFrom), 5u);
    EXPECT_EQ(DWORD(linked.references[2].m_dwReferencedFrom), 7u);
}

TEST(Linker, OneObjectDefinesWhatAnotherDeclares) {
    for (bool isDefinedFirst : {true, false}) {
        TestModel definition, declaration, output;
        definition.function("?F:f", 0, {}, 6);
        declaration.functions.push_back({0, "?F:f", declaration.address("?f:F", code, 0, {{MOFA_REF_CODE, 0}})});
        Linker linker(output);
        linker.link(isDefinedFirst ? definition : declaration);
        linker.link(isDefinedFirst ? declaration : definition);
        ASSERT_EQ(output.addresses.size(), 1u);
        ASSERT_EQ(output.functions.size(), 1u);
        EXPECT_TRUE(output.addresses[0].isDefined());
        EXPECT_EQ(output.addresses[0].references.size(), 1u);
        EXPECT_EQ(output.functions[0].frameSize, 6u);
    }
}

// An object says "?V:buf+10" for byte 10 or for byte 16, depending on its language.
TEST(Linker, ElementsOfAVariableAreNeverMergedByName) {
    TestModel decimal, hexadecimal, output;
    Index buffer = decimal.address("?V:buf", defined, 0);
    decimal.address("?V:buf+10", defined, 10, {}, buffer);
    buffer = hexadecimal.address("?V:buf", 0);
    hexadecimal.address("?V:buf+10", 0, 16, {}, buffer);
    Linker linker(output);
    linker.link(decimal);
    linker.link(hexadecimal);
    relocate(output);
    ASSERT_EQ(output.addresses.size(), 3u);
    EXPECT_EQ(output.addresses[1].value, 10u);
    EXPECT_EQ(output.addresses[2].value, 16u);
}

TEST(Linker, LabelsOfInitialisationCodeStayInIt) {
    TestModel other, jumping, output;
    other.bytes(MOFA_SECTION_CODE, 100), other.bytes(MOFA_SECTION_INIT, 5);
    jumping.bytes(MOFA_SECTION_INIT, 4);
    jumping.address("skip", code, 0, {{MOFA_REF_INIT, 1}}); // jumped to before it is defined
    jumping.address("skip", defined | code | init, 3);
    Linker linker(output);
    linker.link(other);
    linker.link(jumping);
    relocate(output);
    EXPECT_EQ(output.addresses[0].value, 8u);
    EXPECT_EQ(output.file->bytes(MOFA_SECTION_CODE)[6], 8);
}

TEST(Linker, GlobalsOfOneObjectFollowThoseOfAnother) {
    TestModel first, second, output;
    first.global("a", 0, dataType(MOFA_TYPE_WORD));
    first.global("reference", 2, dataType(MOFA_TYPE_BYTE), MOFA_VAR_BYREF); // takes up a pointer, not a byte
    second.global("b", 0, dataType(MOFA_TYPE_BYTE));
    for (TestModel* model : {&first, &second})
        model->file->allocation.m_dwPlatformSize = 100;
    Linker linker(output);
    linker.link(first);
    linker.link(second);
    relocate(output);
    EXPECT_EQ(output.valueOf("reference"), 102u);
    EXPECT_EQ(output.valueOf("b"), 104u);
    EXPECT_EQ(output.file->allocation.m_dwGlobalAllocSize, 5u);
}

TEST(Linker, TypesKeepTheirOwnMembersEvenWithoutNames) {
    TestModel object, output;
    for (DWORD size : {4, 8}) {
        TypeDescription type{MOFA_TYPE_STRUCT_C, "!struct", size};
        object.types.push_back(type);
        object.global(size == 4 ? "small" : "large", 0, dataType(MOFA_TYPE_STRUCT_C, Index(object.types.size() - 1)));
    }
    Linker linker(output);
    linker.link(object);
    EXPECT_EQ(output.storageOf(output.variables[0]), 4u);
    EXPECT_EQ(output.storageOf(output.variables[1]), 8u);
}

// Each source may have a "Point" of its own; the device must set up the members where that source has them.
TEST(Linker, TypesOfOneNameThatDifferInsideStayApart) {
    TestModel first, second, output;
    const MOFA_DATA_TYPE number = dataType(MOFA_TYPE_LONG), name = dataType(MOFA_TYPE_STRING, 4);
    const MOFA_DATA_TYPE point = dataType(MOFA_TYPE_STRUCT, 1);
    first.types = {{MOFA_TYPE_ARRAY, "Point(2)", 26, 2, point},
                   {MOFA_TYPE_STRUCT, "Point", 12, 0, {}, {{"number", 2, number}, {"name", 6, name}}}};
    second.types = {{MOFA_TYPE_ARRAY, "Point(2)", 26, 2, point},
                    {MOFA_TYPE_STRUCT, "Point", 12, 0, {}, {{"name", 2, name}, {"number", 8, number}}}};
    for (TestModel* model : {&first, &second})
        model->global(model == &first ? "a" : "b", 0, dataType(MOFA_TYPE_ARRAY, 0));
    Linker linker(output);
    linker.link(first);
    linker.link(second);
    ASSERT_EQ(output.types.size(), 4u);
    auto firstMember = [&](const Variable& array) {
        const TypeDescription& type = output.types[array.type.m_TypeDesc];
        return output.types[type.element.m_TypeDesc].members[0].name;
    };
    EXPECT_EQ(firstMember(output.variables[0]), "number");
    EXPECT_EQ(firstMember(output.variables[1]), "name");
}

TEST(Linker, SharesNamedTypesAndTheirReferences) {
    TestModel object, output;
    object.types.push_back({MOFA_TYPE_ARRAY_C, "word(3)", 6, 3, dataType(MOFA_TYPE_WORD), {}, {{MOFA_REF_CODE, 0}}});
    Linker linker(output);
    linker.link(object);
    linker.link(object);
    ASSERT_EQ(output.types.size(), 1u);
    EXPECT_EQ(output.types[0].references.size(), 2u);
}

TEST(Linker, RefusesWhatDoesNotFitTogether) {
    auto make = [](auto&& change) {
        TestModel model;
        change(model);
        return model;
    };
    auto withType = [&](MOFA_DATA_TYPES kind, DWORD size) {
        return make([&](TestModel& model) { model.types.push_back({kind, "T", size}); });
    };
    auto withPlatform = [&](DWORD size, DWORD flags, size_t codeSize = 0) {
        return make([&](TestModel& model) {
            model.file->allocation.m_dwPlatformSize = size;
            model.file->flags = flags;
            model.bytes(MOFA_SECTION_CODE, codeSize);
        });
    };
    auto function = [&] { return make([](TestModel& model) { model.function("?F:f", 0); }); };
    auto from = [](TestModel model, const char* source) {
        model.file->sourcePath = source;
        return model;
    };
    struct {
        TestModel first, second;
        std::string failure;
    } cases[] = {
        {function(), function(), "address '?F:f' is already defined"},
        {from(function(), "a.kc"), from(function(), "b.kc"), "address '?F:f' is already defined in 'a.kc' and 'b.kc'"},
        {withType(MOFA_TYPE_STRUCT_C, 4), withType(MOFA_TYPE_UNION, 4), "link type mismatch for 'T'"},
        {withType(MOFA_TYPE_UNION, 4), withType(MOFA_TYPE_UNION, 5), "link size mismatch for 'T'"},
        {from(withType(MOFA_TYPE_UNION, 4), "a.kc"), from(withType(MOFA_TYPE_UNION, 5), "b.kc"),
         "link size mismatch for 'T' in 'a.kc' and 'b.kc'"},
        {withPlatform(8, 0), withPlatform(8, MOFA_FLAG_CODE24), "object file flags mismatch"},
        {withPlatform(8, 0), withPlatform(9, 0), "object file platform mismatch"},
        {withPlatform(0, 0), withPlatform(8, MOFA_FLAG_CODE24), ""},
        {withPlatform(0, 0, 1), withPlatform(8, MOFA_FLAG_DEBUG), ""},
        {withPlatform(0, 0, 1), withPlatform(8, MOFA_FLAG_CODE24), "object file flags mismatch"},
        {TestModel(), make([](TestModel& model) { model.address("?F:f", code, 0, {{3, 0}}); }),
         "unsupported reference type '3'"},
        {TestModel(), make([](TestModel& model) {
             static const std::string name(129, 'x');
             model.resourceFiles = {{name, 0, 0}};
         }),
         "path name '" + std::string(129, 'x') + "' is too long (128 characters max)"},
    };
    for (auto& [first, second, failure] : cases)
        EXPECT_EQ(linkFailure(first, second), failure);
}

TEST(Linker, JoinsDebugAndReleaseObjectsInTheModeOfTheFirst) {
    for (const DWORD debug : {DWORD(MOFA_FLAG_DEBUG), DWORD(0)}) {
        TestModel first, second, output;
        for (TestModel* object : {&first, &second})
            object->file->allocation.m_dwPlatformSize = 8;
        first.file->flags = debug;
        second.file->flags = MOFA_FLAG_DEBUG ^ debug;
        Linker linker(output);
        linker.link(first);
        linker.link(second);
        EXPECT_EQ(output.file->flags, debug);
    }
}

TEST(ReadOnlyData, ConstantsShareBytes) {
    TestModel model;
    ReadOnlyPool pool(model);
    auto add = [&](std::string_view bytes) {
        Index item = pool.add({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
        return model.readOnlyItems[item].offset;
    };
    const std::vector<uint8_t>& data = model.file->bytes(MOFA_SECTION_RDATA);
    struct {
        std::string_view bytes;
        DWORD offset;
        size_t total;
    } cases[] = {
        {"XYAB", 0, 4}, {"ABC", 2, 5}, {"BC", 3, 5},  {"CC", 4, 6},    {"", 0, 6},
        {"Z", 6, 7},    {"Y", 1, 7},   {"ABC", 2, 7}, {"CCZAB", 4, 9}, {"ABB", 7, 10},
    };
    for (auto& [bytes, offset, total] : cases) {
        EXPECT_EQ(add(bytes), offset) << bytes;
        EXPECT_EQ(data.size(), total) << bytes;
    }
    EXPECT_EQ(model.readOnlyItems.size(), 9u);
}

TEST(ReadOnlyData, HasRoomFor65535Bytes) {
    TestModel model;
    ReadOnlyPool pool(model);
    std::vector<uint8_t> bytes(65535, 1);
    pool.add(bytes);
    uint8_t more = 2;
    EXPECT_EQ(failureOf([&] { pool.add({&more, 1}); }), "RData section is too big (65535 bytes limit for RData)");
}
