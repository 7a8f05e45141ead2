#pragma once
// A small modal dialog: captioned fields one below the other, then OK and Cancel.

#include <QDialog>

class QCheckBox;
class QDialogButtonBox;
class QLineEdit;
class QVBoxLayout;

namespace look {

class FormDialog : public QDialog {
protected:
    explicit FormDialog(const QString& title); // over the window that is in front

    void nameAcceptButton(const QString& text); // in place of "OK"
    void add(QWidget* widget);
    void add(const QString& caption, QWidget* field);
    QLineEdit* addTextField(const QString& caption, const QString& text); // the first one starts selected
    QCheckBox* addCheckBox(const QString& text, bool isChecked);
    // Masks the fields for as long as the box is not ticked.
    void addShowBox(const QString& text, const QList<QLineEdit*>& passwords);

    void showEvent(QShowEvent* event) override;

private:
    QVBoxLayout* fields_;
    QDialogButtonBox* buttons_;
};

}
