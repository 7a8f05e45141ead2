#include "common/container/file.h"
#include "common/model/buffer.h"
#include "modra/storage/test/contents.h"
#include "system/bytes.h"
#include "testing/files/temporary_folder.h"

#include <gtest/gtest.h>

using Bytes = std::vector<BYTE>;

class ObjectFile : public testing::Test {
protected:
    Bytes saved(EKvObjFileSave kind) {
        com::check(file->Save(Bstr(path), kind));
        return files::read(path);
    }
    ULONG_PTR symbol(const Ref<IKvObjFile>& in, const char* text) {
        ULONG_PTR found = 0;
        com::check(in->GetSymbol(Bstr(text), &found));
        return found;
    }
    static std::string section(const Ref<IKvObjFile>& of, MOFA_SECTIONS index) {
        return std::string(textOf(bytesOf(*GET(of, Section, index))));
    }

    const TemporaryFolder folder;
    const std::string path = folder / "a.obj";
    const Ref<IKvObjFile> file = com::create<IKvObjFile>(u"modra.KvObjFile");
};

TEST_F(ObjectFile, StoresEachNameOnce) {
    EXPECT_EQ(symbol(file, "größe"), 0u);
    EXPECT_EQ(symbol(file, "Größe"), 8u);
    EXPECT_EQ(symbol(file, "größe"), 0u);
    ULONG_PTR nothing = 0;
    EXPECT_EQ(file->GetSymbol(nullptr, &nothing), S_FALSE);
    EXPECT_EQ(nothing, KV_NONE);

    Bstr text;
    EXPECT_EQ(file->FindSymbol(9, text.put()), S_OK);
    EXPECT_EQ(text.utf8(), "röße");
    EXPECT_EQ(file->FindSymbol(16, text.put()), E_INVALIDARG);
    for (ULONG_PTR none : {ULONG_PTR(KV_NONE), ULONG_PTR(-1)})
        EXPECT_EQ(file->FindSymbol(none, text.put()), S_FALSE);

    saved(EKvObjFileSave_Obj);
    EXPECT_EQ(symbol(loadedFile(path), "Größe"), 8u);
}

TEST_F(ObjectFile, ComesBackWithItsHeaderAndSections) {
    const Ref<IKvObjFileHdr> header = GET(file, Header);
    const Ref<IKvAllocInfo> sizes = GET(header, AllocInfo);
    header->put_Flags(MOFA_FLAG_DEBUG | MOFA_FLAG_CODE24);
    header->put_ProjectName(Bstr("lamps"));
    header->put_BuildId(Bstr("17"));
    header->put_FirmwareVersion(Bstr("3.60"));
    sizes->put_PlatformSize(1), sizes->put_GlobalSize(2), sizes->put_StackSize(3), sizes->put_LocalSize(4);
    GET(file, Extra)->put_SrcFilePath(Bstr("a.kc"));
    GET(file, Extra)->put_ConfigString(Bstr("<FD>"));
    GET(file, Section, MOFA_SECTION_CODE)->Write("code", 4);
    GET(file, Section, MOFA_SECTION_INIT)->Write("init", 4);

    for (auto [kind, signature] :
         {std::pair{EKvObjFileSave_Obj, "MOFA"}, {EKvObjFileSave_Pdb, "KPDB"}, {EKvObjFileSave_Kpc, "KBIN"}}) {
        const Bytes bytes = saved(kind);
        EXPECT_EQ(textOf(bytes).substr(0, 4), signature);
        EXPECT_EQ(textOf(bytes).substr(12, 16), std::string_view("\1\0\0\0\2\0\0\0\3\0\0\0\4\0\0\0", 16));
        const auto info = com::create<IMofaFileInfo>(CLSID_MofaFileInfo);
        com::check(info->Load(Bstr(path)));
        EXPECT_EQ(GET(info, SrcFilePath) + GET(info, ConfigString), "a.kc<FD>");

        const Ref<IKvObjFile> copy = loadedFile(path);
        const Ref<IKvObjFileHdr> read = GET(copy, Header);
        const Ref<IKvAllocInfo> room = GET(read, AllocInfo);
        EXPECT_EQ(text::format("%d %s %s %s %d%d%d%d", GET(read, Flags), GET(read, ProjectName), GET(read, BuildId),
                               GET(read, FirmwareVersion), GET(room, PlatformSize), GET(room, GlobalSize),
                               GET(room, StackSize), GET(room, LocalSize)),
                  "3 lamps 17 3.60 1234");
        EXPECT_EQ(section(copy, MOFA_SECTION_CODE), "code");
        EXPECT_EQ(section(copy, MOFA_SECTION_INIT), kind == EKvObjFileSave_Kpc ? "" : "init");
        EXPECT_EQ(GET(GET(copy, Extra), SrcFilePath), "");
    }

    file->Clear();
    EXPECT_EQ(GET(header, Flags) + GET(sizes, StackSize), 0u);
    EXPECT_EQ(GET(header, ProjectName) + section(file, MOFA_SECTION_SYMBOLS), "");
    EXPECT_EQ(GET(GET(file, Extra), SrcFilePath), "a.kc");
}

