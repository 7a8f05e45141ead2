#pragma once
// Reads lists and tips off the screen, and moves the mouse over the text.

#include "vexa/editor/test/editing.h"

#include <QListView>

namespace vexa {

class Assisting : public Editing {
protected:
    Assisting() { app().browser->put_ParseDelay(EKvParse_Module, 100); }

    static QWidget* window(const QString& name) {
        for (QWidget* widget : QApplication::topLevelWidgets())
            if (widget->isVisible() && widget->accessibleName() == name) return widget;
        return nullptr;
    }
    static QListView* list() { return static_cast<QListView*>(window("Completions")); }

    // "channel [play]": the selected one in brackets.
    static std::string listed(int most = 1000) {
        QStringList names;
        for (int row = 0; list() && row < std::min(most, list()->model()->rowCount()); ++row) {
            const QModelIndex index = list()->model()->index(row, 0);
            names << QString(list()->selectionModel()->isSelected(index) ? "[%1]" : "%1").arg(index.data().toString());
        }
        return names.join(' ').toStdString();
    }
    static std::string awaitList(int most = 1000) { return eventually(list) ? listed(most) : "no list"; }

    static std::string tip() { return window("Tip") ? window("Tip")->accessibleDescription().toStdString() : ""; }
    static std::string awaitTip() {
        eventually([] { return !tip().empty(); });
        return tip();
    }

    // Until a parse of everything, which begins long after the questions that are open, has ended.
    static void awaitAnswers() {
        QApplication::processEvents();
        Listening listening;
        bool isAnswered = false;
        app().browser.parseComplete.listen(listening, [&] { isAnswered = true; });
        app().browser->InvalidateAllFiles();
        eventually([&] { return isAnswered; });
        QApplication::processEvents();
    }

    // Inside the first word of the text's first occurrence.
    static int positionOf(std::string_view text) { return int(editor().textView().find(text)) + 1; }
    static QPoint pointOf(std::string_view text) { return editor().PointFromPosition(positionOf(text)) + QPoint(1, 4); }
    static void hover(std::string_view text, Qt::KeyboardModifiers modifiers = {}) {
        QApplication::processEvents();
        if (!editor().viewport()->rect().contains(pointOf(text)))
            editor().CentreLine(editor().LineFromPosition(positionOf(text)));
        moveMouse(*editor().viewport(), pointOf(text), modifiers);
    }
    static void moveMouse(QWidget& widget, QPoint point, Qt::KeyboardModifiers modifiers = {}) {
        QMouseEvent move(QEvent::MouseMove, point, widget.mapToGlobal(point), Qt::NoButton, Qt::NoButton, modifiers);
        QApplication::sendEvent(&widget, &move);
    }
    static void turnWheelDown(QPoint point) {
        QWheelEvent notch(point, editor().viewport()->mapToGlobal(point), {}, {0, -120}, {}, {}, Qt::NoScrollPhase,
                          false);
        QApplication::sendEvent(editor().viewport(), &notch);
    }
    static std::string tipOver(std::string_view text) {
        hover(text);
        return awaitTip();
    }
};

}
