#include "interfaces/plix.h"

#include "system/files.h"
#include "system/ini.h"
#include "system/text.h"
#include "testing/files/full_disk.h"
#include "testing/files/temporary_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sys/stat.h>

using testing::ElementsAre;

namespace {

Ref<IPlixFile> newProject() { return com::create<IPlixFile>(u"plix.plixfile"); }

Ref<IPlixFile> loaded(const std::string& path) {
    Ref<IPlixFile> project = newProject();
    com::check(project->Load(Bstr(path)));
    return project;
}

// A property as text, whatever its type.
template <class Face, class Object> std::string value(Object& object, HRESULT (Face::*getter)(BSTR*)) {
    Bstr text;
    com::check(((*object).*getter)(text.put()));
    return text.utf8();
}
template <class Face, class Object, class Number>
std::string value(Object& object, HRESULT (Face::*getter)(Number*))
    requires(std::is_integral_v<Number> || std::is_enum_v<Number>) && (!std::is_same_v<Number, BSTR>)
{
    Number number{};
    com::check(((*object).*getter)(&number));
    return std::to_string(number);
}
template <class Face, class Object> std::string value(Object& object, HRESULT (Face::*getter)(IPlixIntSet**)) {
    Ref<IPlixIntSet> set;
    com::check(((*object).*getter)(set.put()));
    SAFEARRAY* numbers = nullptr;
    com::check(set->get_Items(&numbers));
    std::string text;
    for (LONG number : safeArrayNumbers(numbers))
        text += std::to_string(number) + ",";
    SafeArrayDestroy(numbers);
    return text;
}

std::vector<Ref<IPlixItem>> items(const Ref<IPlixFile>& project) {
    LONG count = 0;
    project->get_ItemCount(&count);
    std::vector<Ref<IPlixItem>> result(static_cast<size_t>(count));
    for (LONG index = 0; index < count; ++index)
        com::check(project->get_Item(index, result[size_t(index)].put()));
    return result;
}

std::vector<std::string> itemPaths(const Ref<IPlixFile>& project) {
    std::vector<std::string> paths;
    for (const auto& item : items(project))
        paths.push_back(value(item, &IPlixItem::get_RelativePath));
    return paths;
}

// Everything that a project file and a user's file keep.
std::vector<std::string> allValues(const Ref<IPlixFile>& project) {
    std::vector<std::string> all{
        value(project, &IPlixFile::get_ProjectName),
        value(project, &IPlixFile::get_PlatformName),
        value(project, &IPlixFile::get_OutputRelativePathUnresolved),
        value(project, &IPlixFile::get_DebugMode),
        value(project, &IPlixFile::get_TransportName),
        value(project, &IPlixFile::get_Defines),
        value(project, &IPlixFile::get_SrcLibVersion),
        value(project, &IPlixFile::get_WatchList),
    };
    LONG addresses = 0;
    project->get_DeviceAddressCount(&addresses);
    for (LONG index = 0; index < addresses; ++index) {
        Bstr transport, address, platform;
        com::check(project->GetDeviceAddressData(index, transport.put(), address.put(), platform.put()));
        all.push_back(platform.utf8() + "|" + transport.utf8() + "|" + address.utf8());
    }
    for (const auto& item : items(project)) {
        all.insert(all.end(), {
                                  value(item, &IPlixItem::get_RelativePath),
                                  value(item, &IPlixItem::get_Type),
                                  value(item, &IPlixItem::get_Format),
                                  value(item, &IPlixItem::get_Condition),
                                  value(item, &IPlixItem::get_IsLocked),
                                  value(item, &IPlixItem::get_Location),
                                  value(item, &IPlixItem::get_OpenState),
                              });
        if (auto text = item.as<IPlixTextItem>()) {
            all.push_back(value(text, &IPlixTextItem::get_FirstVisibleLine));
            all.push_back(value(text, &IPlixTextItem::get_CursorPos));
        }
        if (auto source = item.as<IPlixSourceItem>()) all.push_back(value(source, &IPlixSourceItem::get_Breakpoints));
        if (auto picture = item.as<IPlixGraphicsItem>()) {
            all.push_back(value(picture, &IPlixGraphicsItem::get_CodecQuality));
            all.push_back(value(picture, &IPlixGraphicsItem::get_CodecOptions));
            all.push_back(value(picture, &IPlixGraphicsItem::get_HGuideLines));
            all.push_back(value(picture, &IPlixGraphicsItem::get_VGuideLines));
        }
    }
    Ref<IPlixBookmark> bookmark;
    for (project->get_FirstBookmark(bookmark.put()); bookmark;) {
        Ref<IPlixTextItem> file;
        com::check(bookmark->get_File(file.put()));
        all.push_back(value(file, &IPlixItem::get_RelativePath) + ":" + value(bookmark, &IPlixBookmark::get_Line));
        Ref<IPlixBookmark> next;
        bookmark->get_Next(next.put());
        bookmark = next;
    }
    return all;
}

Ref<IPlixItem> addItem(const Ref<IPlixFile>& project, const char* type, const char* path) {
    Ref<IPlixItem> item;
    com::check(project->CreateItem(Bstr(type), item.put()));
    if (path) com::check(item->put_RelativePath(Bstr(path)));
    return item;
}

void fill(IPlixIntSet* set, LONG count) {
    for (LONG number = count; number > 0; --number)
        set->SetItem(number * 1000, VARIANT_TRUE);
}

}

