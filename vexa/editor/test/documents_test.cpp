#include "vexa/editor/test/editing.h"

#include <fstream>
#include <sys/resource.h>

using namespace vexa;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;

using Documents = Editing;

// By this process, from anywhere.
static uint64_t bytesRead() {
    uint64_t count = 0;
    std::ifstream("/proc/self/io").ignore(std::string_view("rchar: ").size()) >> count;
    return count;
}

TEST_F(Documents, KeepEveryByte) {
    const std::string mark = "\xEF\xBB\xBF", bytes = "' a\0b\xFF\r\n'\n'\r'"s + std::string(1 << 20, 'x');
    open({{"main.kbs", mark + bytes}});
    EXPECT_FALSE(app().commands.isEnabled(Command::undo));
    type("'");
    press(Qt::Key_End, Qt::ControlModifier);
    type("y");
    editor().viewport()->repaint();
    EXPECT_EQ(document().title(), "main *");
    press(Qt::Key_S, Qt::ControlModifier);
    EXPECT_TRUE(files::readText(pathOf("main.kbs")) == mark + "'" + bytes + "y");
    EXPECT_EQ(document().title(), "main");
    for (int time = 0; time < 2; ++time) { // the second time back to the text that was opened
        ide.run(Command::undo);
        EXPECT_EQ(document().title(), "main *");
    }
}

TEST_F(Documents, ConvertTheirEncodingAndAskBeforeLosingCharacters) {
    open({{"notes.txt", "\xDE\xFD\r\n"}});
    document().item().put_Format(Bstr("1254"));
    app().documents.reload(document());
    EXPECT_EQ(editor().GetText(), "Şı\r\n");
    editor().edit([] { editor().InsertText(editor().GetLength(), "ğ"); });
    ide.run(Command::save);
    EXPECT_EQ(files::readText(pathOf("notes.txt")), "\xDE\xFD\r\n\xF0");

    editor().edit([] { editor().InsertText(0, "ж"); });
    ide.user.answers = {false};
    ide.run(Command::save);
    EXPECT_THAT(ide.user.heard, ElementsAre("notes.txt has characters that its encoding lacks. Save anyway?"));
    EXPECT_EQ(ide.user.buttons, User::Buttons::yesNo); // where Enter says No
    EXPECT_TRUE(document().IsModified());
    ide.run(Command::save);
    EXPECT_EQ(files::readText(pathOf("notes.txt")), "?\xDE\xFD\r\n\xF0");
}

TEST_F(Documents, AreNotShownWhenNoEditorHoldsThem) {
    open({{"main.kbs", ""}, {"log.txt", ""}, {"huge.kbs", ""}});
    const uint64_t before = bytesRead();
    for (const char* name : {"log.txt", "huge.kbs"}) {
        std::filesystem::resize_file(pathOf(name), 1 << 30);
        EXPECT_FALSE(app().documents.OpenDocumentByPath(name));
    }
    EXPECT_LT(bytesRead() - before, 1 << 20);
    files::replace(pathOf("log.txt"), "short\n" + std::string(10 << 20, 'x'));
    EXPECT_FALSE(app().documents.OpenDocumentByPath("log.txt"));
    EXPECT_THAT(ide.user.heard, ElementsAre("log.txt is too large to be shown.", "huge.kbs is too large to be shown.",
                                            "log.txt has too long a line to be shown."));
}

TEST_F(Documents, StayModifiedAndWholeWhenTheDiskIsFull) {
    open({{"main.kbs", "' old"}});
    type("' new\n");
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full{3, before.rlim_max};
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    ide.run(Command::save);
    setrlimit(RLIMIT_FSIZE, &before);
    signal(SIGXFSZ, handler);

    EXPECT_THAT(ide.user.heard, ElementsAre(HasSubstr("main.kbs: error F")));
    EXPECT_EQ(files::readText(pathOf("main.kbs")), "' old");
    type("a\b");
    EXPECT_EQ(document().title(), "main *");
}

TEST_F(Documents, KeepTheUsersPlaceInAReload) {
    open({{"notes.txt", lines(200)}});
    editor().SetSel(900, 905);
    editor().scrollToLine(80);
    files::replace(pathOf("notes.txt"), lines(300, "' Line %d\r\n"));
    app().documents.reload(document());
    EXPECT_EQ(editor().selection(), (TextRange{905, 905})); // typing replaces nothing
    EXPECT_EQ(editor().GetFirstVisibleLine(), 80);
    EXPECT_EQ(editor().lineEnd(), "\r\n");
    EXPECT_FALSE(document().IsModified());
    editor().SetSel(900, 905);
    app().documents.reload(document());
    EXPECT_EQ(editor().selection(), (TextRange{900, 905})); // the same text

    ide.run(Command::closeFile);
    ASSERT_TRUE(app().documents.OpenDocumentByPath("notes.txt"));
    EXPECT_EQ(editor().GetCurrentPos(), 905);
    EXPECT_EQ(editor().GetFirstVisibleLine(), 80);
    ide.run(Command::closeFile);
    files::replace(pathOf("notes.txt"), lines(5));
    ASSERT_TRUE(app().documents.OpenDocumentByPath("notes.txt"));
    EXPECT_EQ(editor().GetFirstVisibleLine(), 0);
}
