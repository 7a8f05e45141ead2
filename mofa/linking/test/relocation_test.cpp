#include "mofa/test/test_model.h"

#include <cstring>

using namespace mofa;

namespace {

// Adds a chain of calls below a handler: `length` functions, one calling the next.
Index addChain(TestModel& model, size_t length) {
    static std::vector<std::string> names;
    if (names.empty())
        for (int i = 0; i < 300; ++i)
            names.push_back("link" + std::to_string(i));
    Index callee = none;
    for (size_t i = 0; i < length; ++i)
        callee = model.function(names[i], 0, callee == none ? std::vector<Index>() : std::vector{callee});
    return callee;
}

constexpr const char* tooMuchStack = "This program requires too much stack (255 stack locations max)";

}

TEST(Relocation, TheDeepestCallsAndAllDoeventsNeedStack) {
    struct {
        std::vector<size_t> depths; // of the calls below each handler
        size_t doevents;            // handlers that run events and call nothing
        int locations;              // -1: too many
    } cases[] = {{{0}, 0, 0}, {{255}, 0, 255}, {{256}, 0, -1}, {{200, 200}, 0, 200}, {{3}, 2, 5}, {{254}, 2, -1}};
    for (auto& [depths, doevents, locations] : cases) {
        TestModel model;
        for (size_t depth : depths) {
            Index chain = addChain(model, depth);
            model.function("handler", MOFA_FUN_EVENT, chain == none ? std::vector<Index>() : std::vector{chain});
        }
        for (size_t i = 0; i < doevents; ++i)
            model.function("waits", MOFA_FUN_EVENT | MOFA_FUN_DOEVENTS);
        EXPECT_EQ(failureOf([&] { relocate(model); }), locations < 0 ? tooMuchStack : "") << depths[0];
        EXPECT_EQ(model.file->allocation.m_dwStackSize, DWORD(2 * std::max(locations, 0)));
    }
}

TEST(Relocation, FramesOfOneCallChainDontOverlapAndOthersShareMemory) {
    TestModel model;
    model.file->allocation.m_dwPlatformSize = 10;
    Index leaf = model.function("leaf", 0, {}, 4);
    Index middle = model.function("middle", 0, {leaf}, 3);
    Index one = model.function("one", MOFA_FUN_EVENT, {leaf}, 1, 1);
    Index two = model.function("two", MOFA_FUN_EVENT, {leaf, middle}, 2, 2);
    relocate(model);
    auto base = [&](Index function) { return model.functions[function].frameBase; };
    EXPECT_EQ(base(one), 14u); // behind the platform area and two stack locations
    EXPECT_EQ(base(two), 14u);
    EXPECT_EQ(base(middle), 16u);
    EXPECT_EQ(base(leaf), 19u);
    EXPECT_EQ(model.file->allocation.m_dwLocalAllocSize, 9u);
}

// A handler that lets events run, and a page between its texts, stay active while other handlers run.
TEST(Relocation, PausingFunctionsKeepTheirFrames) {
    TestModel model;
    Index helper = model.function("helper", 0, {}, 1);
    Index waits = model.function("waits", MOFA_FUN_DOEVENTS, {helper}, 4);
    Index handler = model.function("handler", MOFA_FUN_EVENT, {waits}, 3);
    Index page = model.function("page", MOFA_FUN_HTML, {helper}, 2);
    Index other = model.function("other", MOFA_FUN_EVENT, {}, 5);
    relocate(model);
    auto base = [&](Index function) { return model.functions[function].frameBase; };
    EXPECT_EQ(base(handler), 0u);
    EXPECT_EQ(base(waits), 3u);
    EXPECT_EQ(base(page), 7u);
    EXPECT_EQ(model.file->allocation.m_dwGlobalAllocSize, 9u);
    DWORD shared = 9 + model.file->allocation.m_dwStackSize;
    EXPECT_EQ(base(other), shared);
    EXPECT_EQ(base(helper), shared);
    EXPECT_TRUE(model.functions[handler].flags & MOFA_FUN_DOEVENTS);
}