TEST(ProjectFile, ComesBackAsItWasSaved) {
    const TemporaryFolder folder;
    const std::string path = folder / "demo.kpr";
    const std::string longText = "\"quoted\", " + std::string(5000, 'x') + " = ; [file1] 'end'";

    Ref<IPlixFile> project = newProject();
    project->put_ProjectName(Bstr("'My Demo'"));
    project->put_PlatformName(Bstr(" P1 "));
    project->put_OutputRelativePath(Bstr("bin/$(Platform)-$(Configuration).kpc"));
    project->put_DebugMode(1);
    project->put_TransportName(Bstr("UDP"));
    project->put_Defines(Bstr(longText));
    project->put_SrcLibVersion(Bstr("1.2"));
    project->put_WatchList(Bstr(longText));
    project->put_DeviceAddress(Bstr("P1"), Bstr("UDP"), Bstr("[0.1.2.3.4.5]"));
    project->put_DeviceAddress(Bstr("P2"), Bstr("UDP"), Bstr(""));

    auto source = addItem(project, "Basic", "src/Grüße.kbs").as<IPlixSourceItem>();
    source->put_Condition(Bstr("defined(X) && \"A\""));
    source->put_IsLocked(VARIANT_TRUE);
    source->put_Location(Bstr("library"));
    source->put_OpenState(PLIX_ITEM_ACTIVE);
    source->put_FirstVisibleLine(-5);
    source->put_CursorPos(2000000000);
    Ref<IPlixIntSet> breakpoints;
    source->get_Breakpoints(breakpoints.put());
    fill(breakpoints.get(), 1000);
    source->SetBookmark(7, VARIANT_TRUE, nullptr);
    auto picture = addItem(project, "graphics", "logo.bmp").as<IPlixGraphicsItem>();
    picture->put_CodecQuality(80);
    picture->put_CodecOptions(-1);
    Ref<IPlixIntSet> guideLines;
    picture->get_VGuideLines(guideLines.put());
    fill(guideLines.get(), 500);
    addItem(project, "text", "notes.txt").as<IPlixTextItem>()->SetBookmark(3, VARIANT_TRUE, nullptr);
    source->SetBookmark(2, VARIANT_TRUE, nullptr);
    addItem(project, "text", "old/notes.txt").as<IPlixTextItem>()->SetBookmark(4, VARIANT_TRUE, nullptr);
    addItem(project, "bin", "data.bin")->put_OpenState(PLIX_ITEM_OPENED);

    for (const auto& item : items(project))
        if (value(item, &IPlixItem::get_OpenState) == "3") item->put_OpenState(PLIX_ITEM_CLOSED);

    std::vector<std::string> before = allValues(project);
    ASSERT_EQ(project->Save(Bstr(path)), S_OK);
    EXPECT_EQ(allValues(loaded(path)), before);
    EXPECT_EQ(value(project, &IPlixFile::get_FullPath), "");
}

