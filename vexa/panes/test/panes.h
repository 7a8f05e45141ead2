#pragma once
// An IDE with its panes, and what a user sees of them and does with them.

#include "common/look/qt_text.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/room.h"
#include "vexa/editor/views/active_editor.h"
#include "vexa/panes/output/output_window.h"
#include "vexa/panes/room.h"
#include "vexa/project/room.h"
#include "vexa/shell/preferences/sheet.h"
#include "vexa/testing/ide.h"

#include <QMenu>
#include <QTreeWidget>
#include <gmock/gmock.h>

namespace vexa {

class PanesTest : public testing::Test {
protected:
    using Files = std::vector<std::pair<std::string, std::string>>;

    struct Watches : WatchList {
        void AddToWatch(const std::string& expression, bool) override { added.push_back(expression); }
        std::vector<std::string> added;
    };

    PanesTest() { app().watchList = &watches; }

    void open(const Files& files) {
        folder = ide.home / "demo/";
        openProject(ide.newProject(files));
    }
    // The sample "page", with these texts behind those of its files.
    void openPage(const Files& additions = {}) {
        folder = ide.home / "my (old) work/";
        std::filesystem::copy(sourcePath("samples/page"), folder, std::filesystem::copy_options::recursive);
        for (const auto& [name, text] : additions)
            files::append(folder + name, text);
        openProject(folder + "page.kpr");
    }
    static void openProject(const std::string& path) {
        ASSERT_TRUE(Ide::open(path));
        regainFocus();
    }
    static void regainFocus() {
        app().frame().activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&app().frame()));
    }
    static void build() {
        ASSERT_TRUE(Ide::run(Command::build));
        ASSERT_TRUE(eventually([] { return app().session.state() != State::building; }));
    }
    // Without the seconds that the IDE lets pass.
    static void parse() {
        com::check(app().browser->Wait(-1, nullptr));
        app().viewsDue();
    }
    static void applyPage(PreferencesPage page, const std::function<void(QWidget&)>& change) {
        CPreferencesDlg sheet(page);
        sheet.show();
        change(sheet);
        EXPECT_TRUE(sheet.apply());
    }

    static CSourceEditCtrlBase& editor() { return *GetActiveEditor(); }
    static void show(const std::string& name) { ASSERT_TRUE(app().documents.OpenDocumentByPath(name)); }
    static void insert(int line, std::string_view text) {
        editor().edit([&] { editor().InsertText(editor().PositionFromLine(line), text); });
    }
    // "main.kbs:7"
    static std::string place() {
        const CVexaDocument* document = app().documents.GetActiveDocument();
        if (!document) return "";
        return text::format("%s:%d", fileNameOf(document->item()),
                            GetActiveEditor() ? editor().GetCurrentLine() + 1 : 0);
    }

    static QTreeWidget& treeOf(Command pane) {
        app().frame().pane(pane).ShowPane(true);
        return *app().frame().pane(pane).findChild<QTreeWidget*>();
    }
    // "Project/Procedures/put", from the root on, by the beginnings of the captions.
    static QTreeWidgetItem& rowOf(QTreeWidget& tree, const QString& path) {
        QTreeWidgetItem* row = tree.topLevelItem(0);
        for (const QString& caption : path.split('/', Qt::SkipEmptyParts)) {
            int index = 0;
            while (index < row->childCount() && !row->child(index)->text(0).startsWith(caption))
                ++index;
            if (!(row = row->child(index))) throw std::runtime_error("no row " + path.toStdString());
        }
        return *row;
    }
    static std::string captionsBelow(const QTreeWidgetItem& parent) {
        QStringList captions;
        for (int index = 0; index < parent.childCount(); ++index)
            captions << parent.child(index)->text(0);
        return fromQt(captions.join('|'));
    }
    static std::string noteOf(const QTreeWidgetItem& row) {
        return fromQt(row.data(0, Qt::AccessibleDescriptionRole).toString());
    }
    static QPoint pointOf(QTreeWidgetItem& row) {
        row.treeWidget()->scrollToItem(&row);
        const QRect area = row.treeWidget()->visualItemRect(&row);
        return {area.left() + 30, area.center().y()};
    }
    static void clickOn(QTreeWidgetItem& row, Qt::KeyboardModifiers modifiers = {}) {
        QTest::mouseClick(row.treeWidget()->viewport(), Qt::LeftButton, modifiers, pointOf(row));
    }
    static void doubleClickOn(QTreeWidgetItem& row) {
        clickOn(row);
        QTest::mouseDClick(row.treeWidget()->viewport(), Qt::LeftButton, {}, pointOf(row));
    }
    static bool runOn(QTreeWidgetItem& row, Command command) {
        clickOn(row);
        return app().commands.run(command, row.treeWidget());
    }
    // "Go to Definition|(Add to Watch)||*Sort by Name": disabled, a separator, checked.
    static std::string menuOf(QTreeWidgetItem& row) {
        clickOn(row);
        QContextMenuEvent request(QContextMenuEvent::Mouse, pointOf(row), QPoint());
        QApplication::sendEvent(row.treeWidget()->viewport(), &request);
        QWidget* menu = QApplication::activePopupWidget();
        QStringList entries;
        for (const QAction* entry : menu->actions())
            entries << QString(entry->isChecked()   ? "*%1"
                               : entry->isEnabled() ? "%1"
                                                    : "(%1)")
                           .arg(entry->text().section('\t', 0, 0).remove('&'));
        menu->close();
        return fromQt(entries.join('|'));
    }

    Watches watches;
    Ide ide{{installProject, installEditor, installPanes}};
    std::string folder;
};

}
