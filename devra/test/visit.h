#pragma once
// The explorer as a user meets it, with the real device objects, in a network and with settings of its own.

#include "common/look/qt_text.h"
#include "devra/browse_dialog.h"
#include "testing/devices/simulator_process.h"
#include "testing/files/temporary_folder.h"
#include "testing/windows/widgets.h"

#include <QHeaderView>
#include <QLineEdit>
#include <QMenu>
#include <QToolTip>
#include <QTreeWidget>
#include <gmock/gmock.h>

class Visit : public testing::Test, private QObject {
protected:
    void SetUp() override {
        if (!hasOwnNetwork()) GTEST_SKIP() << "needs the right to make networks";
        settings::useFolder(folder / "settings");
        stored.set("refresh_delay", 0);
        qApp->installEventFilter(this);
    }

    // An explorer on a computer with these serial ports.
    void useExplorer(std::vector<SerialPort> ports = {}) {
        explorer = nullptr; // which stores its settings
        explorer = com::make<CDv170BrowseDlg>(Equipment{.serialPorts = [=] { return ports; }});
    }
    // Shows the explorer to a user who does this when the first refresh is over, and then presses Escape.
    LONG visit(const std::function<void()>& user) {
        if (!explorer) useExplorer();
        dialogs.expect("Device Explorer", [&](QWidget& shown) {
            window = &shown;
            await("Refresh complete.");
            user();
            if (window->isVisible()) QTest::keyClick(window, Qt::Key_Escape);
        });
        LONG result = 0;
        EXPECT_EQ(explorer->DoModal(&result), S_OK);
        return result;
    }

    QTreeWidget& list() const { return widgetNamed<QTreeWidget>(*window, "Devices"); }
    QString status() const { return widgetNamed<QLabel>(*window, "Status").text(); }
    void await(const QString& expected) const {
        if (!eventually([&] { return status() == expected && dialogs.areGiven(); }))
            throw std::runtime_error("the status stays \"" + fromQt(status()) + "\", not \"" + fromQt(expected) + "\"");
    }
    void refresh() const {
        click(*window, "Refresh");
        await("Refresh complete.");
    }

    // "running|0.1.2.3.4.5|127.0.0.1|<TEST-1.00.00>|app", with a "*" before it when it is selected
    std::vector<std::string> rows() const {
        std::vector<std::string> rows;
        for (int row = 0; row < list().topLevelItemCount(); ++row) {
            const QTreeWidgetItem& item = *list().topLevelItem(row);
            QStringList cells{item.data(pictureColumn, Qt::AccessibleTextRole).toString()};
            for (int column = macColumn; column < deviceColumnCount; ++column)
                cells << item.text(column);
            rows.push_back((item.isSelected() ? "*" : "") + fromQt(cells.join('|')));
        }
        return rows;
    }
    QPoint placeOf(int row) const { return list().visualItemRect(list().topLevelItem(row)).center(); }
    void clickRow(int row) const { QTest::mouseClick(list().viewport(), Qt::LeftButton, {}, placeOf(row)); }
    void selectAll() const { QTest::keyClick(&list(), Qt::Key_A, Qt::ControlModifier); }
    void clickHeader(int column) const {
        QHeaderView& header = *list().header();
        QTest::mouseClick(header.viewport(), Qt::LeftButton, {}, {header.sectionPosition(column) + 20, 8});
    }
    std::string tipOf(int row) const {
        QHelpEvent request(QEvent::ToolTip, placeOf(row), list().viewport()->mapToGlobal(placeOf(row)));
        QApplication::sendEvent(list().viewport(), &request);
        return fromQt(QToolTip::text());
    }

    QMenu& openUploadMenu() const {
        click(*window, "Upload...");
        return dynamic_cast<QMenu&>(*QApplication::activePopupWidget());
    }
    void chooseFile(const std::string& path) {
        QString title = path.ends_with(".kpc") ? "Browse for Norik Application" : "Browse for Kavor Firmware";
        dialogs.expect(title, [=](QWidget& dialog) {
            dialog.findChild<QLineEdit*>("fileNameEdit")->setText(toQt(path));
            click(dialog, "Open");
        });
    }
    // Returns at once: the dialogs that follow are expected afterwards.
    void upload(const QString& entry, const std::string& path) {
        chooseFile(path);
        QMenu& menu = openUploadMenu();
        for (QAction* action : menu.actions())
            if (action->text() == entry) {
                menu.setActiveAction(action);
                return QTest::keyClick(&menu, Qt::Key_Return);
            }
        throw std::runtime_error("the menu has no " + fromQt(entry));
    }
    std::string fileOf(const std::string& name, size_t size) const {
        files::replace(folder / name, std::string(size, 'f'));
        return folder / name;
    }

    static void type(QWidget& dialog, const QString& field, const QString& text) {
        widgetNamed<QLineEdit>(dialog, field).setText(text);
    }
    void enterPassword(const QString& password) {
        dialogs.expect("Enter Device Password", [=](QWidget& dialog) {
            type(dialog, "Password:", password);
            click(dialog, "OK");
        });
    }
    void changeSettings(const DialogAnswers::Answer& change) {
        dialogs.expect("Settings", [&](QWidget& dialog) {
            change(dialog);
            click(dialog, "OK");
        });
        click(*window, "Settings...");
        await("Refresh complete.");
    }

    const TemporaryFolder folder;
    settings::Key stored{"Kavor/Dv170BrowseDlg"};
    DialogAnswers dialogs;
    Ref<IKvDialog> explorer;
    QWidget* window = nullptr;
    std::vector<std::string> shownDialogs; // their titles

private:
    bool eventFilter(QObject* object, QEvent* event) override {
        auto* dialog = qobject_cast<QDialog*>(object);
        if (!dialog || event->type() != QEvent::Show) return false;
        shownDialogs.push_back(fromQt(dialog->windowTitle()));
        return false;
    }
};
