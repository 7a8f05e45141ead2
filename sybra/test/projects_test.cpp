// What the compilers accept has no marks in the editor.

#include "sybra/test/browser_fixture.h"
#include "testing/code/opened_project.h"

namespace {

std::vector<std::string> projectFiles() {
    std::vector<std::string> projects;
    for (const char* folder : {"samples", "tests/language", "tests/many_files"})
        for (const auto& entry : std::filesystem::recursive_directory_iterator(sourcePath(folder)))
            if (entry.path().extension() == ".kpr") projects.push_back(entry.path());
    return projects;
}

}

struct Projects : BrowserTest {};

TEST_F(Projects, OfTheRepositoryHaveNoMarks) {
    ASSERT_GE(projectFiles().size(), 7u);
    for (const std::string& project : projectFiles()) {
        const std::vector<Ref<IKvBrowserFile>> files = openProject(*this, project);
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