TEST(Relocation, AFunctionThatNobodyCallsMovesNoOther) {
    TestModel model;
    Index waits = model.function("waits", MOFA_FUN_DOEVENTS, {}, 4);
    model.function("handler", MOFA_FUN_EVENT, {waits}, 3);
    model.function("unused", 0, {waits}, 100);
    relocate(model);
    EXPECT_EQ(model.functions[waits].frameBase, 3u);
}

// Each function has four bytes: a call, or the address of a variable, stands behind the first.
TEST(Relocation, PagesHaveTheirOwnCopiesOfWhatWaits) {
    TestModel model;
    model.bytes(MOFA_SECTION_CODE, 16);
    model.sourceFiles = {"source"};
    const Index waits = model.function("waits", MOFA_FUN_DOEVENTS);
    const Index between = model.function("between", 0, {waits});
    model.function("first page", MOFA_FUN_HTML, {between}, 1);
    model.function("second page", MOFA_FUN_HTML, {between}, 1);
    for (DWORD i = 0; i < 4; ++i)
        model.addresses[i].value = 4 * i;
    model.addresses[waits].references = {{MOFA_REF_CODE, 5}};
    model.addresses[between].references = {{MOFA_REF_CODE, 9}, {MOFA_REF_CODE, 13}};
    model.scopes = {{{0, 1, 1, 0}, {0, 3, 1, 4}, none, waits}};
    model.lines = {{0, 2, 1}};
    const Index local = model.address("local", defined, 0, {{MOFA_REF_CODE, 1}});
    model.variables = {{0, "local", local, 0, dataType(MOFA_TYPE_WORD)}};
    model.functions[waits].frameSize = 2;
    relocate(model);

    const std::vector<uint8_t>& program = model.file->bytes(MOFA_SECTION_CODE);
    ASSERT_EQ(program.size(), 1u + 6 * 4u);
    const auto wordIn = [&](DWORD function) { return program[1 + 4 * function + 1]; };
    EXPECT_EQ(wordIn(2), 1 + 4 * 1);      // the first page calls the function itself,
    EXPECT_EQ(wordIn(1), 1 + 4 * 0);      //
    EXPECT_EQ(wordIn(3), 1 + 4 * 5);      // the second one a copy, which
    EXPECT_EQ(wordIn(5), 1 + 4 * 4);      // calls a copy, too
    EXPECT_GE(wordIn(4), wordIn(0) + 2u); // with other variables
    ASSERT_EQ(model.functions.size(), 6u);
    EXPECT_EQ(model.functions[4].name, "waits");
    EXPECT_EQ(model.scopes.at(1).begin.address, 17u);
    EXPECT_EQ(model.lines.at(1).address, 18u);
    EXPECT_EQ(model.file->allocation.m_dwGlobalAllocSize, 2 * 3u);
}

TEST(Relocation, InitialisationCodeIsACallerLikeAHandler) {
    TestModel model;
    model.file->allocation.m_dwPlatformSize = 50;
    model.bytes(MOFA_SECTION_INIT, 3);
    Index waits = model.function("waits", MOFA_FUN_DOEVENTS, {}, 4);
    model.addresses[0].references = {{MOFA_REF_INIT, 1}};
    relocate(model);
    EXPECT_EQ(model.functions[waits].frameBase, 50u);
    EXPECT_EQ(model.file->allocation.m_dwGlobalAllocSize, 4u);
    EXPECT_EQ(model.file->allocation.m_dwStackSize, 2 * 3u); // the call, and two levels of doevents
}

TEST(Relocation, RefusesFunctionsThatCouldBeActiveTwice) {
    const std::string twoHandlers = "Function 'waits' is called from 'one' and 'two'. Cannot be called from more than "
                                    "one call chain due to doevents\n";
    TestModel shared;
    Index waits = shared.function("waits", MOFA_FUN_DOEVENTS);
    Index between = shared.function("between", 0, {waits});
    shared.function("one", MOFA_FUN_EVENT, {between, waits});
    TestModel own = shared;
    shared.function("two", MOFA_FUN_EVENT, {between});
    EXPECT_EQ(failureOf([&] { relocate(shared); }), twoHandlers);
    EXPECT_EQ(failureOf([&] { relocate(own); }), "");

    TestModel recursive;
    recursive.function("?F:a", 0, {1});
    recursive.function("?F:b", 0, {0});
    EXPECT_EQ(failureOf([&] { relocate(recursive); }), "Recursion detected for function '?F:a'");
}

