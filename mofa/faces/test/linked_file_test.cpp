// Resource files, library names, and what the header reader tells about them.

#include "mofa/model/writer.h"
#include "mofa/test/sample_objects.h"
#include "mofa/test/test_model.h"
#include "system/bytes.h"

namespace {

Ref<IMofaLinkedFile> resource(const Ref<IMofaFile>& file, LONG index) {
    return com::get(*file, &IMofaFile::get_ResourceFile, index).as<IMofaLinkedFile>();
}

}

TEST(LinkedFiles, KeepTheFolderOfRelativePaths) {
    TemporaryFolder folder;
    files::makeFolders(folder / "project/res");
    files::replace(folder / "project/res/logo.bmp", "pixels");
    files::replace(folder / "logo.bmp", "pixels");
    std::string previous = files::currentFolder();
    files::changeFolder(folder / "project");
    std::pair<std::string, std::string> cases[] = {
        {"res/logo.bmp", "res/logo.bmp"},      {"res\\logo.bmp", "res\\logo.bmp"}, {"./res/logo.bmp", "res/logo.bmp"},
        {".\\res\\logo.bmp", "res\\logo.bmp"}, {"../logo.bmp", "logo.bmp"},        {folder / "logo.bmp", "logo.bmp"},
    };
    auto file = newMofaFile();
    for (LONG i = 0; i < LONG(std::size(cases)); ++i) {
        EXPECT_EQ(file->LinkResourceFile(Bstr(cases[i].first)), S_OK) << cases[i].first;
        EXPECT_EQ(com::get(*resource(file, i), &IMofaLinkedFile::GetFileName), cases[i].second);
    }
    EXPECT_EQ(file->LinkLibFile(Bstr("missing.tdl")), HRESULT(0x80070002));
    files::changeFolder(previous);

    char bytes[7] = "......";
    EXPECT_EQ(resource(file, 5)->GetData(bytes, 5), HRESULT(0x8007007A));
    EXPECT_EQ(resource(file, 5)->GetData(bytes, 7), S_OK);
    EXPECT_STREQ(bytes, "pixels");
}

TEST(FileInfo, TellsWhatTheMakeUtilityCompares) {
    TemporaryFolder folder;
    std::string path = folder / "lamp.obj";
    mofa::TestModel model;
    model.file->flags = MOFA_FLAG_DEBUG;
    model.file->sourcePath = "/home/ada/lamp.kbs";
    model.file->firmwareVersion = "5.0";
    model.resourceFiles = {{"a.html", 0, 0}, {"b.gif", 0, 0}};
    writeTables(model, container::Kind::object);
    for (const char* name : {"lamp.kbh", "io.kbh"}) {
        DWORD symbol = model.file->addSymbol(name);
        appendBytes(model.file->bytes(MOFA_SECTION_INC_NAME_DIR), symbol);
    }
    std::vector<uint8_t> bytes = model.file->save(container::Kind::object);
    bytes.back() ^= 1; // the checksum is not examined
    files::replace(path, bytes);

    auto info = com::create<IMofaFileInfo>(u"mofa.mofafileinfo");
    ASSERT_EQ(info->Load(Bstr(path)), S_OK);
    EXPECT_EQ(com::get(*info, &IMofaFileInfo::get_SrcFilePath), "/home/ada/lamp.kbs");
    EXPECT_EQ(com::get(*info, &IMofaFileInfo::get_FirmwareVer), "5.0");
    EXPECT_EQ(com::get(*info, &IMofaFileInfo::get_ResFileList), "a.html;b.gif");
    EXPECT_EQ(com::get(*info, &IMofaFileInfo::get_Flags), MOFA_FLAG_DEBUG);
    EXPECT_EQ(com::get(*info, &IMofaFileInfo::get_IncNameCount), 2);
    EXPECT_EQ(com::get(*info, &IMofaFileInfo::get_IncName, 0), "lamp.kbh");
    Bstr text;
    EXPECT_EQ(info->get_IncName(2, text.put()), E_INVALIDARG);
    EXPECT_EQ(info->get_ProjectName(text.put()), S_OK);
    EXPECT_EQ(text.get(), nullptr);

    files::replace(path, std::string(47, 'x'));
    EXPECT_EQ(info->Load(Bstr(path)), HRESULT(0x8007000D));
    com::ErrorObject error;
    ASSERT_TRUE(com::takeErrorObject(error));
    EXPECT_EQ(text::narrow(error.description), "error reading file '" + path + "'");
}
