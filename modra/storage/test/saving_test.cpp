#include "common/model/buffer.h"
#include "common/model/lists.h"
#include "common/model/value.h"
#include "modra/storage/test/contents.h"
#include "modra/test/test_module.h"
#include "system/bytes.h"
#include "system/process.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;

namespace {

// Fills a module as a compiler would.
struct Builder : TestModule {
    Ref<IKvFunction> syscall(const char* name, LONG number, EKvType result = EKvType_Void,
                             std::initializer_list<EKvType> arguments = {}) {
        const Ref<IKvFunction> made = function(name, result, arguments, EKvCallConv_Syscall);
        made->put_Syscall(number);
        return made;
    }
    void addProperty(IKvObject& object, const char* name, IKvFunction* getter, IKvFunction* setter) {
        Ref<IKvProperty> property;
        com::check(functions->CreateProperty(Bstr(name), getter, setter, property.put()));
        com::check(object.AddMember(property.get()));
    }
    Ref<IKvFunction> beginFunction(const char* name, LONG line, ULONG_PTR address) {
        const Ref<IKvFunction> made = function(name);
        GET(made, Address)->put_Address(address);
        GET(made, Address)->put_Flags(MOFA_ADDR_DEFINED | MOFA_ADDR_PUBLIC | MOFA_ADDR_CODE);
        made->put_Scope(beginBlock(line, address).get());
        return made;
    }
    Ref<IKvScope> beginBlock(LONG line, ULONG_PTR address) {
        GET(begin(line, 4), Begin)->put_Address(address);
        return current();
    }
    void endBlock(LONG line, ULONG_PTR address) {
        GET(current(), End)->put_Address(address);
        end(line);
    }
    Ref<IKvVariable> placed(EKvVariable kind, const char* name, const Ref<IKvType>& type, bool isStatic = false) {
        const Ref<IKvVariable> made = variable(name, type, kind);
        made->put_IsStatic(variantBool(isStatic));
        com::check(variables->AllocateVariable(made.get()));
        return made;
    }
    Ref<IKvRData> readOnly(std::string_view bytes) {
        const auto value = resultOf(*constants, &IKvConstMgr::CreateValue, ofSize(bytes.size()).get(), bytes.data());
        return resultOf(*constants, &IKvConstMgr::CreateRData, value.get());
    }
    void line(const char* path, LONG number, ULONG_PTR address) {
        com::check(lines->CreateLineInfo(Bstr(path), number, 7, address, nullptr));
    }