// Each function calls the next one twice: 2^100 ways through the program.
TEST(Relocation, ManyWaysThroughTheCallGraphCostNothing) {
    for (BYTE flags : {0, int(MOFA_FUN_DOEVENTS)}) {
        TestModel model;
        Index callee = model.function("last", flags, {}, 1);
        for (int i = 0; i < 100; ++i)
            callee = model.function("f", 0, {callee, callee}, 1);
        model.function("handler", MOFA_FUN_EVENT, {callee}, 1);
        relocate(model);
        EXPECT_EQ(model.functions[0].frameBase - model.functions.back().frameBase, 101u);
    }
}

TEST(Relocation, PatchesReferencesInCodeInitialisationAndText) {
    for (DWORD flags : {0, int(MOFA_FLAG_CODE24 | MOFA_FLAG_DATA32)}) {
        TestModel model;
        model.file->flags = flags;
        model.bytes(MOFA_SECTION_CODE, 4), model.bytes(MOFA_SECTION_INIT, 4), model.bytes(MOFA_SECTION_FILE_DATA, 8);
        model.address("v", defined, 0xABCD, {{MOFA_REF_CODE, 0}, {MOFA_REF_INIT, 0}, {MOFA_REF_HTML, 0}});
        relocate(model);
        const std::vector<uint8_t>& program = model.file->bytes(MOFA_SECTION_CODE);
        EXPECT_EQ(program, (std::vector<uint8_t>{0xCD, 0xAB, 0, 0, 0x1F, 0xCD, 0xAB, 0, 0}));
        const std::vector<uint8_t>& text = model.file->bytes(MOFA_SECTION_FILE_DATA);
        EXPECT_EQ(std::string(text.begin(), text.end()), flags ? "0000abcd" : std::string("abcd\0\0\0\0", 8));
    }
}

TEST(Relocation, RefusesAddressesAndReferencesWithoutAPlace) {
    struct {
        Address address;
        std::string failure;
    } cases[] = {
        {{0, "?V:x"}, "unable to relocate - unresolved address '?V:x'"},
        {{code, "?F:f", 0, 0}, "unable to relocate - unresolved address '?F:f'"},
        {{0, "?V:base+1", 1, 0}, ""},
        {{defined, "v", 0, none, {{MOFA_REF_CODE, 10}}}, ""},
        {{defined, "v", 0, none, {{MOFA_REF_CODE, 11}}}, "code reference out of code section"},
        {{defined, "v", 0, none, {{MOFA_REF_CODE, 0xFFFFFFFF}}}, "code reference out of code section"},
        {{defined, "v", 0, none, {{MOFA_REF_INIT, 10}}}, ""},
        {{defined, "v", 0, none, {{MOFA_REF_INIT, 11}}}, "init reference out of init section"},
        {{defined, "v", 0, none, {{MOFA_REF_HTML, 9}}}, "html reference out of file data section"},
        {{defined, "v", 0, none, {{9, 0}}}, "unsupported reference type '9'"},
    };
    for (auto& [address, failure] : cases) {
        TestModel model;
        for (MOFA_SECTIONS section : {MOFA_SECTION_CODE, MOFA_SECTION_INIT, MOFA_SECTION_FILE_DATA})
            model.bytes(section, 12);
        model.address("?V:base", defined);
        model.addresses.push_back(address);
        EXPECT_EQ(failureOf([&] { relocate(model); }), failure);
    }
}

