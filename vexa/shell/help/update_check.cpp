#include "vexa/shell/help/update_check.h"

#include "common/look/opening.h"
#include "common/look/qt_text.h"
#include "vexa/core/version.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"
#include "vexa/shell/http.h"

#include <QDialog>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

namespace vexa {

namespace {

class CUpdateDlg : public QDialog {
public:
    explicit CUpdateDlg(QWidget* frame) : QDialog(frame) {
        setWindowTitle("VEXA");
        setObjectName("Updates");
        message_->setTextFormat(Qt::RichText);
        message_->setWordWrap(true);
        message_->setMinimumWidth(fontMetrics().averageCharWidth() * 48);
        connect(message_, &QLabel::linkActivated, this, [this] {
            if (const std::string page = webSetting("DownloadPage"); !page.empty()) look::openOutside(QUrl(toQt(page)));
            hide();
        });
        connect(button_, &QPushButton::clicked, this, &QDialog::hide);
        auto* column = new QVBoxLayout(this);
        column->setSpacing(12);
        column->addWidget(message_);
        column->addWidget(button_, 0, Qt::AlignRight);
    }

    void say(const QString& message, const char* button) {
        message_->setText(message);
        button_->setText(button);
    }

private:
    QLabel* message_ = new QLabel;
    QPushButton* button_ = new QPushButton;
};

class UpdateCheck : public QObject {
public:
    UpdateCheck() {
        hourly_.setSingleShot(true);
        hourly_.callOnTimeout([this] { StartUpdateCheck(); });
    }

    bool IsUpdateAvailable() const { return isAvailable_; }

    void StartUpdateCheck() {
        if (std::exchange(isRunning_, true)) return;
        hourly_.stop();
        const std::string address = webSetting("VersionFile");
        if (address.empty()) return OnUpdateCheckResult(std::nullopt);
        HttpGetToString(address, *this, [this](const auto& version) { OnUpdateCheckResult(version); });
    }

    void showDialog() {
        if (!isAvailable_) dialog_->say("Checking for updates...", "Cancel");
        dialog_->show();
        dialog_->activateWindow();
        if (!isAvailable_) StartUpdateCheck();
    }

private:
    void OnUpdateCheckResult(std::optional<std::string> version) {
        constexpr size_t longest = 40;
        if (version && version->size() > longest) version.reset(); // a page that somebody has put in its place
        isRunning_ = false;
        isAvailable_ = version && int32_t(packVersion(ParseVersionTriple(*version))) > int32_t(ownVersion);
        if (isAvailable_)
            dialog_->say("A new version of VEXA is available (" + toQt(*version).toHtmlEscaped() +
                             ").<br>You can download it <a href='download'>here</a>.",
                         "OK");
        else
            dialog_->say(version ? "VEXA is up to date." : "Could not check for updates.", "OK");
        app().updateChecked(isAvailable_);
        hourly_.start(std::chrono::hours(1));
    }

    CUpdateDlg* const dialog_ = new CUpdateDlg(&app().frame());
    QTimer hourly_;
    bool isRunning_ = false, isAvailable_ = false;
};

}

void installUpdateCheck(CVEXAApp& application, bool checksAtOnce) {
    UpdateCheck& check = application.one<UpdateCheck>();
    application.commands.on(Command::checkForUpdates, [&check] { check.showDialog(); }).named([&check] {
        return check.IsUpdateAvailable() ? "New &Update Available..." : infoOf(Command::checkForUpdates).text;
    });
    if (checksAtOnce) QTimer::singleShot(0, &check, [&check] { check.StartUpdateCheck(); });
}

}
