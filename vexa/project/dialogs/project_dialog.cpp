#include "vexa/project/dialogs/project_dialog.h"

#include "common/look/alt_keys.h"
#include "common/look/look.h"
#include "vexa/shell/application.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QRegularExpression>

namespace vexa {

void ProjectDialog::accept() {
    app().attempt([this] {
        if (takeInput()) QDialog::accept();
    });
}

bool ProjectDialog::refuse(QWidget* field) {
    field->setFocus();
    return false;
}

QLabel* ProjectDialog::addRow(const QString& caption, QWidget* field, QPushButton* button) {
    if (!rows_) {
        auto* panel = new QWidget;
        rows_ = new QGridLayout(panel);
        rows_->setContentsMargins({});
        rows_->setHorizontalSpacing(10);
        rows_->setVerticalSpacing(8);
        rows_->setColumnMinimumWidth(1, letters(52));
        rows_->setColumnStretch(1, 1);
        add(panel);
    }
    const int row = rows_->rowCount();
    const bool isTall = field->sizePolicy().verticalPolicy() == QSizePolicy::Expanding;
    auto* label = new QLabel(caption);
    label->setBuddy(field);
    field->setAccessibleName(QString(caption).remove(QRegularExpression(" ?\\(<.*>\\)")));
    rows_->addWidget(label, row, 0, isTall ? Qt::AlignTop : Qt::Alignment());
    rows_->addWidget(field, row, 1, 1, button ? 1 : 2);
    if (button) rows_->addWidget(button, row, 2);
    return label;
}

void ProjectDialog::addNote(QLabel* note) { rows_->addWidget(note, rows_->rowCount(), 1); }

QPushButton* ProjectDialog::newButton(const QString& text, std::function<void()> click) {
    auto* button = new QPushButton(text);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, [click] { app().attempt(click); });
    return button;
}

QPushButton& ProjectDialog::okButton() const { return *findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok); }

int ProjectDialog::letters(int count) const { return count * fontMetrics().horizontalAdvance('x'); }

void ProjectDialog::showEvent(QShowEvent* event) {
    FormDialog::showEvent(event);
    look::giveAltKeys(*this);
    if (firstFocus) firstFocus->setFocus();
}

void showAsReadOnly(QWidget& field) {
    QPalette colours;
    colours.setColor(QPalette::Base, look::colours::window);
    field.setPalette(colours);
}

QString withLink(const QString& before, const QString& link, const QString& after) {
    return before + " (<a href=\"#\">" + link + "</a>)" + after;
}

}
