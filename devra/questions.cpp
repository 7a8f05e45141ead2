#include "devra/questions.h"

#include "common/look/message_boxes.h"
#include "common/look/password_dialog.h"
#include "common/look/qt_text.h"
#include "devra/progress_dialogs.h"
#include "system/path.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>

namespace {

class CInputDlg : public look::FormDialog {
public:
    CInputDlg(std::string_view title, std::string_view label, std::string_view text)
        : FormDialog(toQt(title)), field_(addTextField(toQt(label), toQt(text))) {}

    std::string answer() const { return fromQt(field_->text()); }

private:
    QLineEdit* field_;
};

class CSetPasswordDlg : public look::FormDialog {
public:
    CSetPasswordDlg(std::string_view oldPassword, std::string_view newPassword) : FormDialog("Change Device Password") {
        old_ = addTextField("Old password:", toQt(oldPassword));
        new_ = addTextField("New password:", toQt(newPassword));
        retyped_ = addTextField("Re-type new password:", toQt(newPassword));
        addShowBox("Show passwords", {old_, new_, retyped_});
        save_ = addCheckBox("Save password for this Device", false);
    }

    PasswordChange answer() const { return {fromQt(old_->text()), fromQt(new_->text()), save_->isChecked()}; }

private:
    void accept() override {
        if (new_->text() == retyped_->text()) return FormDialog::accept();
        look::tell(look::Sign::error, "Set Password", "Password and re-typed password do not match");
        retyped_->setFocus(Qt::TabFocusReason);
    }

    QLineEdit* old_;
    QLineEdit* new_;
    QLineEdit* retyped_;
    QCheckBox* save_;
};

class CSelectPortDlg : public look::FormDialog {
public:
    CSelectPortDlg(std::vector<SerialPort> ports, std::string_view lastPort)
        : FormDialog("Select Serial Port"), ports_(std::move(ports)), choice_(new QComboBox) {
        int chosen = lastPort.empty() ? 0 : -1;
        for (const SerialPort& port : ports_) {
            if (text::sameName(port.name, lastPort)) chosen = choice_->count();
            choice_->addItem(toQt(port.friendlyName));
        }
        choice_->setCurrentIndex(chosen);
        if (ports_.empty()) choice_->setPlaceholderText("No serial ports were found");
        add("Port Name", choice_);
    }

    std::string answer() const { return ports_.at(size_t(choice_->currentIndex())).name; }

private:
    void accept() override {
        if (choice_->currentIndex() >= 0) FormDialog::accept();
    }

    const std::vector<SerialPort> ports_;
    QComboBox* choice_;
};

template <class Dialog> auto answerTo(Dialog dialog) {
    return dialog.exec() ? std::optional(dialog.answer()) : std::nullopt;
}

}

std::optional<std::string> DialogQuestions::askText(std::string_view title, std::string_view label,
                                                    std::string_view text) {
    return answerTo(CInputDlg(title, label, text));
}

std::optional<PasswordAnswer> DialogQuestions::askPassword(std::string_view password) {
    CPasswordDlg dialog(password, false);
    if (!dialog.exec()) return std::nullopt;
    return PasswordAnswer{dialog.password(), dialog.shallSave()};
}

std::optional<PasswordChange> DialogQuestions::askNewPassword(std::string_view oldPassword,
                                                              std::string_view newPassword) {
    return answerTo(CSetPasswordDlg(oldPassword, newPassword));
}

std::optional<std::string> DialogQuestions::askFile(const FileKind& kind, std::string_view lastPath) {
    QFileDialog dialog(look::frontWindow(), toQt(kind.title), toQt(path::folderOf(lastPath)));
    dialog.setFileMode(QFileDialog::ExistingFile);
    dialog.setNameFilters({toQt(kind.filter), "All Files (*)"}); // "*.*" would hide names without a dot
    dialog.setDefaultSuffix(toQt(kind.extension));
    dialog.selectFile(toQt(path::fileNameOf(lastPath)));
    if (!dialog.exec()) return std::nullopt;
    return fromQt(dialog.selectedFiles().value(0));
}

std::optional<std::string> DialogQuestions::askPort(std::string_view lastPort) {
    return answerTo(CSelectPortDlg(equipment_.serialPorts(), lastPort));
}

bool DialogQuestions::confirm(std::string_view caption, std::string_view warning) {
    return look::confirm(look::Sign::warning, toQt(caption), toQt(warning));
}

void DialogQuestions::tell(std::string_view text) { look::tell(look::Sign::none, {}, toQt(text)); }

void DialogQuestions::tellError(std::string_view caption, std::string_view text) {
    look::tell(look::Sign::error, toQt(caption), toQt(text));
}

void DialogQuestions::wait(std::string_view text, std::chrono::milliseconds delay) {
    CDelayDlg(toQt(text), delay).exec();
}
