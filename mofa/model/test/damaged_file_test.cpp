// Files that were damaged or made up: each is refused with a message or does no harm.

#include "mofa/faces/file_info.h"
#include "mofa/model/disassembler.h"
#include "mofa/model/reader.h"
#include "mofa/model/writer.h"
#include "mofa/test/sample_objects.h"
#include "mofa/test/test_model.h"

#include <cstring>
#include <fstream>

using namespace mofa;

namespace {

using Bytes = std::vector<uint8_t>;

// An object with entries in every table.
TestModel sampleModel() {
    TestModel model;
    model.file->flags = MOFA_FLAG_CODE24;
    model.file->allocation.m_dwPlatformSize = 4;
    model.file->bytes(MOFA_SECTION_CODE) = {0x12, 0,    0, 0, 0x11, 0,    0, 0x1E, 5,
                                            0x29, 0x34, 0, 0, 0x1F, 0x8C, 1, 0,    0x1F};
    model.file->bytes(MOFA_SECTION_INIT) = {0x13, 0, 0, 0};
    model.file->bytes(MOFA_SECTION_RDATA) = {1, 2, 3};
    model.bytes(MOFA_SECTION_FILE_DATA, 12);
    Index source = model.sourceFile("a.kbs");

    Index handler = model.address("?F:main", defined | code, 0);
    // The initialisation calls it, too: it waits, so the handler gets a copy.
    Index callee =
        model.address("?F:f", defined | code, 14, {{MOFA_REF_CODE, 1}, {MOFA_REF_HTML, 2}, {MOFA_REF_INIT, 1}});
    model.address("!skip", defined | code | init, 4, {{MOFA_REF_INIT, 1}});
    model.functions = {{MOFA_FUN_EVENT, "main", handler, 2, {1}}, {MOFA_FUN_DOEVENTS, "f", callee, 0}};
    model.scopes = {{{source, 1, 1, 0}, {source, 9, 1, 14}, none, 0},
                    {{source, 2, 1, 4}, {source, 3, 1, 9}, 0, 0},
                    {{source, 10, 1, 14}, {source, 12, 1, 18}, none, 1}};
    model.types = {
        {MOFA_TYPE_ENUM, "Colour", 1, 0, dataType(MOFA_TYPE_BYTE), {{"red", 1}, {"green", 2}}},
        {MOFA_TYPE_STRUCT,
         "Lamp",
         25,
         0,
         {},
         {{"colour", 2, dataType(MOFA_TYPE_ENUM, 0)}, {"name", 3, dataType(MOFA_TYPE_STRING, 20)}}},
        {MOFA_TYPE_ARRAY, "Lamp(2)", 52, 2, dataType(MOFA_TYPE_STRUCT, 1), {}, {{MOFA_REF_CODE, 15}}},
        {MOFA_TYPE_POINTER, "Lamp*", 2, 0, dataType(MOFA_TYPE_STRUCT, 1)},
        {MOFA_TYPE_UNION,
         "Bits",
         2,
         0,
         {},
         {{"low", 0, dataType(MOFA_TYPE_BITFIELD, 0x3000 | MOFA_TYPE_WORD)},
          {"next", 0, dataType(MOFA_TYPE_POINTER, 3)}}},
    };
    model.global("lamps", 0, dataType(MOFA_TYPE_ARRAY, 2));
    model.address("?V:lamps+02", defined, 2, {{MOFA_REF_CODE, 5}}, 3);
    model.variables.push_back({0, "bits", model.address("!bits", defined, 3), 1, dataType(MOFA_TYPE_UNION, 4)});
    model.objects = {{"sys", {{"time", 5, 6, dataType(MOFA_TYPE_DWORD)}}}};
    model.syscalls = {{"beep", 5}};
    model.readOnlyItems = {{0, 2, {{MOFA_REF_CODE, 11}}}, {3, 0}};
    model.lines = {{source, 1, 0}, {source, 10, 14}};
    model.resourceFiles = {{"index.html", 0, 8}};
    model.libraryFiles = {{"lib.tdl", 8, 4}};
    return model;
}

Bytes savedAs(Model& model, container::Kind kind) {
    if (kind != container::Kind::object) relocate(model);
    writeTables(model, kind);
    return model.file->save(kind);
}

void mendChecksum(Bytes& bytes) {
    if (bytes.size() < sizeof(MOFA_HEADER)) return;
    bytes[6] = bytes[7] = 0;
    uint16_t sum = uint16_t(-container::wordSum(bytes));
    std::memcpy(&bytes[6], &sum, 2);
}

std::optional<Model> load(const Bytes& bytes) {
    auto file = std::make_shared<container::File>();
    if (file->load(bytes).defect != container::Defect::none) return std::nullopt;
    Model model = readTables(file, "damaged.obj");
    model.isRelocated = file->loadedKind != container::Kind::object;
    return model;
}

void disassemble(const Model& model) {
    Lookup lookup(model);
    for (MOFA_SECTIONS section : {MOFA_SECTION_CODE, MOFA_SECTION_INIT}) {
        DWORD address = 0;
        while (auto instruction = instructionAt(model, model.file->bytes(section), address)) {
            operandText(model, lookup, *instruction, LONG(address));
            address += instruction->size;
        }
    }
}

// Loads a file and does with it all that the tools do. Failures are fine as long as they have a message.
void useFile(const Bytes& bytes) {
    auto mayFail = [](auto&& step) {
        try {
            step();
        } catch (const com::ComError& error) {
            EXPECT_FALSE(error.description().empty());
        }
    };
    mayFail([&] {
        std::optional<Model> model = load(bytes);
        if (!model) return;
        mayFail([&] { disassemble(*model); });
        mayFail([&] {
            TestModel output;
            Linker linker(output);
            linker.link(*model);
            linker.link(*load(bytesOf(calleeObject)));
        });
        mayFail([&] {
            TestModel output;
            Linker(output).link(*model);
            savedAs(output, container::Kind::image);
            savedAs(output, container::Kind::database);
            disassemble(output);
        });
        writeTables(*model, container::Kind::object);
        model->file->save(container::Kind::object);
    });
}

}

