#include "vexa/shell/application.h"

#include "common/look/message_boxes.h"
#include "common/look/password_dialog.h"
#include "common/look/qt_text.h"
#include "vexa/shell/widgets/type_ahead.h"

#include <QMessageBox>

namespace vexa {

namespace {

const QString caption = "VEXA";

QMessageBox::StandardButton put(std::string_view question, QMessageBox::StandardButtons buttons,
                                const QString& title = caption, QMessageBox::Icon icon = QMessageBox::Question) {
    QMessageBox box(icon, title, toQt(question), buttons, look::frontWindow());
    box.setTextFormat(Qt::PlainText);
    if (buttons == (QMessageBox::Yes | QMessageBox::No)) box.setDefaultButton(QMessageBox::No);
    return QMessageBox::StandardButton(box.exec());
}

class UserAtTheWindows : public User {
    void tell(std::string_view message, Sign sign) override {
        constexpr look::Sign signs[] = {look::Sign::warning, look::Sign::information, look::Sign::error};
        look::tell(signs[int(sign)], caption, toQt(message).trimmed());
    }
    bool ask(std::string_view question, Buttons buttons) override {
        if (buttons == Buttons::yesNo) return put(question, QMessageBox::Yes | QMessageBox::No) == QMessageBox::Yes;
        return put(question, QMessageBox::Ok | QMessageBox::Cancel) == QMessageBox::Ok;
    }
    std::optional<bool> askOrCancel(std::string_view question) override {
        const auto answer = put(question, QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel);
        return answer == QMessageBox::Cancel ? std::nullopt : std::optional(answer == QMessageBox::Yes);
    }
    void tellUnder(std::string_view title, std::string_view warning) override {
        look::tell(look::Sign::warning, toQt(title), toQt(warning));
    }
    bool askUnder(std::string_view title, std::string_view question, bool isWarning) override {
        const auto icon = isWarning ? QMessageBox::Warning : QMessageBox::Question;
        return put(question, QMessageBox::Ok | QMessageBox::Cancel, toQt(title), icon) == QMessageBox::Ok;
    }
    bool askForTrust(std::string_view question, std::string_view subject) override {
        TypeAhead keys;
        const bool isTrusted = look::trusts(caption, toQt(question), toQt(subject));
        keys.giveBack();
        return isTrusted;
    }
    std::optional<Password> askPassword(std::string_view lastOne) override {
        CPasswordDlg dialog(lastOne, true);
        if (dialog.exec() != QDialog::Accepted) return std::nullopt;
        return Password{dialog.password(), dialog.shallSave()};
    }
};

}

User& userAtTheWindows() {
    static UserAtTheWindows user;
    return user;
}

}
