// What the compilers accept has no marks in the editor.

#include "interfaces/plix.h"
#include "sybra/test/browser_fixture.h"

namespace {

std::vector<std::string> projectFiles() {
    std::vector<std::string> projects;
    for (const char* folder : {"samples", "tests/language"})
        for (const auto& entry : std::filesystem::recursive_directory_iterator(sourcePath(folder)))
            if (entry.path().extension() == ".kpr") projects.push_back(entry.path());
    return projects;
}

}

struct Projects : BrowserTest {
    std::vector<Ref<IKvBrowserFile>> open(const std::string& path) {
        const auto project = com::create<IPlixFile>(u"plix.plixfile");
        com::check(project->put_PlatformDirectory(Bstr(sourcePath("platforms"))));
        com::check(project->Load(Bstr(path)));

        browser->Reset();
        const LONG library = com::get(*project, &IPlixFile::get_SrcLibVersionNumber);
        browser->put_ProjectDefines(
            Bstr(text::format("%s /dSRC_LIB_VER=%d", com::get(*project, &IPlixFile::get_Defines), library)));
        includeFolders()->Add(Bstr(com::get(*project, &IPlixFile::get_ProjectDirectory)));
        includeFolders()->Add(Bstr(com::get(*project, &IPlixFile::get_SrcLibDirectory)));
        usePlatform();

        const std::map<std::string, EKvLang> languages{{"basic", EKvLang_Basic}, {"header", EKvLang_Basic},
                                                       {"c", EKvLang_C},         {"cheader", EKvLang_C},
                                                       {"html", EKvLang_Html},   {"htmlc", EKvLang_HtmlC}};
        std::vector<Ref<IKvBrowserFile>> files{add(sourcePath("platforms/simulator/simulator.kph"))};
        for (LONG index = 0; index < com::get(*project, &IPlixFile::get_ItemCount); ++index) {
            const Ref<IPlixItem> item = com::get(*project, &IPlixFile::get_Item, index);
            const auto language = languages.find(com::get(*item, &IPlixItem::get_Type));
            if (language == languages.end()) continue;
            browser->AddFile(language->second, Bstr(com::get(*item, &IPlixItem::get_FullPath)), 0,
                             files.emplace_back().put());
        }
        return files;
    }
};

TEST_F(Projects, OfTheRepositoryHaveNoMarks) {
    ASSERT_GE(projectFiles().size(), 6u);
    for (const std::string& project : projectFiles()) {
        const std::vector<Ref<IKvBrowserFile>> files = open(project);
        ASSERT_GT(files.size(), 1u);
        settle();
        for (const Ref<IKvBrowserFile>& file : files) {
            const std::string path = com::get(*file, &IKvBrowserFile::get_FilePath);
            EXPECT_THAT(markedLines(file), IsEmpty()) << path << ", with its headers as texts";
            if (file == files[0]) continue;
            file->Invalidate(0);
            EXPECT_THAT(markedLines(file), IsEmpty()) << path << ", with its headers as modules";
            settle();
        }
    }
}
