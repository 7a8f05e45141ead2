#include "devra/settings_dialog.h"

#include "common/look/link.h"
#include "common/look/message_boxes.h"
#include "common/look/qt_text.h"
#include "system/errors.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QToolTip>

namespace {

constexpr int helpTime = 30'000; // milliseconds

std::vector<network::Adapter> ethernetAdapters() {
    try {
        std::vector<network::Adapter> adapters = network::adapters();
        std::erase_if(adapters,
                      [](auto& adapter) { return !adapter.ethernet || adapter.mac == network::MacAddress{}; });
        return adapters;
    } catch (const errors::SystemError&) {
        return {};
    }
}

QString captureHelp(bool hasCurrentDevice) {
    QString help = "<b>WinPcap</b><p>WinPcap is the preferred method of uploading files to the target. It avoids the "
                   "use of UDP broadcasts which may be subject to deliberate throttling by some network switches.</p>";
    if (hasCurrentDevice)
        help += "<p>This option affects the Device Explorer and not the communications with the target (debugging, "
                "etc.) from VEXA itself. Whether or not VEXA uses WinPcap is defined in the Project Settings "
                "dialog.</p>";
    return "<table width=300><tr><td>" + help + "</td></tr></table>";
}

}

CSettindgsDlg::CSettindgsDlg(ExplorerSettings& settings, CPasswordCache& passwords, bool canCapture,
                             bool hasCurrentDevice)
    : FormDialog("Settings"), settings_(settings), adapters_(ethernetAdapters()) {
    add(makeDiscoveryGroup());
    add(makeTransportGroup(canCapture, hasCurrentDevice));
    add(makeClearLink(passwords));
}

QWidget* CSettindgsDlg::makeDiscoveryGroup() {
    auto* label = new QLabel("Show devices connected through the following interface(s):");
    adapter_ = new QComboBox;
    label->setBuddy(adapter_);
    adapter_->setAccessibleName(label->text());
    adapter_->addItem("All network interfaces of this PC");
    for (const network::Adapter& adapter : adapters_) {
        adapter_->addItem(toQt(adapter.description));
        if (adapter.mac == settings_.adapter) adapter_->setCurrentIndex(adapter_->count() - 1);
    }
    showsServers_ = new QCheckBox("Show Kavor Device Servers");
    showsServers_->setChecked(settings_.showsServers);

    auto* group = new QGroupBox("Device discovery");
    auto* layout = new QVBoxLayout(group);
    layout->addWidget(label);
    layout->addWidget(adapter_);
    layout->addWidget(showsServers_);
    return group;
}

QWidget* CSettindgsDlg::makeTransportGroup(bool canCapture, bool hasCurrentDevice) {
    uploadsByCapture_ = new QCheckBox("Use WinPcap for firmware/application uploads");
    uploadsByCapture_->setEnabled(canCapture);
    uploadsByCapture_->setChecked(canCapture && settings_.uploadsByCapture);
    auto* help = new look::Link("(?)");
    help->setToolTip(captureHelp(hasCurrentDevice));
    help->setToolTipDuration(helpTime);
    connect(help, &QAbstractButton::clicked, help, [help] {
        QToolTip::showText(help->mapToGlobal(help->rect().center()), help->toolTip(), help, {}, helpTime);
    });

    auto* group = new QGroupBox("Upload transport");
    auto* layout = new QHBoxLayout(group);
    layout->addWidget(uploadsByCapture_);
    layout->addWidget(help);
    layout->addStretch();
    return group;
}

QWidget* CSettindgsDlg::makeClearLink(CPasswordCache& passwords) {
    auto* link = new look::Link("Clear password cache");
    link->setEnabled(!passwords.IsEmpty());
    connect(link, &QAbstractButton::clicked, link, [link, &passwords] {
        passwords.Clear();
        look::tell(look::Sign::information, "Advanced Settings", "Password cache cleared");
        link->setEnabled(!passwords.IsEmpty());
    });
    return link;
}

void CSettindgsDlg::accept() {
    settings_.adapter = {};
    if (int chosen = adapter_->currentIndex(); chosen > 0) {
        const network::Adapter& adapter = adapters_[size_t(chosen - 1)];
        if (adapter.ip)
            settings_.adapter = adapter.mac;
        else
            look::tell(look::Sign::warning, "Device Explorer",
                       "The interface you've selected doesn't seem to have a working network connection. Falling back "
                       "to automatic detection.");
    }
    settings_.uploadsByCapture = uploadsByCapture_->isChecked();
    settings_.showsServers = showsServers_->isChecked();
    FormDialog::accept();
}