    Ref<IKvObjFile> saved() {
        const auto file = com::create<IKvObjFile>(CLSID_KvObjFile);
        com::check(module->Save(file.get()));
        return file;
    }
};

Ref<IKvModule> platformModule() {
    Builder platform;
    platform.syscall("asc", 0x12345);
    const Ref<IKvObject> ser = com::get(*platform.functions, &IKvFunctionMgr::CreateObject, Bstr("ser"));
    const Ref<IKvFunction> getBaud = platform.syscall("get", 1, EKvType_Byte);
    platform.addProperty(*ser, "baud", getBaud.get(), platform.syscall("set", 2, EKvType_Void, {EKvType_Byte}).get());
    platform.addProperty(*ser, "busy", platform.syscall("get", 3, EKvType_Byte).get(), nullptr);
    platform.addProperty(*ser, "key", nullptr, platform.syscall("set", 4, EKvType_Void, {EKvType_Byte}).get());
    ser->AddMember(platform.syscall("send", 5).get());
    GET(platform.files, IncFileNameList)->Add(Bstr("ser.kph"));
    GET(platform.files, LibFileNameList)->Add(Bstr("ser.obj"));
    return platform.module;
}

// struct node { struct node* next; enum colour { red = -1, blue = 300 } colour; string<20> name; unsigned mode : 4; }
Ref<IKvType> nodeType(Builder& builder) {
    Ref<IKvNamedType> node, colour;
    builder.types->GetNamedType(EKvType_Struct, Bstr("node"), Bstr("node"), node.put());
    builder.types->GetNamedType(EKvType_Enum, Bstr("colour"), Bstr("colour"), colour.put());
    colour.as<IKvEnumType>()->AddMember(Bstr("red"), -1, nullptr);
    colour.as<IKvEnumType>()->AddMember(Bstr("blue"), 300, nullptr);
    colour.as<IKvEnumType>()->Complete();
    Ref<IKvBitFieldType> mode;
    builder.types->GetBitFieldType(builder.simple(EKvType_UInt16).get(), 3, 4, mode.put());
    const Ref<IKvStructType> structure = node.as<IKvStructType>();
    structure->AddMember(Bstr("next"), com::get(*node, &IKvType::Modify, EKvModifyType_Address).get(), 0, nullptr);
    structure->AddMember(Bstr("colour"), colour.get(), 2, nullptr);
    structure->AddMember(Bstr("name"), com::get(*builder.types, &IKvTypeMgr::GetStringType, 20).get(), 4, nullptr);
    structure->AddMember(Bstr("mode"), mode.get(), 26, nullptr);
    structure->Complete();
    return node;
}

void addEveryKindOfRecord(Builder& builder) {
    builder.module->Import(platformModule().get());
    GET(builder.module, AllocInfo)->put_PlatformSize(16);
    GET(builder.module, AllocInfo)->put_GlobalSize(34);
    GET(builder.files, IncFileNameList)->Add(Bstr("a.kh"));

    const Ref<IKvVariable> first = builder.placed(EKvVariable_Global, "first", nodeType(builder));
    GET(GET(first, Address), Offset, 4)->CreateFixup(EKvFixup_Init, 1, nullptr);
    GET(builder.placed(EKvVariable_Global, "count", builder.simple(EKvType_Int16)), Address)
        ->CreateFixup(EKvFixup_Code, 3, nullptr);
    builder.variable("elsewhere", builder.simple(EKvType_Bool));

    const Ref<IKvFunction> main = builder.beginFunction("main", 1, 0);
    main->put_Event(5);
    main->put_Flags(EKvFuncFlags_Html);
    builder.placed(EKvVariable_Arg, "key", builder.simple(EKvType_UInt8));
    builder.placed(EKvVariable_Temp, "unused", builder.simple(EKvType_UInt8));
    builder.beginBlock(2, 4);
    builder.placed(EKvVariable_Local, "calls", builder.simple(EKvType_Float), true);
    GET(builder.placed(EKvVariable_Temp, "t", builder.simple(EKvType_Int32)), Address)
        ->CreateFixup(EKvFixup_Code, 7, nullptr);
    builder.endBlock(3, 10);
    builder.endBlock(4, 12);
    builder.variables->ClearLocals();

    const Ref<IKvFunction> helper = builder.beginFunction("helper", 6, 12);
    helper->put_IsStatic(VARIANT_TRUE);
    helper->put_Flags(EKvFuncFlags_HasDoEvents);
    GET(helper, Address)->CreateFixup(EKvFixup_Html, 9, nullptr);
    builder.endBlock(7, 13);
    main->AddCallee(builder.function("declared").get());
    main->AddCallee(helper.get());

    GET(builder.readOnly("\1\2\3\4"), Address)->CreateFixup(EKvFixup(7), 5, nullptr);
    builder.readOnly("\3\4");
    builder.readOnly("");
    builder.line("a.kc", 0, 0);
    builder.line("a.kc", 2, 4);
    builder.line("a.kh", 9, 8);
    builder.line("a.kc", 7, 12);
}

std::string sectionOf(const Ref<IKvObjFile>& file, LONG section) {
    return std::string(textOf(bytesOf(*GET(file, Section, ULONG_PTR(section)))));
}

std::string fixupsOf(const Ref<IKvAddress>& address) {
    std::string text = GET(address, Tag);
    for (const auto& fixup : itemsOf(GET(address, FixupList)))
        text += text::format(" %d:%d", GET(fixup, Kind), GET(fixup, Address));
    return text;
}

}

TEST(Saving, GivesAnObjectThatLinks) {
    Builder builder;
    GET(builder.module, AllocInfo)->put_PlatformSize(16);
    GET(builder.module, AllocInfo)->put_GlobalSize(2);
    GET(builder.placed(EKvVariable_Global, "x", builder.simple(EKvType_Int16)), Address)
        ->CreateFixup(EKvFixup_Code, 4, nullptr);
    builder.beginFunction("main", 0, 0)->put_Event(0);
    builder.line("a.kc", 1, 0);
    builder.endBlock(2, 7);
    const Ref<IKvObjFile> file = builder.saved();
    GET(file, Section, MOFA_SECTION_CODE)->Write("\x8C\x07\x00\x11\x00\x00\x1F", 7);
    const TemporaryFolder folder;
    com::check(file->Save(Bstr(folder / "a.obj"), EKvObjFileSave_Obj));

    EXPECT_THAT(process::run({programPath("bindo"), "a.obj", "-m"}, folder / "").output,
                HasSubstr("(RAM) size: 18 bytes"));
    EXPECT_EQ(sectionOf(loadedFile(folder / "output.kpc"), MOFA_SECTION_CODE),
              std::string("\x1F\x8C\x07\x00\x11\x10\x00\x1F", 8));
}

