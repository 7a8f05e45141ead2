#include "common/orx/err/error.h"
#include "common/orx/io/mapping.h"
#include "common/orx/io/path.h"
#include "testing/files/temporary_folder.h"

#include <gtest/gtest.h>

using namespace orx;
using namespace orx::io;

namespace {

int32_t errorOfOpen(const std::string& path, unsigned flags) {
    return File().Open(path, flags) ? 0 : err::GetLastError().GetCode();
}

}

TEST(File, FlagsDecideWhatIsCreatedClearedAndDeleted) {
    const TemporaryFolder folder;
    const std::string path = folder / "file";
    EXPECT_EQ(errorOfOpen(path, ReadOnly), 2);
    EXPECT_EQ(errorOfOpen(path, OpenExisting), 2);
    EXPECT_EQ(errorOfOpen(folder / "no/file", 0), 3);
    EXPECT_EQ(errorOfOpen(folder / "", ReadOnly), 5);

    File file;
    ASSERT_TRUE(file.Open(path, Exclusive | ShareWrite));
    EXPECT_EQ(file.Write("abcdef", 6), 6);
    EXPECT_TRUE(file.SetSize(3));
    EXPECT_EQ(file.Write("g", 1), 1);
    EXPECT_EQ(errorOfOpen(path, Exclusive | Clear | DeleteOnClose), 32);

    char bytes[10];
    ASSERT_TRUE(file.Open(folder / "FILE", ReadOnly | Exclusive));
    EXPECT_EQ(file.Read(bytes, sizeof bytes), 7);
    EXPECT_EQ(std::string(bytes, 7), std::string("abc\0\0\0g", 7));
    EXPECT_EQ(file.Write("x", 1), -1);

    ASSERT_TRUE(file.Open(path, Clear | DeleteOnClose));
    EXPECT_EQ(file.GetSize(), 0);
    EXPECT_TRUE(FileExists(path));
    file.Close();
    EXPECT_FALSE(FileExists(path));
}

TEST(MappedFile, HoldsTheRangeThatWasAskedFor) {
    const TemporaryFolder folder;
    std::string content;
    for (int i = 0; i < 10000; ++i)
        content += char(i % 251);
    files::replace(folder / "full", content);
    files::replace(folder / "empty", "");

    MappedFile file;
    for (const size_t offset : {0, 100, 5000, 10000}) {
        ASSERT_TRUE(file.Open(folder / "FULL", offset));
        EXPECT_EQ(file.GetView(), content.substr(offset));
    }
    EXPECT_FALSE(file.Open(folder / "full", 9999, 2));
    EXPECT_FALSE(file.Open(folder / "full", 10001));
    EXPECT_FALSE(file.IsOpen());
    ASSERT_TRUE(file.Open(folder / "empty"));
    EXPECT_EQ(file.GetSize(), 0u);

    ASSERT_TRUE(file.Open(folder / "empty", 1, 1, 0));
    *static_cast<char*>(file.GetData()) = 'x';
    file.Close();
    EXPECT_EQ(files::readText(folder / "empty"), std::string("\0x", 2));
}

TEST(SearchFile, TriesTheFolderThenTheNameThenTheList) {
    const TemporaryFolder folder;
    for (const std::string place : {"given", "current", "first", "second"}) {
        files::makeFolders(folder / (place + "/sub"));
        files::replace(folder / (place + "/sub/h.kh"), "");
    }
    sl::List<sl::String> list;
    for (const char* place : {"../none", "..\\first\\", "../second"})
        list.InsertTail(place);
    const std::string before = files::currentFolder();
    files::changeFolder(folder / "current");

    EXPECT_EQ(SearchFile("SUB\\H.kh", "../given", &list, true).GetView(), folder / "given/sub/h.kh");
    EXPECT_EQ(SearchFile("SUB\\H.kh", "../none", &list, true).GetView(), folder / "current/sub/h.kh");
    EXPECT_EQ(SearchFile("SUB\\H.kh", "", &list, false).GetView(), folder / "first/sub/h.kh");
    EXPECT_EQ(SearchFile("SUB\\H.kh", "", nullptr, false), "");
    EXPECT_EQ(GetFullPath(JoinPath("a\\", "../b")).GetView(), folder / "current/b");
    files::changeFolder(before);
}
