#include "vexa/shell/frame/corner_buttons.h"
#include "vexa/shell/frame/document_area.h"
#include "vexa/shell/help/help.h"
#include "vexa/shell/preferences/sheet.h"
#include "vexa/shell/widgets/history_box.h"
#include "vexa/testing/ide.h"

#include <QLineEdit>
#include <QListWidget>
#include <QMenuBar>
#include <QTabBar>
#include <QTabWidget>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTextBrowser>
#include <QToolButton>
#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/mman.h>

using namespace vexa;
using testing::ElementsAre;

namespace {

// A document that is one line of text.
class LineDocument : public CVexaDocument {
public:
    explicit LineDocument(IPlixItem& item) : CVexaDocument(item) { setView(&line); }
    bool Load() override {
        if (files::isFile(path())) line.setText(files::readText(path()).c_str());
        return files::isFile(path());
    }
    bool OnSaveDocument() override {
        files::replace(path(), line.text().toStdString());
        SetModifiedFlag(false);
        return true;
    }
    void SyncItemState() override {
        if (waitsForPage) QApplication::processEvents();
    }
    bool waitsForPage = false; // as a form does
    QLineEdit& line = *new QLineEdit;
};

// Three such files, all open.
class Frame : public testing::Test, public OpenProject {
protected:
    Frame() {
        app().documents.GetTemplateByKind("Basic").createDocument = [](IPlixItem& item) {
            return std::make_unique<LineDocument>(item);
        };
        com::check(plix_->Load(Bstr(ide.newProject({{"a.kbs", "a"}, {"b.kbs", "b"}, {"c.kbs", "c"}}))));
        app().project = this;
        app().session.enterEditing();
        for (const char* name : {"a.kbs", "b.kbs", "c.kbs"})
            documents.push_back(static_cast<LineDocument*>(app().documents.OpenDocumentByPath(name)));
    }
    ~Frame() override { ide.quit(); }

    IPlixFile& file() const override { return *plix_; }
    Transport transport() const override { return {"UDP", "", ""}; }
    Variant GetBrowseDialogInput() const override { return {}; }
    std::string platformVersion() const override { return {}; }
    size_t maxCodeBreakpoints() const override { return 16; }
    uint64_t sectorSize() const override { return 0; }
    uint64_t ramSize() const override { return 0; }
    void SetModifiedFlag() override {}
    bool IsModified() const override { return false; }
    bool SaveModified() override { return true; }

    void changeAllOutside(const char* text, int seconds) const {
        for (LineDocument* document : documents) {
            files::replace(document->path(), text);
            std::filesystem::last_write_time(document->path(), std::filesystem::file_time_type::clock::now() +
                                                                   std::chrono::seconds(seconds));
        }
    }
    static void comeBack() {
        QEvent activation(QEvent::WindowActivate);
        QApplication::sendEvent(&app().frame(), &activation);
        QTest::qWait(20);
    }
    std::string texts() const {
        std::string all;
        for (const LineDocument* document : documents)
            all += document->line.text().toStdString() + " ";
        return all;
    }
    static CVexaDockablePane& floatingPane() {
        CVexaDockablePane& pane = app().frame().pane(Command::projectBrowserPane);
        pane.setContent(new QLineEdit);
        pane.ShowPane(true);
        pane.setFloating(true);
        return pane;
    }
    void change(size_t number, const char* text) const {
        documents[number]->line.setText(text);
        documents[number]->SetModifiedFlag(true);
    }

    const Ref<IPlixFile> plix_ = com::create<IPlixFile>(CLSID_PlixFile);
    Ide ide{{}};
    std::vector<LineDocument*> documents;
};

QString entriesOf(int menuNumber) {
    QMenu& menu = *app().frame().menus().actions()[menuNumber]->menu();
    Q_EMIT menu.aboutToShow();
    QStringList texts;
    for (const QAction* action : menu.actions())
        texts << (action->isEnabled() ? "%1" : QString("(%1)")).arg(action->text().remove('&').section('\t', 0, 0));
    return texts.join(',');
}

// A button without a text.
void clickIcon(const QWidget& area, const QString& name) {
    for (QAbstractButton* button : area.findChildren<QAbstractButton*>())
        if (button->accessibleName() == name) return QTest::mouseClick(button, Qt::LeftButton);
    throw std::runtime_error("There is no " + name.toStdString());
}

bool shows(Command pane) { return app().frame().pane(pane).IsVisible(); }

}

TEST_F(Frame, MenusAndTitleFollowStateAndDocuments) {
    documents[2]->SetModifiedFlag(true);
    EXPECT_EQ(app().frame().windowTitle(), "demo (simulator) Editing - VEXA - c *");
    ide.run(Command::showFileExtension);
    EXPECT_EQ(entriesOf(6), "Close All,Close All But This,,Show File Extension,,1 a.kbs,2 b.kbs,3 c.kbs *");
    EXPECT_TRUE(entriesOf(0).contains(",Save c.kbs,Save All,Close,"));
    EXPECT_TRUE(entriesOf(4).startsWith(
        "Select/Manage Target,Start KvOS Simulator,,Run,(Pause),Restart,(Stop Build/Upload/Debug),"
        "Sync Debug,,(Step Into),(Step Over),(Step Out),(Run to Cursor)"));
    EXPECT_EQ(widgetNamed<QLabel>(app().frame(), "Target").text(), "UDP://");
}

