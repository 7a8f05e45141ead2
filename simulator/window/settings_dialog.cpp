#include "simulator/window/settings_dialog.h"

#include "simulator/host/raw_transport.h"
#include "simulator/window/dialogs.h"

#include <QDialogButtonBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QShortcut>
#include <QVBoxLayout>

SettingsDialog::SettingsDialog(QWidget* parent, settings::Key& settings)
    : QDialog(parent), settings_(settings), usePcap_(new QCheckBox("Use WinPcap to enable net. and sock. objects")),
      adapters_(new QComboBox) {
    setWindowTitle("Settings");
    auto* help = new QLabel("(<a href=\"#\">?</a>)");
    help->setToolTip(
        "<b>Using WinPcap</b><br>An application needs this option for its net. and sock. objects. The "
        "selected interface is then used to tap into raw Ethernet traffic. See the documentation for more.");
    auto* refresh = new QPushButton("Refresh");
    refresh->setAutoDefault(false);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);

    auto* choice = new QHBoxLayout;
    choice->addWidget(usePcap_);
    choice->addWidget(help);
    choice->addStretch();
    auto* adapter = new QHBoxLayout;
    adapter->addWidget(adapters_, 1);
    adapter->addWidget(refresh);
    auto* layout = new QVBoxLayout(this);
    layout->addLayout(choice);
    layout->addLayout(adapter);
    layout->addSpacing(8);
    layout->addWidget(buttons);

    auto enable = [this, refresh](bool on) {
        adapters_->setEnabled(on);
        refresh->setEnabled(on);
    };
    connect(usePcap_, &QCheckBox::toggled, this, enable);
    connect(refresh, &QPushButton::clicked, this, [this] { fillAdapters(); });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(buttons, &QDialogButtonBox::accepted, this, [this] {
        if (attempt([this] { store(); })) accept();
    });
    connect(new QShortcut(Qt::Key_F1, this), &QShortcut::activated, this, [] { openManual("simulator-network"); });
    usePcap_->setChecked(settings_.number("UseWinPcap").value_or(0));
    enable(usePcap_->isChecked());
    fillAdapters();
    adapters_->setMinimumWidth(320);
}

void SettingsDialog::fillAdapters() {
    adapters_->clear();
    std::string error;
    for (auto& adapter : RawTransport::adapters(error))
        adapters_->addItem(QString::fromStdString(adapter.description), QString::fromStdString(adapter.name));
    int chosen = adapters_->findData(QString::fromStdString(settings_.text("WinPcapDevice").value_or("")));
    if (adapters_->count()) adapters_->setCurrentIndex(std::max(chosen, 0));
}

void SettingsDialog::store() {
    settings::together([&] {
        settings_.set("UseWinPcap", int32_t(usePcap_->isChecked()));
        settings_.set("WinPcapDevice", adapters_->currentData().toString().toStdString());
    });
}
