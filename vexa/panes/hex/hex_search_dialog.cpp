#include "vexa/panes/hex/hex_search_dialog.h"

#include "vexa/shell/application.h"

#include <QApplication>
#include <QBoxLayout>
#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>

namespace vexa {

void findAgain(CHexEditCtrl& target, bool forwards) {
    if (!target.with(std::mem_fn(forwards ? &HexBuffer::FindNext : &HexBuffer::FindPrevious)))
        app().user.tell("Can't find the pattern",
                        QApplication::activeModalWidget() ? User::Sign::warning : User::Sign::error);
}

CHexFindDlg::CHexFindDlg(CHexEditCtrl& target, const QString& title)
    : QDialog(target.window()), target_(target), fields_(new QVBoxLayout), buttons_(new QVBoxLayout),
      matchCase_(new QCheckBox("Match case")), up_(new QRadioButton("Up")) {
    setWindowTitle(title);
    connect(&target, &QObject::destroyed, this, &QDialog::reject);
    auto* direction = new QGroupBox("Direction");
    auto* down = new QRadioButton("Down");
    down->setChecked(true);
    (new QHBoxLayout(direction))->addWidget(up_);
    direction->layout()->addWidget(down);

    auto* grid = new QGridLayout(this);
    grid->setContentsMargins(16, 16, 16, 16);
    grid->setSpacing(8);
    grid->addLayout(fields_, 0, 0, 1, 2);
    grid->addLayout(buttons_, 0, 2, 2, 1, Qt::AlignTop);
    pattern_ = addField("Find what:");
    grid->addWidget(matchCase_, 1, 0, Qt::AlignBottom);
    grid->addWidget(direction, 1, 1);
    addButton("Cancel", [this] { reject(); });
    addButton("Find Next", [this] { findNext(); });
    static_cast<QPushButton*>(buttons_->itemAt(0)->widget())->setDefault(true);

    const std::span<const uint8_t> selected = target.buffer().selectedBytes();
    pattern_->SetData({selected.begin(), selected.end()});
    pattern_->SelectAll();
    pattern_->setFocus();
}

// Beside the bytes, where it hides no match.
void CHexFindDlg::showEvent(QShowEvent* event) {
    if (!event->spontaneous()) move(target_.mapToGlobal(QPoint(target_.width() - width(), 0)));
    QDialog::showEvent(event);
}

CHexEditCtrl* CHexFindDlg::addField(const QString& caption) {
    auto* field = new CHexEditCtrl;
    field->setAccessibleName(caption);
    auto* label = new QLabel(caption);
    label->setBuddy(field);
    fields_->addWidget(label);
    fields_->addWidget(field);
    return field;
}

// Above "Cancel".
void CHexFindDlg::addButton(const QString& text, std::function<void()> action) {
    auto* button = new QPushButton(text);
    connect(button, &QPushButton::clicked, this, [action] { app().attempt(action); });
    buttons_->insertWidget(std::max(0, buttons_->count() - 1), button);
}

void CHexFindDlg::takePattern() {
    target_.with(
        [this](HexBuffer& buffer) { buffer.SetFindPattern(pattern_->buffer().bytes(), matchCase_->isChecked()); });
}

bool CHexFindDlg::isUpwards() const { return up_->isChecked(); }

void CHexFindDlg::findNext() {
    takePattern();
    findAgain(target_, !isUpwards());
}

CHexReplaceDlg::CHexReplaceDlg(CHexEditCtrl& target) : CHexFindDlg(target, "Replace HEX data") {
    CHexEditCtrl* replacement = addField("Replace with:");
    setTabOrder(focusWidget(), replacement);
    addButton("Replace", [this, replacement] {
        takePattern();
        const int64_t start = target_.buffer().selection().start;
        if (target_.buffer().isPatternSelected()) {
            if (!target_.ReplaceSelection(replacement->buffer().bytes())) return;
            // Upwards the search goes on before what was put in, which may hold the pattern.
            if (isUpwards()) target_.with([=](HexBuffer& buffer) { buffer.SetCaret({start, HexBuffer::onCharacter}); });
        }
        findNext();
    });
}

}