TEST_F(Frame, ClosingAsksOnlyAboutWhatWouldBeLost) {
    for (const size_t number : {0, 1, 2})
        change(number, "new");
    ide.user.answers = {std::nullopt, true, false};
    ide.run(Command::closeAllButThis);
    EXPECT_EQ(app().documents.all().size(), 3);
    ide.run(Command::closeAllButThis);
    EXPECT_THAT(ide.user.heard,
                ElementsAre("Save changes to a.kbs?", "Save changes to a.kbs?", "Save changes to b.kbs?"));
    EXPECT_THAT(app().documents.all(), ElementsAre(documents[2]));
    EXPECT_EQ(files::readText(ide.home / "demo/a.kbs") + files::readText(ide.home / "demo/b.kbs"), "newb");

    std::filesystem::remove_all(ide.home / "demo");
    for (const Command command : {Command::save, Command::closeFile, Command::build}) {
        ide.user.heard.clear();
        ide.run(command);
        ASSERT_THAT(app().documents.all(), ElementsAre(documents[2]));
        EXPECT_THAT(ide.user.heard.back(), testing::HasSubstr("c.kbs: error F000"));
        EXPECT_TRUE(documents[2]->IsModified());
        EXPECT_EQ(app().session.state(), State::editing);
    }
}

TEST_F(Frame, ChangesFromOutsideAreAskedAboutOnce) {
    DialogAnswers answers;
    changeAllOutside("first", 10);
    answers.expect("VEXA", [](QWidget& dialog) { click(dialog, "No to All"); });
    comeBack();
    comeBack();
    EXPECT_EQ(texts(), "a b c ");
    EXPECT_TRUE(documents[2]->IsModified()); // no file has what the user has kept
    ide.run(Command::save);
    EXPECT_EQ(files::readText(documents[2]->path()), "c");
    EXPECT_FALSE(documents[2]->IsModified());
    EXPECT_EQ(ide.user.heard.size(), 1u);      // the other program's change would be lost
    files::replace(documents[1]->path(), "b"); // as it was
    comeBack();
    EXPECT_FALSE(documents[1]->IsModified());
    changeAllOutside("second", 20);
    for (const char* answer : {"No", "Yes to All"})
        answers.expect("VEXA", [=](QWidget& dialog) { click(dialog, answer); });
    comeBack();
    EXPECT_EQ(texts(), "a second second ");
    changeAllOutside("third", 30);
    answers.expect("VEXA", [](QWidget& dialog) {
        EXPECT_TRUE(labelsOf(dialog).endsWith("Your changes will be lost."));
        click(dialog, "Yes to All");
    });
    comeBack();
    EXPECT_EQ(texts(), "third third third ");
}

TEST_F(Frame, AReloadTakesOnlyThoseChangesThatTheUserGivesUp) {
    DialogAnswers answers;
    change(1, "mine");
    changeAllOutside("backup", -1000);
    answers.expect("VEXA", [](QWidget& dialog) { click(dialog, "Yes to All"); });
    answers.expect("VEXA", [](QWidget& dialog) {
        EXPECT_TRUE(labelsOf(dialog).endsWith("Your changes will be lost."));
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Space); // that was meant for the editor
    });
    comeBack();
    EXPECT_EQ(texts(), "backup mine backup ");
    EXPECT_TRUE(documents[1]->IsModified());

    changeAllOutside("other", 0);
    answers.expect("VEXA", [](QWidget& dialog) { click(dialog, "No to All"); });
    comeBack();
    EXPECT_EQ(texts(), "backup mine backup ");
}

TEST_F(Frame, SavingAsksBeforeItReplacesWhatAnotherProgramHasWritten) {
    comeBack(); // or the window asks first
    change(2, "mine");
    changeAllOutside("theirs", 10);
    ide.user.answers = {false, false};
    DialogAnswers answers;
    for (int time = 0; time < 2; ++time) {
        ide.run(Command::save);
        EXPECT_EQ(files::readText(documents[2]->path()), "theirs");
        answers.expect("VEXA", [](QWidget& dialog) { click(dialog, "No to All"); }); // whether to reload it
        comeBack();
    }
    ide.run(Command::save);
    EXPECT_EQ(files::readText(documents[2]->path()), "mine");
    const std::string question = "c.kbs has been modified outside of VEXA.\n"
                                 "Save it all the same? The other changes will be lost.";
    EXPECT_THAT(ide.user.heard, ElementsAre(question, question, question));
    EXPECT_EQ(ide.user.buttons, User::Buttons::yesNo); // where Enter says No
}

// As network drives do for a while.
TEST_F(Frame, SavingAsksAlsoWhenTheDateDoesntTellOfTheChange) {
    const std::string path = ide.home / "shared.kbs";
    files::replace(path, "mine");
    const int file = files::openDescriptor(path, O_RDWR);
    char* text = static_cast<char*>(mmap(nullptr, 4, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0));
    close(file);
    ASSERT_NE(text, MAP_FAILED);
    text[0] = 'M'; // from now on the file is written without a new date
    KnownFile known;
    known.adopt(path);
    EXPECT_FALSE(known.holdsOther(path));
    text[0] = 'f';
    EXPECT_TRUE(known.holdsOther(path));
    known.adopt(path); // saved twice in a second, on a drive that knows only whole ones
    EXPECT_FALSE(known.holdsOther(path));
    munmap(text, 4);
}

TEST_F(Frame, WhatAFileSaysCountsAndNotItsDate) {
    const std::string path = documents[1]->path(), other = ide.home / "other";
    const auto oldTime = std::filesystem::last_write_time(path);
    const std::function<void()> harmless[] = {
        [&] { std::filesystem::last_write_time(path, oldTime + std::chrono::hours(1)); },
        [&] { std::filesystem::permissions(path, std::filesystem::perms::owner_all); },
        [&] { files::remove(path), comeBack(), files::replace(path, "b"); },
        [&] {
            std::filesystem::rename(path, other);
            std::filesystem::create_symlink(other, path);
        },
    };
    for (const auto& change : harmless) {
        change();
        comeBack(); // no dialog opens
        EXPECT_FALSE(documents[1]->hasOutsideChange());
    }

    const auto putInPlace = [&](const char* text) {
        files::replace(ide.home / "new", text);
        std::filesystem::last_write_time(ide.home / "new", std::filesystem::last_write_time(path));
        std::filesystem::rename(ide.home / "new", other);
    };
    DialogAnswers answers;
    putInPlace("theirs");
    answers.expect("VEXA", [](QWidget& dialog) { click(dialog, "Yes"); });
    comeBack();
    EXPECT_EQ(texts(), "a theirs c ");

    change(1, "mine");
    putInPlace("newer");
    ide.user.answers = {false};
    ide.run(Command::save);
    EXPECT_EQ(files::readText(path), "newer");
}