class EveryKindOfRecord : public testing::Test {
protected:
    EveryKindOfRecord() {
        addEveryKindOfRecord(builder);
        file = builder.saved();
    }

    Builder builder;
    Ref<IKvObjFile> file;
};

TEST_F(EveryKindOfRecord, LoadsBack) {
    const std::vector<std::string> expected{
        "function main @0 frame 0+6 event 5 html calls(helper;)",
        "function helper @12 frame 0+0 event -1 doevents static calls()",
        "syscall 9029 asc",
        "syscall 1 ser.baud.get",
        "syscall 2 ser.baud.set",
        "syscall 3 ser.busy.get",
        "syscall 4 ser.key.set",
        "syscall 5 ser.send",
        "object ser",
        "property ser.baud get 1 set 2: u1",
        "property ser.busy get 3 set -1: u1",
        "property ser.key get -1 set 4: u1",
        "scope of main, level 1: a.kc(1,4) @0 to a.kc(4,0) @12",
        "scope of main, level 2: a.kc(2,4) @4 to a.kc(3,0) @10",
        "scope of helper, level 1: a.kc(6,4) @12 to a.kc(7,0) @13",
        "global first @0 in 0: node{ next@0:*/28 colour@2:colour{ red=-1 blue=300 }/2 name@4:string(20) mode@26:bits "
        "3+4 }/28",
        "global count @28 in 0: i2",
        "argument key @0 in 1: u1",
        "static local calls @30 in 2: f4",
        "temporary t @2 in 2: i4",
        "line a.kc(0) @0",
        "line a.kc(2) @4",
        "line a.kh(9) @8",
        "line a.kc(7) @12",
        "include a.kh",
        "include ser.kph",
        "library ser.obj",
    };
    const Ref<IKvModule> module = loadedModule(file);
    EXPECT_THAT(contentsOf(module.get()), ElementsAreArray(expected));
    EXPECT_EQ(GET(GET(module, FunctionMgr), PropertyReadWriteAddress), 50u);

    const TemporaryFolder folder;
    com::check(file->Save(Bstr(folder / "a.obj"), EKvObjFileSave_Obj));
    const auto peer = com::create<IMofaFile>(CLSID_MofaFile);
    com::check(peer->Load(Bstr(folder / "a.obj")));
    EXPECT_THAT(contentsOf(peer.get()), ElementsAreArray(expected));
    EXPECT_EQ(GET(GET(GET(peer, Address, 1), BaseAddress), Tag), "?V:first");

    module->Clear();
    com::check(module->Load(file.get()));
    EXPECT_THAT(contentsOf(module.get()), ElementsAreArray(expected));
}

TEST_F(EveryKindOfRecord, KeepsTheUsesOfAddressesAndSharesReadOnlyBytes) {
    const Ref<IKvModule> module = loadedModule(file);
    std::vector<std::string> addresses, data, used;
    for (const auto& address : itemsOf(GET(GET(module, AddressMgr), MasterAddressList)))
        if (!GET(GET(address, FixupList), IsEmpty)) addresses.push_back(fixupsOf(address));
    EXPECT_THAT(addresses,
                ElementsAre("?V:first+4 1:1", "?V:count 0:3", "!T:t:temp(main) 0:7", "?F:helper 2:9", "rdata 0:5"));

    for (const auto& decl : itemsOf(GET(GET(module, DeclMgr), DeclList)))
        if (auto item = GET(decl, SrcItem); GET(item, Usage) == EKvSrcItemUsage_Internal)
            used.push_back(GET(item, Name));
    EXPECT_THAT(used, ElementsAre("helper", "count", "t"));

    EXPECT_EQ(sectionOf(file, MOFA_SECTION_RDATA), "\1\2\3\4");
    for (const auto& datum : itemsOf(GET(GET(module, ConstMgr), RDataList)))
        data.emplace_back(textOf(bytesOf(*GET(datum, Value))));
    EXPECT_THAT(data, ElementsAre("\1\2\3\4", "\3\4", ""));
}

TEST_F(EveryKindOfRecord, LoadsLinesInChainsAndPropertiesWithTheirOwnAccessors) {
    const Ref<IKvModule> module = loadedModule(file);
    std::string chains;
    for (const auto& line : itemsOf(GET(GET(module, LineInfoMgr), LineInfoList)))
        chains += text::format("%s-%s", GET(line, Prev) ? "" : "[", GET(line, Next) ? "" : "]");
    EXPECT_EQ(chains, "[--][-][-]");

    const Ref<IKvFunctionMgr> functions = GET(module, FunctionMgr);
    const std::vector<Ref<IKvProperty>> properties = itemsOf(GET(functions, PropertyList));
    EXPECT_EQ(GET(GET(properties.at(0), Setter), FullName), "ser.baud.set");
    EXPECT_FALSE(GET(properties.at(2), Getter));
    EXPECT_FALSE(GET(GET(properties.at(2), Type).as<IKvPropertyType>(), GetterType));
    EXPECT_FALSE(com::get(*functions, &IKvFunctionMgr::FindProperty, Bstr("baud")));
    const auto helper = com::get(*functions, &IKvFunctionMgr::FindFunctionByAddress, 12);
    EXPECT_EQ(GET(GET(GET(helper, CallerList), Head), Name), "main");
}

