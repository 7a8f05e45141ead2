#pragma once
// The debugger's lists as the user reads and clicks them.

#include "common/look/look.h"
#include "common/look/qt_text.h"
#include "vexa/testing/demo.h"

#include <QLineEdit>
#include <QTreeView>

namespace vexa {

// A row is named by its first cells: "path/path(1)/x".
inline QModelIndex rowAt(const QAbstractItemModel& rows, const QString& path) {
    QModelIndex row;
    for (const QString& name : path.split('/')) {
        row = rows.match(rows.index(0, 0, row), Qt::DisplayRole, name, 1, Qt::MatchExactly).value(0);
        if (!row.isValid()) throw std::runtime_error("There is no row " + fromQt(path));
    }
    return row;
}

// "n|BASIC|integer|42 (&h002a)", and " red", " grey", " yellow" or " blue" behind a row of that colour.
inline std::string rowText(const QModelIndex& row, int firstColumn = 0) {
    QStringList cells;
    for (int column = firstColumn; column < row.model()->columnCount(); ++column)
        cells << row.siblingAtColumn(column).data().toString();
    const auto has = [&](int role, QColor colour) { return row.data(role).value<QColor>() == colour; };
    return fromQt(cells.join('|')) + (has(Qt::ForegroundRole, Qt::red)                    ? " red"
                                      : has(Qt::ForegroundRole, look::colours::quietText) ? " grey"
                                      : has(Qt::BackgroundRole, Qt::yellow)               ? " yellow"
                                      : has(Qt::BackgroundRole, QColor(153, 204, 255))    ? " blue"
                                                                                          : "");
}

inline std::vector<std::string> rowTexts(const QAbstractItemModel& rows, const QModelIndex& parent = {}) {
    std::vector<std::string> texts;
    for (int row = 0; row < rows.rowCount(parent); ++row)
        texts.push_back(rowText(rows.index(row, 0, parent)));
    return texts;
}

// Whatever is asked of it brings its pane to the front.
struct ShownList {
    QTreeView& view() const {
        CVexaDockablePane& shown = app().frame().pane(pane);
        shown.ShowPane(true, true);
        QApplication::processEvents();
        if (isDebugging(app().session.state())) awaitReads();
        return *static_cast<QTreeView*>(shown.content());
    }

    // Opens the rows above it.
    QModelIndex row(const QString& path) const {
        if (path.contains('/')) view().expand(row(path.section('/', 0, -2)));
        return rowAt(*view().model(), path);
    }
    std::vector<std::string> rows() const { return rowTexts(*view().model()); }
    std::string text(const QString& path) const { return rowText(row(path)); }
    std::string value(const QString& path) const { return rowText(row(path), view().model()->columnCount() - 1); }

    QPoint pointOf(const QString& path, int column = 0) const {
        const QModelIndex cell = row(path).siblingAtColumn(column);
        view().scrollTo(cell);
        return view().visualRect(cell).center();
    }
    void doubleClick(const QString& path, int column = 0) const {
        const QPoint point = pointOf(path, column);
        QTest::mouseDClick(view().viewport(), Qt::LeftButton, {}, point);
    }
    void press(const QString& path, Qt::Key key) const {
        view().setCurrentIndex(row(path));
        QTest::keyClick(&view(), key);
    }

    const Command pane;
};

inline constexpr ShownList watches{Command::watchPane}, locals{Command::localsPane}, calls{Command::callStackPane},
    breakpoints{Command::breakpointsPane}, registers{Command::registersPane}, disassembly{Command::disassemblyPane};

// Types a new value for a row, or says OK to the present one. Gives the text that the dialog began with.
inline QString modify(DialogAnswers& dialogs, const ShownList& list, const QString& path,
                      const std::optional<QString>& text) {
    QString present;
    dialogs.expect("Modify Value", [&](QWidget& dialog) {
        auto& edit = widgetNamed<QLineEdit>(dialog, "New value:");
        present = edit.text();
        if (text) edit.setText(*text);
        click(dialog, "OK");
    });
    list.doubleClick(path, list.view().model()->columnCount() - 1);
    awaitReads();
    return present;
}

}