TEST_F(Frame, ChangesFromOutsideWaitUntilACommandIsThrough) {
    comeBack();
    changeAllOutside("theirs", 10);
    bool isThrough = false;
    DialogAnswers answers;
    answers.expect("VEXA", [&](QWidget& dialog) {
        EXPECT_TRUE(isThrough);
        click(dialog, "Yes to All");
    });
    app().commands.attempt([&] {
        comeBack(); // while it waits for a form's page
        isThrough = true;
    });
    EXPECT_TRUE(eventually([&] { return texts() == "theirs theirs theirs "; }));
}

TEST_F(Frame, WhatCantBeSavedKeepsNothingElseFromIt) {
    change(0, "new");
    change(2, "new");
    files::remove(documents[0]->path());
    files::makeFolders(documents[0]->path());
    EXPECT_FALSE(app().SaveAll());
    EXPECT_TRUE(documents[0]->IsModified());
    EXPECT_EQ(files::readText(documents[2]->path()), "new");
}

TEST_F(Frame, ClosingTellsWhenTheSettingsCantBeSaved) {
    settings::useFolder(documents[0]->path()); // which is no folder
    app().frame().close();
    settings::useFolder("");
    EXPECT_THAT(ide.user.heard, ElementsAre(testing::StartsWith("The settings of VEXA can't be saved.\n")));
}

TEST_F(Frame, AFileThatWasDeletedOutsideIsStillInItsDocument) {
    const std::string path = documents[2]->path();
    files::remove(path);
    comeBack();
    EXPECT_TRUE(app().SaveAll());
    EXPECT_FALSE(files::exists(path));
    ide.user.answers = {std::nullopt};
    ide.run(Command::closeFile);
    EXPECT_THAT(ide.user.heard, ElementsAre("c.kbs has been deleted outside of VEXA.\nDo you want to save it again?"));
    ASSERT_EQ(app().documents.all().size(), 3u);
    ide.run(Command::save);
    EXPECT_EQ(files::readText(path), "c");
    EXPECT_FALSE(app().commands.isEnabled(Command::save));
}

TEST_F(Frame, AllFilesThatWereDeletedOutsideAreOneQuestion) {
    change(0, "new");
    for (const size_t number : {1, 2})
        files::remove(documents[number]->path());
    const std::string question =
        "These files have been deleted outside of VEXA:\n\nb.kbs\nc.kbs\n\nDo you want to save them again?";
    ide.user.answers = {std::nullopt, false, false, true, true};
    EXPECT_FALSE(app().SaveAllModified());
    EXPECT_TRUE(app().SaveAllModified());
    EXPECT_TRUE(app().SaveAllModified());
    EXPECT_THAT(ide.user.heard,
                ElementsAre(question, question, "Save changes to a.kbs?", question, "Save changes to a.kbs?"));
    EXPECT_EQ(files::readText(documents[0]->path()) + files::readText(documents[2]->path()), "newc");
}

TEST_F(Frame, AClickOnAPaneTakesTheKeysThere) {
    const CMainFrame& frame = app().frame();
    for (const Command shown : {Command::projectBrowserPane, Command::fileBrowserPane}) {
        frame.pane(shown).setContent(new QLineEdit);
        frame.pane(shown).ShowPane(true);
    }
    const auto hasFocus = [&](Command pane) {
        return eventually([&] { return frame.pane(pane).content()->hasFocus(); });
    };
    QTabBar* tabs = nullptr;
    ASSERT_TRUE(eventually([&] { return (tabs = frame.findChild<QTabBar*>({}, Qt::FindDirectChildrenOnly)); }));
    const int front = tabs->currentIndex();
    for (const int tab : {front, 1 - front, 1 - front}) { // the one in front too
        documents[0]->line.setFocus();
        QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(tab).center());
        EXPECT_TRUE(
            hasFocus(tabs->tabText(tab).endsWith("File") ? Command::fileBrowserPane : Command::projectBrowserPane));
    }
    documents[0]->line.setFocus();
    QWidget& caption = *frame.pane(Command::projectBrowserPane).titleBarWidget();
    frame.pane(Command::projectBrowserPane).ShowPane(true);
    QTest::mouseClick(caption.findChild<QLabel*>(), Qt::LeftButton);
    EXPECT_TRUE(hasFocus(Command::projectBrowserPane));
}

TEST_F(Frame, WhoeverComesBackFromAnotherWindowGoesOnWriting) {
    documents[2]->line.setFocus();
    QTest::keyClick(app().frame().windowHandle(), Qt::Key_Alt);
    ASSERT_TRUE(app().frame().menus().hasFocus());
    QWidget other;
    other.show();
    other.activateWindow();
    ASSERT_TRUE(eventually([&] { return other.isActiveWindow(); }));
    app().frame().activateWindow();
    EXPECT_TRUE(eventually([&] { return documents[2]->line.hasFocus(); }));
}