TEST_F(EveryKindOfRecord, IsNumberedAfreshByEachSave) {
    const Ref<IKvObjFile> again = builder.saved();
    for (LONG section = 0; section < MOFA_SECTION_COUNT_OBJ; ++section)
        EXPECT_EQ(sectionOf(again, section), sectionOf(file, section)) << section;

    // Without a tag an address is not written, and so its variable isn't either.
    const auto count = GET(GET(builder.variables, VariableList), Item, 1);
    GET(count, Address)->put_Tag(nullptr);
    std::vector<std::string> expected = contentsOf(loadedModule(file).get());
    ASSERT_EQ(std::erase(expected, "global count @28 in 0: i2"), 1u);
    EXPECT_THAT(contentsOf(loadedModule(builder.saved()).get()), ElementsAreArray(expected));
}

TEST_F(EveryKindOfRecord, IsNotSavedWithWhatAFileCantTake) {
    EXPECT_EQ(failureText(loadedModule(file)->Save(com::create<IKvObjFile>(CLSID_KvObjFile).get())),
              "80004003 read-only data without a type cannot be saved");
    builder.files->CreateResFile(EKvResFile_Res, Bstr("logo.png"), nullptr);
    EXPECT_EQ(builder.module->Save(file.get()), E_NOTIMPL);
}

TEST_F(EveryKindOfRecord, IsRefusedWithTheReasonWhenItIsDamaged) {
    GET(file, Section, MOFA_SECTION_FILE_DATA)->Append(nullptr, 12);
    const MOFA_FILE_DIR_ENTRY resource{0, 4, 8};
    GET(file, Section, MOFA_SECTION_RES_FILE_DIR)->Write(&resource, sizeof resource);
    const struct {
        MOFA_SECTIONS section;
        size_t offset;
        DWORD value;
        const char* expected;
    } cases[] = {
        {MOFA_SECTION_ADDRESSES, 1, 9999, "80070057 a name lies outside the symbols"},
        {MOFA_SECTION_ADDRESSES, 13, 0x33333334, "8007000D an address reaches beyond its section"},
        {MOFA_SECTION_RDATA_DIR, 0, 0xFFFFFFFE, "80070057 read-only data lies outside its section"},
        {MOFA_SECTION_FUNCTIONS, 5, MOFA_NONE, "8007000D a function has no address"},
        {MOFA_SECTION_FUNCTIONS, 5, 99, "80070057 a function has an address that is not there"},
        {MOFA_SECTION_FUNCTIONS, 13, 0x40000001, "8007000D a function reaches beyond its section"},
        {MOFA_SECTION_FUNCTIONS, 17, 99, "8007000D a function calls one that is not there"},
        {MOFA_SECTION_OBJECTS, 4, 4, "8007000D an object reaches beyond its section"},
        {MOFA_SECTION_SCOPES, 12, 1, "8007000D invalid scope structure (no enclosing function)"},
        {MOFA_SECTION_VARIABLES, 5, 99, "80070057 a variable has an address that is not there"},
        {MOFA_SECTION_VARIABLES, 9, 3, "80070057 a variable has a scope that is not there"},
        {MOFA_SECTION_RES_FILE_DIR, 8, 9, "80070057 the data of a file lies outside its section"},
        {MOFA_SECTION_RES_FILE_DIR, 8, 0xFFFFFFFE, "80070057 the data of a file lies outside its section"},
        {MOFA_SECTION_LINE_INFO, 4, 0x20000002, "8007000D a group of lines reaches beyond its section"},
    };
    ASSERT_NO_THROW(loadedModule(file));
    for (const auto& [section, offset, value, expected] : cases) {
        const Ref<IKvBuffer> buffer = GET(file, Section, section);
        const std::string good = sectionOf(file, section);
        buffer->Write(std::string(good).replace(offset, 4, reinterpret_cast<const char*>(&value), 4).data(),
                      good.size());
        EXPECT_EQ(failureText(com::create<IKvModule>(CLSID_KvModule)->Load(file.get())), expected);
        buffer->Write(good.data(), good.size());
    }
}
