#pragma once
// What the dialogs of this room have in common.

#include "common/look/form_dialog.h"

#include <functional>

class QGridLayout;
class QLabel;
class QPushButton;

namespace vexa {

class ProjectDialog : public look::FormDialog {
public:
    bool run() { return exec() == Accepted; }

protected:
    using FormDialog::FormDialog;

    // On OK. False keeps the dialog open.
    virtual bool takeInput() { return true; }
    static bool refuse(QWidget* field); // gives it the focus

    // Captions stand to the left of their fields, and a button to the right. A caption may have a link in it.
    QLabel* addRow(const QString& caption, QWidget* field, QPushButton* button = nullptr);
    void addNote(QLabel* note); // below the last row's field
    QPushButton* newButton(const QString& text, std::function<void()> click);
    QPushButton& okButton() const;
    int letters(int count) const; // as a width

    QWidget* firstFocus = nullptr;

    void showEvent(QShowEvent* event) override;

private:
    void accept() final;

    QGridLayout* rows_ = nullptr;
};

void showAsReadOnly(QWidget& field);

// 'Caption (<a href="#">?</a>):'
QString withLink(const QString& before, const QString& link, const QString& after);

}