TEST_F(Frame, AFloatingPaneIsAsOneWindowWithTheFrame) {
    CMainFrame& frame = app().frame();
    CVexaDockablePane& pane = floatingPane();
    const auto hasKeys = [](const QWidget& window) { return eventually([&] { return window.isActiveWindow(); }); };
    for (int round = 0; round < 2; ++round) {
        pane.ShowPane(true, true);
        EXPECT_TRUE(hasKeys(pane));
        app().documents.OpenItem(documents[round]->item());
        EXPECT_TRUE(hasKeys(frame) && documents[round]->line.hasFocus());
    }
    pane.ShowPane(false);
    ide.run(Command::resetLayout); // which docks it
    EXPECT_TRUE(documents[1]->line.hasFocus());
    frame.pane(Command::bookmarksPane).setContent(new QLineEdit);
    frame.pane(Command::bookmarksPane).ShowPane(true, true);
    ide.run(Command::resetLayout); // which hides it
    EXPECT_TRUE(documents[1]->line.hasFocus());
}

TEST_F(Frame, ADockedPaneIsInFrontOfItsTabsUnlessItWasOnlyPutAway) {
    CMainFrame& frame = app().frame();
    CVexaDockablePane& pane = floatingPane();
    CVexaDockablePane& neighbour = frame.pane(Command::fileBrowserPane);
    neighbour.setContent(new QLineEdit);
    neighbour.ShowPane(true);
    const auto isInFront = [](const CVexaDockablePane& pane) {
        return eventually([&] { return !pane.visibleRegion().isEmpty(); });
    };
    pane.setFloating(false);
    EXPECT_TRUE(isInFront(pane));
    EXPECT_TRUE(eventually([&] { return pane.content()->hasFocus(); }));

    pane.setFloating(true);
    EXPECT_TRUE(isInFront(neighbour));
    CVexaDockablePane& last = frame.pane(Command::filesPane);
    frame.tabifyDockWidget(&neighbour, &last);
    last.ShowPane(true);
    EXPECT_TRUE(isInFront(last));
    pane.setAtEdge(true);
    EXPECT_TRUE(isInFront(last));
}

TEST_F(Frame, APaneThatWasDraggedOutGetsAWindowThatTheDesktopKnows) {
    CVexaDockablePane& pane = floatingPane();
    pane.setFloating(false);
    QWidget& caption = *pane.titleBarWidget();
    ASSERT_TRUE(eventually([&] { return !caption.visibleRegion().isEmpty(); }));
    const QPoint grip(20, caption.height() / 2), aside(300, 100);
    QTest::mousePress(&caption, Qt::LeftButton, {}, grip);
    QTest::mouseMove(&caption, grip + aside / 2);
    QTest::mouseMove(&caption, grip + aside);
    ASSERT_TRUE(pane.windowFlags() & Qt::X11BypassWindowManagerHint);
    const WId dragged = pane.winId();
    QTest::mouseRelease(&caption, Qt::LeftButton, {}, grip);
    EXPECT_FALSE(pane.windowFlags() & Qt::X11BypassWindowManagerHint);
    EXPECT_NE(pane.winId(), dragged);
}

TEST_F(Frame, WhicheverWindowAsksGetsTheKeysBackFromItsDialogs) {
    CMainFrame& frame = app().frame();
    CVexaDockablePane& pane = floatingPane();
    QDialog replace(&frame);
    replace.show();
    const auto isActiveAfterDialog = [&](QWidget& asker, const std::function<void()>& whenClosed) {
        documents[0]->line.setFocus();
        asker.activateWindow();
        EXPECT_TRUE(eventually([&] { return asker.isActiveWindow(); }));
        QDialog dialog(&asker);
        QWidget help(&dialog, Qt::Window);
        QTimer::singleShot(0, [&] {
            help.show();
            help.activateWindow();
            QTest::qWait(20);
            EXPECT_TRUE(help.isActiveWindow());
            dialog.reject();
        });
        dialog.exec();
        frame.activateWindow(); // as window managers do
        whenClosed();
        QTest::qWait(20);
        return asker.isActiveWindow();
    };
    EXPECT_TRUE(isActiveAfterDialog(replace, [] {}));
    EXPECT_TRUE(isActiveAfterDialog(pane, [] {}));
    EXPECT_FALSE(isActiveAfterDialog(pane, [&] { app().documents.OpenItem(documents[1]->item()); }))
        << "The dialog has opened a file.";

    pane.activateWindow();
    EXPECT_TRUE(eventually([&] { return pane.isActiveWindow(); }));
    QDialog desktops(&pane);
    desktops.setAttribute(Qt::WA_DontShowOnScreen); // as Qt does where the desktop shows its own
    QTimer::singleShot(0, &desktops, [&] {
        Q_EMIT qApp->focusWindowChanged(nullptr);
        desktops.reject();
    });
    desktops.exec();
    frame.activateWindow();
    QTest::qWait(20);
    EXPECT_TRUE(pane.isActiveWindow());

    QDialog dialog(&pane);
    QTimer::singleShot(20, &dialog, &QDialog::reject);
    dialog.exec();
    QTest::qWait(1000);
    frame.activateWindow(); // as the user does
    QTest::qWait(20);
    EXPECT_TRUE(frame.isActiveWindow());
}

