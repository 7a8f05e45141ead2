#include "vexa/shell/preferences/page.h"

#include <QCheckBox>
#include <QFormLayout>

namespace vexa {

QFormLayout& CPreferencesPageBase::form() {
    if (!layout()) (new QFormLayout(this))->setVerticalSpacing(8);
    return *static_cast<QFormLayout*>(layout());
}

QCheckBox* CPreferencesPageBase::addCheckBox(const QString& text, bool isChecked) {
    auto* box = new QCheckBox(text);
    box->setChecked(isChecked);
    addRow(box);
    return box;
}

void CPreferencesPageBase::addRow(const QString& caption, QWidget* field) {
    (field->focusProxy() ? field->focusProxy() : field)->setAccessibleName(caption);
    form().addRow(caption, field);
}

void CPreferencesPageBase::addRow(QWidget* control) { form().addRow(control); }

std::optional<int> numberIn(const QString& text, int least, int most) {
    bool isNumber = false;
    const int number = text.toInt(&isNumber);
    return isNumber && number >= least && number <= most ? std::optional(number) : std::nullopt;
}

}