TEST(ProjectFile, HasTheLayoutThatOtherToolsRead) {
    const TemporaryFolder folder;
    const std::string path = folder / "demo.kpr";
    Ref<IPlixFile> project = newProject();
    project->put_PlatformName(Bstr("P1"));
    project->put_DeviceAddress(Bstr("P1"), Bstr("UDP"), Bstr("10.0.0.1"));
    auto source = addItem(project, "basic", "src/main.kbs").as<IPlixSourceItem>();
    source->SetBookmark(4, VARIANT_TRUE, nullptr);
    source->put_OpenState(PLIX_ITEM_OPENED);
    Ref<IPlixIntSet> breakpoints;
    source->get_Breakpoints(breakpoints.put());
    for (LONG line : {17, 3, 250, 3})
        breakpoints->SetItem(line, VARIANT_TRUE);
    addItem(project, "graphics", "logo.bmp");
    ASSERT_EQ(project->Save(Bstr(path)), S_OK);

    EXPECT_EQ(files::readText(path), "[project]\n"
                                     "version=1\n"
                                     "platform=P1\n"
                                     "src_lib_ver=0-00-00\n"
                                     "output=output.kpc\n"
                                     "debug=off\n"
                                     "[address1]\n"
                                     "platform=P1\n"
                                     "transport=UDP\n"
                                     "address=10.0.0.1\n"
                                     "[file1]\n"
                                     "path=src\\main.kbs\n"
                                     "type=basic\n"
                                     "locked=no\n"
                                     "[file2]\n"
                                     "path=logo.bmp\n"
                                     "type=graphics\n"
                                     "locked=no\n"
                                     "quality=0\n"
                                     "options=0\n"
                                     "hguidelines=\n"
                                     "vguidelines=\n");
    EXPECT_EQ(files::readText(path + "usr"), "[file1]\n"
                                             "path=src\\main.kbs\n"
                                             "line=0\n"
                                             "cursor=0\n"
                                             "opened=yes\n"
                                             "breakpoints=17,3,250\n"
                                             "[file2]\n"
                                             "path=logo.bmp\n"
                                             "opened=no\n"
                                             "hguidelines=\n"
                                             "vguidelines=\n"
                                             "[bookmark1]\n"
                                             "file=main.kbs\n"
                                             "path=src\\main.kbs\n"
                                             "line=4\n");
}

// The user's file stays with its user, while others change the project.
TEST(ProjectFile, MarksStayWithTheirFilesWhateverOthersAddAndRemove) {
    const TemporaryFolder folder;
    const std::string path = folder / "demo.kpr";
    const auto write = [&](const std::string& names) {
        std::string text = "[project]\nplatform=P1\n";
        size_t number = 0;
        for (const std::string& name : text::split(names, ' '))
            text +=
                text::format("[file%d]\npath=%s\ntype=basic\nlocation=%s\n", ++number, name.substr(name.find(':') + 1),
                             name.substr(0, name.find(':') + 1).starts_with("library") ? "library" : "");
        files::replace(path, text);
    };
    // Of each file: its breakpoints and its bookmarks.
    const auto marks = [](const Ref<IPlixFile>& project) {
        std::string all;
        for (const Ref<IPlixItem>& item : items(project)) {
            const auto source = item.as<IPlixSourceItem>();
            all += value(source, &IPlixSourceItem::get_Breakpoints) + value(source, &IPlixTextItem::get_BookmarkCount) +
                   " ";
        }
        return all;
    };
    const std::string all = "a.kbs src\\b.kbs c.kbs library:c.kbs C.kbs";
    write(all);
    // An older one, without paths.
    files::replace(path + "usr", "[file1]\nbreakpoints=1\n[file2]\nbreakpoints=2\n[file3]\nbreakpoints=3\n"
                                 "[file4]\nbreakpoints=4\n[file5]\nbreakpoints=5\n[bookmark1]\nfile=b.kbs\nline=7\n");
    const Ref<IPlixFile> project = loaded(path);
    EXPECT_EQ(marks(project), "1,0 2,1 3,0 4,0 5,0 ");
    Ref<IPlixBookmark> bookmark;
    com::check(items(project)[3].as<IPlixTextItem>()->SetBookmark(1, VARIANT_TRUE, bookmark.put()));
    com::check(project->SaveUserFile(nullptr));

    const std::pair<std::string, const char*> changes[] = {
        {all, "1,0 2,1 3,0 4,1 5,0 "},
        {"src/b.kbs c.kbs", "2,1 3,0 "},
        {"new.kbs " + all + " test/b.kbs", "0 1,0 2,1 3,0 4,1 5,0 0 "},
        {"C.kbs library:c.kbs c.kbs", "5,0 4,1 3,0 "},
        {"A.kbs src\\renamed.kbs c.kbs", "1,0 2,1 3,0 "},
        {"a.kbs c.kbs moved\\b.kbs", "1,0 3,0 1 "},
    };
    for (const auto& [names, expected] : changes) {
        write(names);
        EXPECT_EQ(marks(loaded(path)), expected) << names;
    }
}