TEST_F(Frame, TheHelpGivesTheKeysBackToTheWindowThatTheUserWasIn) {
    CMainFrame& frame = app().frame();
    CVexaDockablePane& pane = floatingPane();
    const auto turnTo = [](QWidget& window) {
        window.activateWindow();
        EXPECT_TRUE(eventually([&] { return window.isActiveWindow(); }));
    };
    const auto leave = [](QDialog& dialog, QWidget& next) {
        dialog.reject();
        next.activateWindow(); // as window managers do
        QTest::qWait(20);
    };
    for (QWidget* last : {static_cast<QWidget*>(&pane), static_cast<QWidget*>(&frame)}) {
        turnTo(pane);
        ShowPaneHelp(HelpTopic::contents);
        auto& help = dynamic_cast<QDialog&>(*frame.findChild<QTextBrowser*>()->window());
        for (QWidget* window : {static_cast<QWidget*>(&frame), static_cast<QWidget*>(&help), last})
            turnTo(*window);
        turnTo(help);
        leave(help, frame);
        EXPECT_TRUE(last->isActiveWindow());

        ShowPaneHelp(HelpTopic::contents);
        turnTo(frame);
        leave(help, pane); // to which the user turns
        EXPECT_TRUE(pane.isActiveWindow());
    }
    QDialog dialog(&pane);
    QTimer::singleShot(0, [&] {
        ShowPaneHelp(HelpTopic::contents);
        leave(dynamic_cast<QDialog&>(*dialog.findChild<QTextBrowser*>()->window()), dialog);
        leave(dialog, frame);
    });
    dialog.exec();
    EXPECT_TRUE(eventually([&] { return pane.isActiveWindow(); }));
}

TEST_F(Frame, FitsHalfOfASmallScreen) {
    CMainFrame& frame = app().frame();
    frame.status().SetLineColumn(12345, 100);
    frame.resize(1366 / 2, 700);
    EXPECT_TRUE(eventually([&] { return frame.width() == 1366 / 2; })) << frame.width();
    int end = 0;
    for (const char* name : {"Target", "State", "Time", "Line", "Column", "Caps Lock", "Num Lock", "Insert Mode"}) {
        QLabel& part = widgetNamed<QLabel>(frame, name);
        EXPECT_GE(part.x(), end) << name;
        EXPECT_GE(part.width(), part.minimumSizeHint().width()) << name;
        end = part.geometry().right();
    }
    EXPECT_LE(end, frame.status().width());
}

TEST_F(Frame, ALogoutAsksAsClosingDoesAndOnlyOnce) {
    CMainFrame& frame = app().frame();
    change(0, "new");
    ide.user.answers = {std::nullopt, false, std::nullopt, false};
    EXPECT_FALSE(frame.agreeToLogout(true));
    EXPECT_TRUE(frame.agreeToLogout(true));
    frame.close(); // by the user, for another program has stopped the logout
    EXPECT_TRUE(frame.isVisible());
    EXPECT_TRUE(frame.agreeToLogout(true));
    const Command floating[] = {Command::filesPane, Command::fileBrowserPane, Command::outputPane, Command::watchPane};
    for (const Command pane : floating) {
        frame.pane(pane).ShowPane(true);
        frame.pane(pane).setFloating(true);
    }
    QTimer::singleShot(0, [] {
        QEvent end(QEvent::Quit);
        QApplication::sendEvent(qApp, &end);
    });
    QApplication::exec(); // else no dialog of a later test would stay open
    EXPECT_FALSE(frame.isVisible());
    for (const Command pane : floating) {
        const std::string title = frame.pane(pane).windowTitle().toStdString();
        EXPECT_EQ(settingsKey("IDE State").child("Edit").number(title), 1) << title;
    }
    EXPECT_EQ(ide.user.heard.size(), 4u);
    EXPECT_EQ(files::readText(documents[0]->path()), "a");

    EXPECT_TRUE(frame.agreeToLogout(false));
    EXPECT_EQ(files::readText(documents[0]->path()), "new");
}

TEST_F(Frame, ATabAtTheEdgeMakesAGroupThatGoesWithItsLastTab) {
    auto& area = *static_cast<DocumentArea*>(app().frame().centralWidget());
    area.moveDocument(*documents[0], {area.width() - 5, 100});
    ASSERT_EQ(area.count(), 2);
    EXPECT_TRUE(documents[0]->line.isVisible() && documents[2]->line.isVisible());
    EXPECT_EQ(app().documents.GetActiveDocument(), documents[0]);
    EXPECT_TRUE(documents[2]->line.isVisible()); // which was shown before
    ide.run(Command::closeFile);
    EXPECT_EQ(area.count(), 1);
    EXPECT_EQ(app().documents.GetActiveDocument(), documents[2]);

    auto& group = *area.findChild<QTabWidget*>();
    QTest::keyClick(&group, Qt::Key_Tab, Qt::ControlModifier);
    EXPECT_EQ(app().documents.GetActiveDocument(), documents[1]);
    documents[1]->waitsForPage = true;
    for (int click = 0; click < 2; ++click)
        Q_EMIT group.tabCloseRequested(0);
    QApplication::processEvents();
    EXPECT_THAT(app().documents.all(), ElementsAre(documents[2]));

    documents[2]->waitsForPage = true;
    Q_EMIT group.tabCloseRequested(0);
    app().frame().close();
    EXPECT_FALSE(app().frame().isVisible());
}

