#include "common/look/form_dialog.h"

#include "common/look/message_boxes.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace look {
namespace {

constexpr int longestText = 259;
constexpr int narrowestForm = 44; // in letters

}

FormDialog::FormDialog(const QString& title) : QDialog(frontWindow()), fields_(new QVBoxLayout) {
    setWindowTitle(title);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    buttons_ = buttons;

    auto* layout = new QVBoxLayout(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->setContentsMargins(16, 16, 16, 16);
    layout->setSpacing(16);
    layout->addStrut(narrowestForm * fontMetrics().horizontalAdvance('x'));
    layout->addLayout(fields_);
    layout->addWidget(buttons);
    fields_->setSpacing(8);
}

void FormDialog::nameAcceptButton(const QString& text) { buttons_->button(QDialogButtonBox::Ok)->setText(text); }

void FormDialog::add(QWidget* widget) { fields_->addWidget(widget); }

void FormDialog::add(const QString& caption, QWidget* field) {
    auto* label = new QLabel(caption);
    label->setBuddy(field);
    field->setAccessibleName(caption);
    auto* pair = new QVBoxLayout;
    pair->setSpacing(4);
    fields_->addLayout(pair);
    pair->addWidget(label);
    pair->addWidget(field);
}

QLineEdit* FormDialog::addTextField(const QString& caption, const QString& text) {
    auto* field = new QLineEdit(text);
    field->setMaxLength(longestText);
    if (fields_->isEmpty()) field->selectAll();
    add(caption, field);
    return field;
}

QCheckBox* FormDialog::addCheckBox(const QString& text, bool isChecked) {
    auto* box = new QCheckBox(text);
    box->setChecked(isChecked);
    add(box);
    return box;
}

void FormDialog::addShowBox(const QString& text, const QList<QLineEdit*>& passwords) {
    auto show = [passwords](bool isShown) {
        for (QLineEdit* field : passwords)
            field->setEchoMode(isShown ? QLineEdit::Normal : QLineEdit::Password);
    };
    connect(addCheckBox(text, false), &QCheckBox::toggled, this, show);
    show(false);
}

// The buttons were made first, and would have the focus.
void FormDialog::showEvent(QShowEvent* event) {
    QDialog::showEvent(event);
    for (QWidget* widget = nextInFocusChain(); widget != this; widget = widget->nextInFocusChain())
        if (widget->focusPolicy() & Qt::TabFocus && widget->isEnabled() && !buttons_->isAncestorOf(widget))
            return widget->setFocus();
}

}
