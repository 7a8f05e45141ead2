#include "interfaces/mofa.h"
#include "system/properties.h"
#include "testing/files/temporary_folder.h"

#include <gtest/gtest.h>

namespace {

Ref<IMofaFileBase> newFile() { return com::create<IMofaFileBase>(u"mofa.mofafilebase"); }

Ref<IMofaSection> section(const Ref<IMofaFileBase>& file, MOFA_SECTIONS number) {
    return com::get(*file, &IMofaFileBase::get_Section, number).as<IMofaSection>();
}

}

TEST(FileBase, SectionsGrowAndReadWithinTheirBytes) {
    auto code = section(newFile(), MOFA_SECTION_CODE);
    EXPECT_EQ(code->WriteTo(3, "abc", 3), S_OK);
    EXPECT_EQ(code->Write("d", 1), S_OK);
    char bytes[7];
    EXPECT_EQ(code->Read(bytes, 7), S_OK);
    EXPECT_EQ(std::string(bytes, 7), std::string("\0\0\0abcd", 7));
    EXPECT_EQ(code->ReadFrom(6, bytes, 1), S_OK);
    for (auto [offset, size] : {std::pair(6, 2), {8, 0}, {-1, 1}, {0, -1}})
        EXPECT_EQ(code->ReadFrom(offset, bytes, size), E_INVALIDARG);
    EXPECT_EQ(code->Clear(), S_OK);
    EXPECT_EQ(com::get(*code, &IMofaSection::GetSize), 0);
}

TEST(FileBase, SavedHeaderAndSectionsAreLoadedAgain) {
    TemporaryFolder folder;
    Bstr path(folder / "lamp.obj");
    auto file = newFile();
    LONG id = -1;
    EXPECT_EQ(file->AddSymbol(Bstr(u"gr\u00FCn"), &id), S_OK);
    EXPECT_EQ(file->AddSymbol(nullptr, &id), S_FALSE);
    EXPECT_EQ(id, -1);
    file->put_SrcFilePath(Bstr(u"lamp.kbs"));
    file->put_Flags(MOFA_FLAG_DATA32);
    file->put_StackSize(6);
    section(file, MOFA_SECTION_CODE)->Write("\x1F", 1);
    ASSERT_EQ(file->Save(path, MOFA_SAVE_OBJ), S_OK);

    auto loaded = newFile();
    ASSERT_EQ(loaded->Load(path), S_OK);
    EXPECT_EQ(com::get(*loaded, &IMofaFileBase::get_SrcFilePath), "lamp.kbs");
    EXPECT_EQ(com::get(*loaded, &IMofaFileBase::get_Flags), MOFA_FLAG_DATA32);
    EXPECT_EQ(com::get(*loaded, &IMofaFileBase::get_StackSize), 6);
    EXPECT_GT(com::get(*section(loaded, MOFA_SECTION_CODE), &IMofaSection::GetOffset), 48 + 8 * 20);
    EXPECT_EQ(com::get(*loaded, &IMofaFileBase::get_Symbol, 0), "gr\u00FCn");
    Bstr text;
    EXPECT_EQ(loaded->get_ProjectName(text.put()), S_OK);
    EXPECT_EQ(text.get(), nullptr);
    EXPECT_EQ(loaded->get_Symbol(-1, text.put()), S_FALSE);
    EXPECT_EQ(loaded->get_Symbol(-2, text.put()), E_INVALIDARG);

    loaded->Clear();
    EXPECT_EQ(com::get(*loaded, &IMofaFileBase::get_SrcFilePath), "lamp.kbs"); // like flags and configuration
    EXPECT_EQ(com::get(*loaded, &IMofaFileBase::get_StackSize), 0);
}

TEST(FileBase, FailuresSayWhatIsWrong) {
    TemporaryFolder folder;
    std::string missing = folder / "missing.obj", empty = folder / "empty.obj", badFolder = folder / "no/x.obj";
    files::replace(empty, "");
    auto file = newFile();
    auto fails = [&](HRESULT result, HRESULT code, const std::string& message) {
        EXPECT_EQ(result, code);
        com::ErrorObject error;
        ASSERT_TRUE(com::takeErrorObject(error));
        EXPECT_EQ(text::narrow(error.description), message);
    };
    fails(file->Load(Bstr(missing)), HRESULT(0x80070002), "unable to open file '" + missing + "'");
    fails(file->Load(Bstr(empty)), HRESULT(0x8007000D), "'" + empty + "' is not valid object file (size too small)");
    fails(file->Save(Bstr(missing), MOFA_SAVE_OPTIONS(3)), E_INVALIDARG, "invalid saving options");
    EXPECT_FALSE(files::exists(missing));
    fails(file->Save(Bstr(badFolder), MOFA_SAVE_OBJ), HRESULT(0x80070003),
          "unable to create file '" + badFolder + "': The system cannot find the path specified. (3)");
}

TEST(FileBase, AnswersOnlyItsOwnInterfaces) {
    auto file = newFile();
    EXPECT_FALSE(file.as<IMofaFile>());
    EXPECT_EQ(file.as<ISupportErrorInfo>()->InterfaceSupportsErrorInfo(IMofaFileBase::iid), S_OK);
    Ref<IUnknown> section;
    for (LONG number : {-1, 20})
        EXPECT_EQ(file->get_Section(number, section.put()), E_INVALIDARG);
}