TEST_F(Frame, TabsAndPinsObeyTheMouse) {
    auto& area = *static_cast<DocumentArea*>(app().frame().centralWidget());
    QTabBar& tabs = *area.findChild<QTabBar*>();
    QTest::mouseClick(&tabs, Qt::LeftButton, {}, tabs.tabRect(0).center());
    EXPECT_EQ(app().documents.GetActiveDocument(), documents[0]);
    QTest::mouseClick(&tabs, Qt::MiddleButton, {}, tabs.tabRect(1).center());
    ASSERT_TRUE(eventually([] { return app().documents.all().size() == 2; }));
    EXPECT_THAT(app().documents.all(), ElementsAre(documents[0], documents[2]));
    const QPoint edge = tabs.mapFrom(&area, QPoint(area.width() - 5, 100));
    QTest::mousePress(&tabs, Qt::LeftButton, {}, tabs.tabRect(0).center());
    QTest::mouseMove(&tabs, edge);
    QTest::mouseRelease(&tabs, Qt::LeftButton, {}, edge);
    EXPECT_TRUE(eventually([&] { return area.count() == 2; }));

    CVexaDockablePane& pane = app().frame().pane(Command::filesPane);
    for (const Command shown : {Command::filesPane, Command::projectBrowserPane}) {
        app().frame().pane(shown).setContent(new QLineEdit);
        app().frame().pane(shown).ShowPane(true);
    }
    ASSERT_TRUE(eventually([] { return app().frame().pane(Command::projectBrowserPane).content()->isVisible(); }));
    pane.ShowPane(true, true);
    clickIcon(pane, "Auto Hide");
    ASSERT_TRUE(pane.isAtEdge());
    EXPECT_TRUE(documents[0]->line.hasFocus()); // and not the next pane
    const auto slideOut = [] {
        for (QFrame* frame : app().frame().findChildren<QFrame*>())
            if (dynamic_cast<SlideOut*>(frame)) return frame;
        throw std::runtime_error("No pane is at the edge.");
    };
    for (const bool isOut : {true, false, true}) {
        click(app().frame(), "Files");
        EXPECT_EQ(slideOut()->isVisible(), isOut);
        EXPECT_TRUE((isOut ? pane.content() : &documents[0]->line)->hasFocus());
    }
    ASSERT_TRUE(eventually([&] { return slideOut()->width() > 100; })); // else its buttons have no room yet
    clickIcon(*slideOut(), "Auto Hide");
    EXPECT_TRUE(!pane.isAtEdge() && pane.isVisible());
    EXPECT_TRUE(pane.content()->hasFocus());

    addCornerButtons(&documents[2]->line, PreferencesPage::compiler);
    QEnterEvent enter({}, {}, {});
    QApplication::sendEvent(&documents[2]->line, &enter);
    DialogAnswers answers;
    answers.expect("Preferences for VEXA", [](QWidget& dialog) {
        EXPECT_EQ(labelsOf(dialog), "IDE: Compiler");
        click(dialog, "Cancel");
    });
    clickIcon(documents[2]->line, "Preferences");
    EXPECT_TRUE(eventually([&] { return answers.areGiven(); }));
}

TEST_F(Frame, TheLayoutComesBackUntilItIsReset) {
    EXPECT_TRUE(shows(Command::filesPane) && !shows(Command::outputPane));
    ide.run(Command::bookmarksPane);
    ide.run(Command::keyBar);
    app().frame().pane(Command::filesPane).setAtEdge(true);
    app().frame().pane(Command::bookmarksPane).setFloating(true);
    ide.quit();

    ide.start();
    EXPECT_FALSE(shows(Command::bookmarksPane));
    app().project = this;
    app().session.enterEditing();
    CMainFrame& frame = app().frame();
    EXPECT_TRUE(frame.pane(Command::bookmarksPane).isVisible() && frame.pane(Command::bookmarksPane).isFloating());
    EXPECT_TRUE(widgetNamed(frame, "Files").isVisible());
    EXPECT_FALSE(widgetNamed(frame, "F5: Run").isVisible());

    ide.run(Command::resetLayout);
    EXPECT_TRUE(frame.pane(Command::filesPane).isVisible() && widgetNamed(frame, "F5: Run").isVisible());
    EXPECT_FALSE(shows(Command::bookmarksPane) || frame.pane(Command::bookmarksPane).isFloating());
}

TEST_F(Frame, TheLayoutIsResetWhileABarIsUnfolded) {
    CMainFrame& frame = app().frame();
    frame.setMinimumWidth(100);
    frame.resize(300, 600);
    const auto unfolds = [&] {
        for (auto* more : frame.findChildren<QToolButton*>("qt_toolbar_ext_button"))
            if (more->isVisible()) return more->click(), true;
        return false;
    };
    ASSERT_TRUE(eventually(unfolds));
    ide.run(Command::resetLayout);
    EXPECT_TRUE(shows(Command::filesPane));
}

TEST_F(Frame, ALayoutThatWasSpoiltByHandIsNotTaken) {
    ide.quit();
    settings::Key workspace = settingsKey("Workspace");
    for (const char* name : {"Geometry", "State"}) {
        std::string spoilt = workspace.text(name).value();
        for (size_t digit = spoilt.size() / 4; digit < spoilt.size(); ++digit)
            spoilt[digit] = 'f';
        workspace.set(name, spoilt);
    }
    ide.start();
    EXPECT_TRUE(app().frame().isVisible() && app().frame().centralWidget()->width() > 100);
}

TEST_F(Frame, StaysMaximisedWhereItsPlaceIsNotTaken) {
    app().frame().showMaximized();
    ide.quit();
    settings::Key workspace = settingsKey("Workspace");
    workspace.set("Geometry", "00"); // Qt refuses that of a much larger screen as well
    workspace.removeValue("CheckSum");
    ide.start();
    EXPECT_TRUE(app().frame().isMaximized());
}

TEST_F(Frame, SizesAndTheTabInFrontComeBack) {
    const auto pane = [](Command command) -> CVexaDockablePane& { return app().frame().pane(command); };
    for (const Command shown : {Command::chatPane, Command::bookmarksPane, Command::fileBrowserPane})
        pane(shown).ShowPane(true);
    ASSERT_TRUE(eventually([&] { return pane(Command::fileBrowserPane).isSeen(); }));
    const int height = pane(Command::bookmarksPane).height();
    ide.quit();
    ide.start();
    app().project = this;
    app().session.enterEditing();
    EXPECT_EQ(pane(Command::bookmarksPane).height(), height);
    EXPECT_TRUE(pane(Command::fileBrowserPane).isSeen());
}