TEST_F(ObjectFile, LivesAsLongAsOneOfItsSections) {
    const Ref<IKvBuffer> code = GET(com::create<IKvObjFile>(CLSID_KvObjFile), Section, MOFA_SECTION_INC_NAME_DIR);
    code->Append(nullptr, 100);
    EXPECT_EQ(GET(code, Size), 100u);
    EXPECT_EQ(file->get_Section(MOFA_SECTION_COUNT_OBJ, Ref<IKvBuffer>().put()), E_INVALIDARG);
}

TEST_F(ObjectFile, SaysWhatIsWrongWithAFile) {
    const Bytes good = saved(EKvObjFileSave_Obj);
    ASSERT_EQ(good.size(), 257u);
    // Cut or changed, but with the right size and checksum in its header.
    auto mended = [&](size_t size, size_t offset, BYTE value) {
        Bytes bytes(good.begin(), good.begin() + ptrdiff_t(size));
        bytes[6] = bytes[7] = 0, bytes[8] = BYTE(size), bytes[9] = BYTE(size >> 8);
        bytes[offset] = value;
        const uint16_t sum = uint16_t(-container::wordSum(bytes));
        bytes[6] = BYTE(sum), bytes[7] = BYTE(sum >> 8);
        return bytes;
    };
    const std::pair<Bytes, const char*> cases[] = {
        {Bytes(good.begin(), good.begin() + 47), "8007000D file '%s' is too small"},
        {Bytes(good.begin(), good.begin() + 250), "8007000D checksum mismatch in file '%s'"},
        {mended(257, 8, 2), "8007000D file size mismatch in file '%s'"},
        {mended(257, 4, 4), "8007000D version mismatch in file '%s'"},
        {mended(257, 0, 'N'), "8007000D invalid signature in file '%s'"},
        {mended(257, 48 + 8 * 3 + 7, 0xFF), "8007000D invalid offset/size of section [3] in file '%s'"},
        {mended(52, 0, 'M'), "8007000D invalid offset/size of section [0] in file '%s'"},
        {mended(257, 35, 0), "80070057 invalid name in the header of file '%s'"},
    };
    for (const auto& [bytes, message] : cases) {
        files::replace(path, bytes);
        EXPECT_EQ(failureText(file->Load(Bstr(path))), text::format(message, path));
        EXPECT_EQ(section(file, MOFA_SECTION_SYMBOLS), "");
    }
    EXPECT_EQ(failureText(file->Load(Bstr(folder / "b.obj"))), "80070002 cannot open file '" + folder / "b.obj'");
}

TEST_F(ObjectFile, SaysWhyItCantBeSaved) {
    EXPECT_EQ(failureText(file->Save(Bstr(path), EKvObjFileSave(3))), "80070057 invalid saving options");
    EXPECT_FALSE(files::exists(path));
    const std::string nowhere = folder / "nowhere/a.obj";
    EXPECT_EQ(failureText(file->Save(Bstr(nowhere), EKvObjFileSave_Obj)),
              "80070003 unable to create file '" + nowhere + "': The system cannot find the path specified. (3)");
}