// Else whoever adds a file changes every line in version control.
TEST(ProjectFile, KeepsItsLineEnds) {
    const std::string unix = "[project]\nplatform=P1\n[file1]\npath=a.kbs\ntype=basic\n";
    const std::string other = text::replaceAll(unix, "\n", "\r\n");
    struct {
        std::string project;
        std::optional<std::string> user;
        bool hasReturns, hasUserReturns;
    } cases[] = {
        {unix, {}, false, false},
        {other, {}, true, true},
        {other, unix, true, false},
        {unix, other, false, true},
        {other + "name=a", {}, true, true}, // a line that a tool has added
        {unix + "name=a\r\n", {}, false, false},
        {"[file1]\r\npath=a.kbs\r\ntype=basic", {}, true, true},
    };
    const auto hasOnly = [](const std::string& file, bool returns) {
        const std::string text = files::readText(file);
        const auto lines = std::ranges::count(text, '\n'), all = std::ranges::count(text, '\r');
        return all == (returns ? lines : 0);
    };
    for (const auto& [project, user, hasReturns, hasUserReturns] : cases) {
        const TemporaryFolder folder;
        const std::string path = folder / "demo.kpr";
        files::replace(path, project);
        if (user) files::replace(path + "usr", *user);
        const Ref<IPlixFile> file = loaded(path);
        addItem(file, "text", "notes.txt");
        ASSERT_EQ(file->Save(nullptr), S_OK);
        EXPECT_TRUE(hasOnly(path, hasReturns)) << project;
        EXPECT_TRUE(hasOnly(path + "usr", hasUserReturns)) << project;
    }
}

// Who lists them waits for each, and a stranger may have written the file.
TEST(ProjectFile, HasNoMoreMarksThanAnybodySets) {
    const TemporaryFolder folder;
    std::string marks, lines;
    for (int line = 1; line <= 12'000; ++line) {
        marks += text::format("[bookmark%d]\nfile=a.kbs\nline=%d\n", line, line);
        lines += text::format("%d,", line);
    }
    files::replace(folder / "demo.kpr", "[file1]\npath=a.kbs\ntype=basic\n");
    files::replace(folder / "demo.kprusr", "[file1]\nbreakpoints=" + lines + "\n" + marks);
    const Ref<IPlixFile> project = loaded(folder / "demo.kpr");
    EXPECT_EQ(value(project, &IPlixFile::get_BookmarkCount), "10000");
    Ref<IPlixIntSet> breakpoints;
    items(project).at(0).as<IPlixSourceItem>()->get_Breakpoints(breakpoints.put());
    EXPECT_EQ(value(breakpoints, &IPlixIntSet::get_Count), "10000");
}

TEST(ProjectFile, GivesTheValuesThatFollowFromOthers) {
    const TemporaryFolder folder;
    files::replace(folder / "demo.kpr", "[project]\nplatform=P1\nsrc_lib_ver=2.300.1\ndebug=ON\n"
                                        "output=bin\\$(Platform)\\$(Configuration)$(platform).kpc\nwatch=a, b\n"
                                        "[address1]\ntransport=UDP\n[address3]\ntransport=x\n"
                                        "[file1]\ntype=C\npath=..\\a\\x.kc\nlocked=Yes\nopened=active\n"
                                        "[file2]\ntype=basic\npath=y.kbs\nlocation=CommonLib\n"
                                        "[file4]\ntype=basic\npath=z.kbs\n"
                                        "[bookmark1]\nfile=gone.kbs\n[bookmark2]\nfile=X.KC\nline=9\n");
    Ref<IPlixFile> project = newProject();
    project->put_PlatformDirectory(Bstr("/plat"));
    ASSERT_EQ(project->Load(Bstr(folder / "demo.kpr")), S_OK);

    EXPECT_EQ(value(project, &IPlixFile::get_ProjectDirectory), folder / "");
    EXPECT_EQ(value(project, &IPlixFile::get_OutputRelativePath), "bin\\P1\\Debug$(platform).kpc");
    EXPECT_EQ(value(project, &IPlixFile::get_PdbFullPath), folder / "tmp/database.pdb");
    EXPECT_EQ(value(project, &IPlixFile::get_SrcLibDirectory), "/plat/src/2.300.1/");
    EXPECT_EQ(value(project, &IPlixFile::get_SrcLibVersionNumber), std::to_string(0x022C01));
    EXPECT_EQ(value(project, &IPlixFile::get_WatchList), "a, b");
    EXPECT_EQ(value(project, &IPlixFile::get_BookmarkCount), "1");
    EXPECT_EQ(value(project, &IPlixFile::get_DeviceAddressCount), "1");
    Bstr address;
    EXPECT_EQ(project->get_DeviceAddress(Bstr("p1"), Bstr("udp"), address.put()), S_OK);
    EXPECT_EQ(project->get_DeviceAddress(Bstr("P2"), Bstr("UDP"), address.put()), S_FALSE);
    EXPECT_EQ(address.get(), nullptr);

    auto all = items(project);
    ASSERT_EQ(all.size(), 2u);
    EXPECT_EQ(value(all[0], &IPlixItem::get_FullPath), files::knownFolder(files::KnownFolder::temporary) + "a/x.kc");
    EXPECT_EQ(value(all[0], &IPlixItem::get_IsLocked), "-1");
    EXPECT_EQ(value(all[0], &IPlixItem::get_OpenState), "2");
    EXPECT_EQ(value(all[1], &IPlixItem::get_FullPath), "/plat/src/2.300.1/y.kbs");
    project->put_SrcLibVersion(Bstr("3"));
    EXPECT_EQ(value(all[1], &IPlixItem::get_FullPath), "/plat/src/3/y.kbs");
}