TEST_F(Frame, SizesAndTabsComeBackWhereTheDesktopIsSlow) {
    const auto pane = [](Command command) -> CVexaDockablePane& { return app().frame().pane(command); };
    app().frame().showMaximized();
    pane(Command::projectBrowserPane).ShowPane(true); // before "Browser - File"
    ASSERT_TRUE(eventually([&] { return pane(Command::projectBrowserPane).isSeen(); }));
    const int width = app().frame().width(), height = pane(Command::filesPane).height();
    ide.quit();
    CVEXAApp again({}, ide.user);
    again.InitInstance({});
    pane(Command::fileBrowserPane).setContent(new QLineEdit);
    app().project = this;
    app().session.enterEditing();
    QExposeEvent shown({}); // before the window is maximized
    QApplication::sendEvent(again.frame().windowHandle(), &shown);
    EXPECT_TRUE(pane(Command::projectBrowserPane).isSeen());
    pane(Command::fileBrowserPane).ShowPane(true, true);
    ASSERT_TRUE(eventually([&] { return again.frame().width() == width; }));
    EXPECT_EQ(pane(Command::filesPane).height(), height);
    EXPECT_TRUE(pane(Command::fileBrowserPane).isSeen());
    EXPECT_EQ(again.frame().focusWidget(), pane(Command::fileBrowserPane).content());
}

TEST_F(Frame, StartsMaximisedWithAPaneBesideTabsOfWhichNoneIsShown) {
    ide.quit();
    ide.start(); // where Qt has made no bar for the tabs
    app().frame().showMaximized();
    app().frame().pane(Command::filesPane).ShowPane(true);
    ide.quit();
    ide.start();
    EXPECT_TRUE(app().frame().isVisible());
}

TEST_F(Frame, OpensWhereNothingCanBeWrittenBesideTheSettings) {
    ide.quit();
    files::replace(ide.home / "blocked", "");
    setenv("XDG_CONFIG_HOME", (ide.home / "blocked").c_str(), 1);
    EXPECT_NO_THROW(ide.start());
    unsetenv("XDG_CONFIG_HOME");
}

TEST(KeyBar, FollowsTheModifiers) {
    Ide ide({}, {true, "", ""});
    EXPECT_NO_THROW(widgetNamed(app().frame(), "F6"));
    QTest::keyPress(app().frame().windowHandle(), Qt::Key_Shift);
    EXPECT_NO_THROW(widgetNamed(app().frame(), "F5: Stop"));
    QTest::keyRelease(app().frame().windowHandle(), Qt::Key_Shift, Qt::ShiftModifier);
    QTest::keyPress(app().frame().windowHandle(), Qt::Key_Control);
    EXPECT_NO_THROW(widgetNamed(app().frame(), "F12: Step Instruction"));
    QTest::keyRelease(app().frame().windowHandle(), Qt::Key_Control, Qt::ControlModifier);

    // Another window, and then another program, gets the key's release.
    QTest::keyPress(app().frame().windowHandle(), Qt::Key_Control);
    QWidget floating(&app().frame(), Qt::Tool);
    floating.show();
    floating.activateWindow();
    EXPECT_TRUE(eventually([&] { return floating.isActiveWindow(); }));
    EXPECT_NO_THROW(widgetNamed(app().frame(), "F5: Run"));
    QTest::keyPress(floating.windowHandle(), Qt::Key_Alt);
    EXPECT_ANY_THROW(widgetNamed(app().frame(), "F5: Run"));
    Q_EMIT qApp->focusWindowChanged(nullptr);
    EXPECT_NO_THROW(widgetNamed(app().frame(), "F5: Run"));
}

TEST(Preferences, APageThatRefusesStaysOpen) {
    Ide ide({});
    CPreferencesDlg sheet(PreferencesPage::debugger);
    sheet.show();
    click(sheet, "Write debug prints to file:");
    sheet.showPage(PreferencesPage::compiler);
    click(sheet, "Show compiler warnings");
    click(sheet, "OK");
    EXPECT_THAT(ide.user.heard, ElementsAre("Path for debug trace file cannot be empty"));
    click(sheet, "Defaults");
    click(sheet, "OK");
    EXPECT_FALSE(sheet.isVisible());
    EXPECT_EQ(settingsKey("Preferences").number("ShowCompilerWarnings"), 0);
}

TEST(Preferences, PathsMayBeginAtTheHomeFolder) {
    Ide ide({});
    CPreferencesDlg sheet(PreferencesPage::general);
    sheet.show();
    widgetNamed<QLineEdit>(sheet, "Default User Project Location:").setText("~/my/work");
    QLineEdit& platforms = widgetNamed<QLineEdit>(sheet, "Platforms Location:");
    platforms.setText("/dev/null/platforms");
    EXPECT_FALSE(sheet.apply());
    EXPECT_THAT(ide.user.heard, ElementsAre("The path for \"Platforms\" seems to be invalid."));
    platforms.setText("~");
    sheet.showPage(PreferencesPage::debugger);
    click(sheet, "Write debug prints to file:");
    widgetNamed<QLineEdit>(sheet, "File").setText("/dev/null/prints"); // where no file can be
    EXPECT_FALSE(sheet.apply());
    widgetNamed<QLineEdit>(sheet, "File").setText("~/prints");
    EXPECT_TRUE(sheet.apply());
    EXPECT_TRUE(files::isFolder(ide.home / "my/work"));
    EXPECT_EQ(app().preferences.ProjectsPath, ide.home / "my/work/");
    EXPECT_EQ(app().preferences.platforms.GetCurrent(), ide.home / "");
    EXPECT_EQ(app().preferences.DebugTraceFilePath, ide.home / "prints");
    EXPECT_FALSE(files::exists(ide.home / "prints"));

    app().preferences.DebugTraceFilePath = "/dev/null/prints"; // keeps nobody from the other pages
    EXPECT_TRUE(CPreferencesDlg(PreferencesPage::debugger).apply());
}