// Also code that nothing refers to by address: calls in it would return to a cut one.
TEST(Relocation, CodeEndsWhereItsAddressesEnd) {
    struct {
        DWORD flags;
        size_t codeSize; // and a return instruction before it
        std::string failure;
    } cases[] = {{0, 0xFFFF, ""},
                 {0, 0x10000, "This program requires too much code memory (65536 bytes max)"},
                 {MOFA_FLAG_CODE24, 0x10000, ""}};
    for (auto& [flags, codeSize, failure] : cases) {
        TestModel model;
        model.file->flags = flags;
        model.bytes(MOFA_SECTION_CODE, codeSize);
        EXPECT_EQ(failureOf([&] { relocate(model); }), failure);
    }
}

TEST(Relocation, TellsHowMuchOfTooMuchCodeIsCopies) {
    TestModel model;
    model.bytes(MOFA_SECTION_CODE, 0x9000);
    const Index waits = model.function("waits", MOFA_FUN_DOEVENTS);
    for (const char* page : {"first page", "second page"})
        model.addresses[model.function(page, MOFA_FUN_HTML, {waits}, 1)].value += 0x8000;
    EXPECT_EQ(failureOf([&] { relocate(model); }),
              "This program requires too much code memory (65536 bytes max); 32769 bytes are copies of procedures that "
              "wait, for each page has its own");
}

TEST(Relocation, EventDirectoryReachesToTheHighestEvent) {
    for (auto [event, entries] : {std::pair(-1, 33), {5, 33}, {40, 41}}) {
        TestModel model;
        if (event >= 0) model.function("handler", MOFA_FUN_EVENT, {}, 0, DWORD(event));
        model.function("no handler", 0, {}, 0, 0xFFFFFFFF);
        relocate(model);
        EXPECT_EQ(model.file->bytes(MOFA_SECTION_EVENT_DIR).size(), size_t(entries) * 8);
    }
}

TEST(Relocation, DescribesReferencedTypesForTheDevice) {
    TestModel model;
    model.bytes(MOFA_SECTION_CODE, 4);
    MOFA_DATA_TYPE text = dataType(MOFA_TYPE_STRING, 20), bits = dataType(MOFA_TYPE_BITFIELD, 0x3400 | MOFA_TYPE_WORD);
    model.types = {
        {MOFA_TYPE_STRUCT, "Lamp", 26, 0, {}, {{"name", 2, text}, {"bits", 24, bits}}},
        {MOFA_TYPE_ARRAY, "Lamp(3)", 80, 3, dataType(MOFA_TYPE_STRUCT, 0), {}, {{MOFA_REF_CODE, 1}}},
        {MOFA_TYPE_ARRAY_C, "huge", 100000, 100000, dataType(MOFA_TYPE_BYTE)},
    };
    relocate(model);
    EXPECT_EQ(model.file->bytes(MOFA_SECTION_RDATA), (std::vector<uint8_t>{
                                                         5, 2,  0, 26, 0, // structure, 2 members, size
                                                         3, 20, 0, 22, 0, // string of 20 characters
                                                         6, 4,  4, 2,  0, // bits of a word, from bit 4
                                                         4, 3,  0, 80, 0, // array, 3 elements
                                                         5, 0,  0, 26, 0, // structure, its record at 0
                                                     }));
    EXPECT_EQ(model.file->bytes(MOFA_SECTION_CODE)[2], 15);

    // A record names others by 16-bit offsets, so all of them lie within the first 64 KB.
    TestModel full;
    full.bytes(MOFA_SECTION_RDATA, 65530);
    full.types = {{MOFA_TYPE_ARRAY_C, "word(3)", 6, 3, dataType(MOFA_TYPE_WORD), {}, {{MOFA_REF_CODE, 0}}}};
    EXPECT_EQ(failureOf([&] { relocate(full); }), "RData section is too big (65535 bytes limit for RData)");

    TestModel tooBig;
    tooBig.types = {model.types[2]};
    tooBig.types[0].references = {{MOFA_REF_CODE, 0}};
    EXPECT_EQ(failureOf([&] { relocate(tooBig); }),
              "type 'huge' is too big for a run-time type record (65535 bytes max)");
}