TEST(ProjectFile, TellsWhatIsWrong) {
    const TemporaryFolder folder;
    files::replace(folder / "bad.kpr",
                   "[file1]\ntype=basic\npath=a.kbs\n[file2]\ntype=basic\n[file3]\ntype=c\npath=b\n");
    Ref<IPlixFile> project = newProject();
    auto failure = [&](HRESULT result) {
        com::ErrorObject error;
        com::takeErrorObject(error);
        return text::format("%08x %s", result, error.description);
    };
    EXPECT_EQ(failure(project->Save(nullptr)), "80070057 the project has no file name yet");
    EXPECT_EQ(failure(project->SaveUserFile(nullptr)), "80070057 the project has no file name yet");
    EXPECT_EQ(failure(project->Load(Bstr(folder / "none.kpr"))),
              "80070002 unable to open file '" + folder / "none.kpr" + "'");
    EXPECT_EQ(failure(project->Load(Bstr(folder / "bad.kpr"))), "80070057 invalid item in section [file2]");
    EXPECT_THAT(itemPaths(project), ElementsAre("a.kbs"));
    files::replace(folder / "long.kpr", "[project]\nname=" + std::string(1 << 20, 'x'));
    EXPECT_EQ(failure(project->Load(Bstr(folder / "long.kpr"))), "80070057 the text after 'name=' is too long");
    EXPECT_EQ(failure(project->Save(Bstr(folder / "none/a.kpr"))),
              "80070003 unable to create file '" + folder / "none/a.kpr" +
                  "': The system cannot find the path specified. (3)");
}

TEST(ProjectFile, SurvivesAFullDisk) {
    const TemporaryFolder folder;
    const std::string path = folder / "demo.kpr", old = "[project]\nname=old\n";
    files::replace(path, old);
    Ref<IPlixFile> project = loaded(path);
    project->put_Defines(Bstr(std::string(100000, 'x')));

    for (const rlim_t size : {0, 1, 10000, 100000}) {
        const HRESULT result = [&] {
            const FullDisk disk(size);
            return project->Save(nullptr);
        }();
        EXPECT_TRUE(FAILED(result));
        EXPECT_EQ(files::readText(path), old);
    }
    EXPECT_THAT(files::list(folder / ""), ElementsAre("demo.kpr"));
}

// An entry that a reader would take for the end of its list must not hide the ones behind it.
TEST(ProjectFile, LeavesOutWhatCanNotBeReadAgain) {
    const TemporaryFolder folder;
    const std::string path = folder / "demo.kpr";
    Ref<IPlixFile> project = newProject();
    addItem(project, "basic", nullptr);
    addItem(project, "basic", "a.kbs")->put_OpenState(PLIX_ITEM_ACTIVE);
    addItem(project, "", "b.kbs");
    addItem(project, "basic", "c.kbs")->put_OpenState(PLIX_ITEM_OPENED);
    project->put_DeviceAddress(Bstr("P1"), nullptr, Bstr("lost"));
    project->put_DeviceAddress(Bstr("P1"), Bstr("UDP"), Bstr("kept"));
    ASSERT_EQ(project->Save(Bstr(path)), S_OK);

    Ref<IPlixFile> again = loaded(path);
    EXPECT_THAT(itemPaths(again), ElementsAre("a.kbs", "c.kbs"));
    EXPECT_EQ(value(items(again)[0], &IPlixItem::get_OpenState), "2");
    EXPECT_EQ(value(items(again)[1], &IPlixItem::get_OpenState), "1");
    EXPECT_EQ(value(again, &IPlixFile::get_DeviceAddressCount), "1");
}

TEST(ProjectFile, SavesOverAWriteProtectedOne) {
    const TemporaryFolder folder;
    const std::string path = folder / "demo.kpr";
    files::replace(path, "");
    chmod(path.c_str(), 0444);
    EXPECT_EQ(newProject()->Save(Bstr(path)), S_OK);
    EXPECT_EQ(ini::File::load(path).text("project", "version"), "1");
}
