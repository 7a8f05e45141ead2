#include "vexa/project/dialogs/settings_dialog.h"

#include "common/look/qt_text.h"
#include "vexa/core/agreements.h"
#include "vexa/project/dialogs/definitions_dialog.h"
#include "vexa/shell/application.h"
#include "vexa/shell/help/help.h"
#include "vexa/shell/widgets/balloon_tip.h"

#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace vexa {

namespace {

constexpr QColor changedTarget{0xFF, 0xFF, 0xB6};

// In any case, as the project finds its addresses.
std::pair<std::string, std::string> keyOf(std::string_view platform, std::string_view transport) {
    return {text::lower(platform), text::lower(transport)};
}

}

CProjectSettingsDlg::CProjectSettingsDlg(ProjectSettings settings, std::string projectFolder)
    : ProjectDialog("Project Settings for " + toQt(settings.name)), settings_(std::move(settings)),
      projectFolder_(std::move(projectFolder)), address_(new QLineEdit), output_(new QLineEdit(toQt(settings_.output))),
      customize_(newButton("Customize", [this] { customize(); })),
      select_(newButton("Select", [this] { selectTarget(); })) {
    setHelpTopic(this, HelpTopic::projectSettings);
    addRows();
    for (const auto& [platform, transport, address] : settings_.addresses)
        addresses_[keyOf(platform, transport)] = address;

    customize_->setEnabled(platform_->SelectByName(settings_.platform));
    transport_->Fill(platform_->selected(), false);
    if (!settings_.transport.empty()) transport_->SelectByName(settings_.transport);
    notSelected_->setVisible(!librarySet_->SelectByName(settings_.librarySet));
    buildMode_->addItems({"Debug", "Release"});
    buildMode_->setCurrentIndex(settings_.isDebug ? 0 : 1);
    transportChanged();
    firstAddress_ = address();
    markChangedTarget(false);

    connect(platform_, &QComboBox::currentIndexChanged, this, [this] { platformChanged(); });
    connect(transport_, &QComboBox::currentIndexChanged, this, [this] { transportChanged(); });
    connect(librarySet_, &QComboBox::currentIndexChanged, notSelected_, &QWidget::hide);
    connect(address_, &QLineEdit::textEdited, this, [this] { addressEntered(); });
}

void CProjectSettingsDlg::addRows() {
    addRow("Platform:", platform_, customize_);
    addRow("Transport:", transport_);
    addressCaption_ = addRow(withLink("Target address", "?", ":"), address_, select_);
    targetChanged_ = addHint("Target changed", "Target changed",
                             "This is the target that was previously used with the platform you've just switched to.",
                             "dialog-information");
    addRow("Source library set:", librarySet_);
    notSelected_ = addHint("Not selected", "Source library set not found",
                           "The source library set that was selected for this project cannot be found anymore. Please "
                           "reselect the source library set you want to work with.",
                           "dialog-warning");
    addRow("Build mode:", buildMode_);
    CToolTipHelper::AddBalloonTip(
        addRow(withLink("Output binary filename", "?", ":"), output_, newButton("Browse", [this] { browseOutput(); })),
        "Output binary filename",
        "This is the name/path of your compiled project which is relative to the project directory. The path may also "
        "include the following macros:\n\n$(Configuration) e.g. 'Debug', 'Release'\n$(Platform) e.g. 'DV3480'");
}

QLabel* CProjectSettingsDlg::addHint(const QString& words, const QString& title, const QString& reason,
                                     const char* icon) {
    auto* hint = new QLabel(withLink(words, "why?", ""));
    addNote(hint);
    CToolTipHelper::AddBalloonTip(hint, title, reason, icon);
    return hint;
}

std::string CProjectSettingsDlg::address() const { return fromQt(address_->text()); }

void CProjectSettingsDlg::platformChanged() {
    customize_->setEnabled(true);
    transport_->Fill(platform_->selected(), true);
    describeTransport();
    showAddress(firstAddress_);
    markChangedTarget(!isAddressEntered_ && address() != firstAddress_);
    settings_.defines = MergeProjectDefinitions(settings_.defines, *platform_->selected());
}

void CProjectSettingsDlg::transportChanged() {
    describeTransport();
    showAddress("");
}

void CProjectSettingsDlg::describeTransport() {
    select_->setEnabled(transport_->canBrowse());
    CToolTipHelper::AddBalloonTip(
        addressCaption_, "Target address",
        transport_->GetSelectedName() == "serial"
            ? "This is the COM port on your computer that is currently selected for communications with your target "
              "Kavor device."
            : "This is the MAC address of the Kavor device that is currently selected as your debug target.");
}

void CProjectSettingsDlg::showAddress(const std::string& unlessStored) {
    if (isAddressEntered_) return;
    std::string& stored = addresses_[keyOf(platform_->GetSelectedName(), transport_->GetSelectedName())];
    if (stored.empty()) stored = unlessStored;
    address_->setText(toQt(stored));
}

void CProjectSettingsDlg::addressEntered() {
    isAddressEntered_ = true;
    markChangedTarget(false);
}

void CProjectSettingsDlg::markChangedTarget(bool isChanged) {
    QPalette colours;
    if (isChanged) colours.setColor(QPalette::Base, changedTarget);
    address_->setPalette(colours);
    targetChanged_->setVisible(isChanged);
}

void CProjectSettingsDlg::selectTarget() {
    const auto chosen = transport_->browse(address());
    if (!chosen) return;
    address_->setText(toQt(*chosen));
    address_->setFocus();
    addressEntered();
}

void CProjectSettingsDlg::browseOutput() {
    QFileDialog dialog(this, "Save As", toQt(projectFolder_), "Kavor PCode files (*.kpc);;All Files (*)");
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix("kpc");
    dialog.selectFile(toQt(path::slashes(fromQt(output_->text()))));
    if (dialog.exec() != Accepted) return;
    output_->setText(toQt(path::backslashes(path::relative(fromQt(dialog.selectedFiles().first()), projectFolder_))));
    output_->selectAll();
    output_->setFocus();
}

void CProjectSettingsDlg::customize() {
    CPlatformDefinesDlg dialog(*platform_->selected(), settings_.defines);
    if (dialog.run()) settings_.defines = dialog.definitions();
}

bool CProjectSettingsDlg::takeInput() {
    if (!platform_->selected()) return refuse(platform_);
    if (address_->text().isEmpty() &&
        !app().user.askUnder(
            "VEXA Warning",
            "Target address for the selected transport is not yet set.\nPress OK to close the dialog or "
            "Cancel to select the address now.",
            true))
        return refuse(address_);
    if (!transport_->takesAddress(address())) return refuse(address_);
    if (isAddressEntered_) addChosenTarget(address());
    settings_.platform = platform_->GetSelectedName();
    settings_.transport = transport_->GetSelectedName();
    settings_.librarySet = librarySet_->GetSelectedName();
    settings_.output = fromQt(output_->text());
    settings_.isDebug = buildMode_->currentIndex() == 0;
    return true;
}

}
