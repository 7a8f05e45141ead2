#include "common/look/message_boxes.h"

#include "common/look/qt_text.h"

#include <QApplication>
#include <QMessageBox>

namespace look {
namespace {

QMessageBox::Icon iconOf(Sign sign) {
    switch (sign) {
    case Sign::information: return QMessageBox::Information;
    case Sign::question: return QMessageBox::Question;
    case Sign::warning: return QMessageBox::Warning;
    case Sign::error: return QMessageBox::Critical;
    default: return QMessageBox::NoIcon;
    }
}

int show(Sign sign, const QString& caption, const QString& text, QMessageBox::StandardButtons buttons,
         QMessageBox::StandardButton preferred = QMessageBox::NoButton) {
    QMessageBox box(iconOf(sign), caption, text, buttons, frontWindow());
    box.setTextFormat(Qt::PlainText);
    box.setDefaultButton(preferred);
    return box.exec();
}

// Blanks would fill lines, and marks of direction turn the text round.
QString inOneLine(const QString& foreign) {
    constexpr int longest = 100;
    QString line = foreign.simplified();
    for (QChar& character : line)
        if (!character.isPrint()) character = QChar::ReplacementCharacter;
    if (line.size() > longest) line.replace(longest / 2, line.size() - longest, " … ");
    return line;
}

}

QWidget* frontWindow() {
    if (QWidget* modal = QApplication::activeModalWidget()) return modal;
    QWidget* active = QApplication::activeWindow();
    if (active && active->windowType() != Qt::Popup) return active; // a menu is deleted when it closes
    // None is active between two messages in a row, nor while the user is at another program.
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->inherits("QMainWindow")) return window;
    return nullptr;
}

void tell(Sign sign, const QString& caption, const QString& text) { show(sign, caption, text, QMessageBox::Ok); }

bool confirm(Sign sign, const QString& caption, const QString& text) {
    return show(sign, caption, text, QMessageBox::Yes | QMessageBox::No) == QMessageBox::Yes;
}

bool trusts(const QString& caption, const QString& question, const QString& subject) {
    const QString text = question + "\n" + inOneLine(subject);
    return show(Sign::warning, caption, text, QMessageBox::Yes | QMessageBox::No, QMessageBox::No) == QMessageBox::Yes;
}

bool attempt(const std::function<void()>& command) {
    try {
        command();
        return true;
    } catch (const std::exception& error) {
        tell(Sign::error, "Error", toQt(error.what()));
        return false;
    }
}

}
