// In a project of many files, the editor has the compilers' variables, with their types and sizes: every header means
// the same to both.

#include "testing/code/opened_project.h"
#include "testing/parsing/agreement.h"
#include "testing/projects/project_copy.h"

#include <gtest/gtest.h>

TEST(TheEditorAgrees, WithTheCompilersOnAProjectOfManyFiles) {
    const ProjectCopy built("tests/many_files");
    ASSERT_EQ(make(built.file()).exitCode, 0);
    BrowsedProject browsed;
    const std::vector<Ref<IKvBrowserFile>> files = openProject(browsed, sourcePath("tests/many_files/many_files.kpr"));
    for (const char* headers : {"as texts", "as they were parsed"}) {
        int count = 0;
        for (const Ref<IKvBrowserFile>& file : files) {
            const std::string source = com::get(*file, &IKvBrowserFile::get_FilePath);
            const std::string object = built / "tmp/" + std::string(path::fileNameOf(source)) + ".obj";
            if (!files::exists(object)) continue;
            ++count;
            EXPECT_EQ(lackingIn(*com::get(*file, &IKvBrowserFile::get_Module), object), "")
                << source << " with its headers " << headers;
        }
        EXPECT_EQ(count, 5);
        browsed.settle();
        for (const Ref<IKvBrowserFile>& file : std::span(files).subspan(1))
            file->Invalidate(0);
    }
}
