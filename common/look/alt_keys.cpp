#include "common/look/alt_keys.h"

#include <QAbstractButton>
#include <QLabel>
#include <QRegularExpression>

namespace look {
namespace {

QString textOf(const QWidget* control) { return control->property("text").toString(); }

bool canHaveAltKey(const QWidget* control) {
    const auto* label = qobject_cast<const QLabel*>(control);
    if (label) return label->buddy() && !label->text().contains('<');
    return qobject_cast<const QAbstractButton*>(control) && textOf(control) != "OK" && textOf(control) != "Cancel";
}

void underline(QWidget& control, const QRegularExpression& candidates, QString& taken) {
    QString text = textOf(&control);
    for (const QRegularExpressionMatch& letter : candidates.globalMatch(text)) {
        if (taken.contains(letter.captured(), Qt::CaseInsensitive)) continue;
        taken += letter.captured();
        control.setProperty("text", text.insert(letter.capturedStart(), '&'));
        return;
    }
}

}

void giveAltKeys(QWidget& window) {
    QList<QWidget*> controls = window.findChildren<QWidget*>();
    controls.removeIf(
        [&](const QWidget* control) { return !control->isVisibleTo(&window) || !canHaveAltKey(control); });
    QString taken;
    for (const QWidget* control : controls)
        taken += textOf(control).section('&', 1).left(1);
    for (const char* candidates : {"^[A-Za-z]", "\\b[A-Za-z]", "[A-Za-z]"})
        for (QWidget* control : controls)
            if (!textOf(control).contains('&')) underline(*control, QRegularExpression(candidates), taken);
}

}