TEST(DamagedFiles, AnyByteMayBeWrong) {
    TestModel object = sampleModel(), image = sampleModel(), database = sampleModel();
    for (const Bytes& good : {bytesOf(callerObject), bytesOf(calleeObject), savedAs(object, container::Kind::object),
                              savedAs(image, container::Kind::image), savedAs(database, container::Kind::database)}) {
        ASSERT_TRUE(load(good));
        Bytes bytes = good;
        for (size_t at = 0; at < good.size(); ++at) {
            for (uint8_t flip : {0xFF, 0x01, 0x80}) {
                bytes[at] ^= flip;
                mendChecksum(bytes);
                useFile(bytes);
                bytes = good;
            }
        }
    }
}

TEST(DamagedFiles, HeadersAreReadWithoutTrustingThem) {
    TemporaryFolder folder;
    std::string path = folder / "damaged.obj";
    TestModel object = sampleModel();
    const Bytes good = savedAs(object, container::Kind::object);
    files::replace(path, good);
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    auto put = [&](size_t at, uint8_t byte) { file.seekp(ptrdiff_t(at)).put(char(byte)).flush(); };
    auto info = com::make<CMofaFileInfo>();
    for (size_t at = 0; at < good.size(); ++at) {
        put(at, uint8_t(~good[at]));
        HRESULT result = info->Load(Bstr(path));
        com::ErrorObject error;
        EXPECT_TRUE(result == S_OK || com::takeErrorObject(error)) << "byte " << at;
        put(at, good[at]);
    }
}

TEST(DamagedFiles, RefusalsNameTheFileAndTheReason) {
    struct {
        MOFA_SECTIONS section;
        size_t offset; // in the section
        std::string hexadecimal;
        std::string reason;
    } cases[] = {
        {MOFA_SECTION_ADDRESSES, 1, "01000000", "invalid name"}, // the inside of a name
        {MOFA_SECTION_ADDRESSES, 1, "00ff0000", "invalid name"},
        {MOFA_SECTION_ADDRESSES, 9, "00000000", "invalid base address"}, // its own base
        {MOFA_SECTION_ADDRESSES, 9, "ff000000", "invalid base address"},
        {MOFA_SECTION_ADDRESSES, 13, "ffffff7f", "invalid address"},
        {MOFA_SECTION_TYPES, 0, "09", "invalid typedesc"},
        {MOFA_SECTION_TYPES, 55, "0c01000000", "type contains itself"},
        {MOFA_SECTION_FUNCTIONS, 5, "06000000", "invalid function address"},
        {MOFA_SECTION_FUNCTIONS, 9, "00000100", "invalid event number"},
        {MOFA_SECTION_FUNCTIONS, 17, "02000000", "invalid callee index"},
        {MOFA_SECTION_SCOPES, 12, "01000000", "invalid scope structure (no enclosing function)"},
        {MOFA_SECTION_VARIABLES, 5, "06000000", "invalid variable address"},
        {MOFA_SECTION_VARIABLES, 9, "03000000", "invalid variable scope"},
        {MOFA_SECTION_VARIABLES, 14, "05000000", "invalid type index"},
        {MOFA_SECTION_RDATA_DIR, 0, "02000000", "invalid read-only data"},
        {MOFA_SECTION_LINE_INFO, 4, "ffffffff", "invalid line table"},
        {MOFA_SECTION_RES_FILE_DIR, 4, "ffffffff", "invalid file directory"},
    };
    for (auto& [section, offset, hexadecimal, reason] : cases) {
        TestModel model = sampleModel();
        writeTables(model, container::Kind::object);
        Bytes patch = bytesOf(hexadecimal);
        std::copy(patch.begin(), patch.end(), model.file->bytes(section).begin() + ptrdiff_t(offset));
        EXPECT_EQ(failureOf([&] { readTables(model.file, "x.obj"); }), "corrupted object file 'x.obj' - " + reason);
    }
}