TEST(Preferences, FitASmallScreenWithLargeText) {
    Ide ide({});
    const QFont usual = QApplication::font();
    QFont large("DejaVu Sans");
    large.setPointSizeF(15); // as high as that of GNOME
    QApplication::setFont(large);
    constexpr int barAndCaption = 77; // of GNOME
    EXPECT_LE(CPreferencesDlg(PreferencesPage::general).sizeHint().height(), 768 - barAndCaption);
    QApplication::setFont(usual);
}

TEST(Preferences, KeysTurnThePagesAndTickTheBoxes) {
    Ide ide({});
    CPreferencesDlg sheet(PreferencesPage::general);
    sheet.show();
    sheet.activateWindow();
    ASSERT_TRUE(eventually([&] { return QApplication::activeWindow() == &sheet; }));
    QTest::keyClick(&sheet, Qt::Key_Tab, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_EQ(labelsOf(sheet), "IDE: Debugger");
    QTest::keyClick(&sheet, Qt::Key_Tab, Qt::ControlModifier);
    QTest::keyClick(&sheet, Qt::Key_Tab, Qt::ControlModifier);
    QTest::keyClick(&sheet, Qt::Key_S, Qt::AltModifier);
    EXPECT_TRUE(eventually([&] { return !widgetNamed(sheet, "Show compiler warnings").isChecked(); }));
    click(sheet, "Apply");
    QTest::keyClick(sheet.focusWidget(), Qt::Key_Return);
    EXPECT_FALSE(sheet.isVisible());
}

TEST(HistoryBox, RemembersTheNewestTwentyAndItsText) {
    Ide ide({});
    CUniqueComboBox box;
    for (int number = 1; number <= 25; ++number)
        box.AddToHistory(QString::number(number));
    for (const char* text : {"x", "X", "", "10"}) {
        box.setEditText(text);
        box.AddCurrentText();
    }
    box.SaveHistory("Section", "key");
    box.setEditText("never entered");
    box.SaveHistory("Section", "key");
    EXPECT_EQ(settingsKey("Section").text("key_0"), "X");
    EXPECT_EQ(settingsKey("Section").text("key_19"), "8");
    EXPECT_FALSE(settingsKey("Section").text("key_20"));

    settingsKey("Section").removeValue("key_3");
    CUniqueComboBox next;
    next.LoadHistory("Section", "key");
    EXPECT_EQ(next.count(), 3);
    EXPECT_EQ(next.currentText(), "10");
}

TEST(Updates, OnlyARealAnswerCounts) {
    Ide ide({});
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    QByteArray reply;
    QObject::connect(&server, &QTcpServer::newConnection, [&] {
        QTcpSocket* client = server.nextPendingConnection();
        QObject::connect(client, &QTcpSocket::readyRead,
                         [&, client] { client->write("HTTP/1.0 " + reply), client->close(); });
    });
    const auto check = [&](const char* answer) {
        reply = answer;
        ide.run(Command::checkForUpdates);
        const QWidget& dialog = *app().frame().findChild<QDialog*>("Updates");
        EXPECT_TRUE(eventually([&] { return !labelsOf(dialog).startsWith("Checking"); }));
        return labelsOf(dialog).section("<br>", 0, 0);
    };
    EXPECT_EQ(check(""), "Could not check for updates.");
    settingsKey("Web").set("VersionFile", text::format("http://127.0.0.1:%d/", server.serverPort()));
    EXPECT_EQ(check("404 Not Found\r\n\r\n404"), "Could not check for updates.");
    EXPECT_EQ(check(("200 OK\r\n\r\n9.9 " + std::string(50, 'x')).c_str()), "Could not check for updates.");
    EXPECT_EQ(check("200 OK\r\n\r\n5.4.50beta"), "VEXA is up to date.");
    EXPECT_EQ(check("200 OK\r\n\r\n5.4.51\r\n<b>"), "A new version of VEXA is available (5.4.51&lt;b&gt;).");
    EXPECT_TRUE(entriesOf(7).contains("New Update Available..."));
}

TEST(Help, OpensTopicsAndKeywords) {
    Ide ide({});
    const std::string installed = std::exchange(helpFolder(), ide.home / "");
    for (const char* page : {"index", "pane_watch", "errors"})
        files::replace(ide.home / (page + std::string(".htm")), page);
    files::replace(ide.home / "keywords.txt",
                   "Dim=basic.htm\nC1006=errors.htm#C1006\nC1006 (C)=pane_watch.htm\nWhile=basic.htm\n");
    const auto page = [] { return app().frame().findChild<QTextBrowser*>()->toPlainText(); };
    ShowPaneHelp(HelpTopic::watch);
    EXPECT_EQ(page(), "pane_watch");
    ShowHelpKeyword("c1006");
    EXPECT_EQ(page(), "errors");
    ShowHelpKeyword("C1006", EKvLang_HtmlC);
    EXPECT_EQ(page(), "pane_watch");
    ShowPaneHelp(HelpTopic::locals);
    EXPECT_EQ(page(), "index");
    ShowHelpKeyword("else");
    EXPECT_EQ(app().frame().findChild<QListWidget*>()->currentItem()->text(), "While");
    helpFolder() = installed;
}

TEST(Help, OpensOnADialogThatHasComeUpOverIt) {
    Ide ide({});
    ShowPaneHelp(HelpTopic::contents);
    QDialog dialog(app().frame().findChild<QTextBrowser*>()->window());
    QTimer::singleShot(0, [&] {
        QTest::keyClick(&dialog, Qt::Key_F1);
        EXPECT_TRUE(dialog.findChild<QTextBrowser*>());
        dialog.reject();
    });
    dialog.exec();
}
