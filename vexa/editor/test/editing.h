#pragma once
// An IDE with a project and its editors. In the texts of tests "|" is the caret, and "^" the other end of a selection.

#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/room.h"
#include "vexa/editor/views/active_editor.h"
#include "vexa/project/room.h"
#include "vexa/testing/ide.h"

#include <QMenu>
#include <gmock/gmock.h>

namespace vexa {

class Editing : public testing::Test {
protected:
    using Editor = CSourceEditCtrlBase;

    // The first file becomes the active one.
    void open(const std::vector<std::pair<std::string, std::string>>& files, const std::string& address = {}) {
        ASSERT_TRUE(ide.open(ide.newProject(files, address)));
        show(files.front().first);
        app().frame().activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&app().frame()));
    }
    static void show(const std::string& name) { ASSERT_TRUE(app().documents.OpenDocumentByPath(name)); }
    static CVexaDocument& document() { return *app().documents.GetActiveDocument(); }
    static Editor& editor() { return *GetActiveEditor(); }
    std::string pathOf(const std::string& name) const { return ide.home / ("demo/" + name); }

    static void set(std::string text) {
        const size_t anchor = text.find('^');
        if (anchor != text.npos) text.erase(anchor, 1);
        const size_t caret = std::min(text.find('|'), text.size());
        editor().load(text.erase(caret, 1));
        editor().SetSel(int(std::min(anchor, caret)), int(caret));
    }
    static std::string shown() {
        std::string text = editor().GetText().insert(size_t(editor().selection().end), "|");
        return editor().hasSelection() ? text.insert(size_t(editor().selection().start), "^") : text;
    }

    // "\b" is Backspace, "\x7F" Delete, "\x02" Left, "\x06" Right and "\x0E" Down.
    static void type(std::string_view keys) {
        static const std::map<char, Qt::Key> special{
            {'\n', Qt::Key_Return},  {'\b', Qt::Key_Backspace}, {'\x7F', Qt::Key_Delete}, {'\x02', Qt::Key_Left},
            {'\x06', Qt::Key_Right}, {'\x0E', Qt::Key_Down},    {'\t', Qt::Key_Tab}};
        for (const char key : keys)
            special.contains(key) ? QTest::keyClick(&editor(), special.at(key)) : QTest::keyClick(&editor(), key);
    }
    static void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) { QTest::keyClick(&editor(), key, modifiers); }

    // In the one that is open.
    static void chooseInMenu(const QString& entry) {
        auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu);
        for (QAction* action : menu->actions())
            if (action->text().remove('&').section('\t', 0, 0) == entry) menu->setActiveAction(action);
        QTest::keyClick(menu, Qt::Key_Return);
    }

    static std::string lines(int count, std::string_view format = "' line %d\n") {
        std::string all;
        for (int line = 1; line <= count; ++line)
            all += text::format(format, line);
        return all;
    }

    Ide ide{{installProject, installEditor}};
};

}
