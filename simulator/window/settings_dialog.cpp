#include "simulator/window/settings_dialog.h"

#include "common/look/link.h"
#include "common/look/qt_text.h"
#include "simulator/host/raw_transport.h"
#include "simulator/window/dialogs.h"

#include <QHBoxLayout>
#include <QPushButton>
#include <QShortcut>
#include <QToolTip>

namespace {

QWidget* explanation() {
    auto* link = new look::Link("(?)");
    link->setToolTip(
        "<b>Using WinPcap</b><br>An application needs this option for its net. and sock. objects. The "
        "selected interface is then used to tap into raw Ethernet traffic. See the documentation for more.");
    QObject::connect(link, &QAbstractButton::clicked, link,
                     [link] { QToolTip::showText(link->mapToGlobal(link->rect().center()), link->toolTip(), link); });
    return link;
}

// The second one keeps its size.
QWidget* sideBySide(QWidget* first, QWidget* second) {
    auto* row = new QWidget;
    auto* layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    layout->addWidget(first, 1);
    layout->addWidget(second);
    return row;
}

}

SettingsDialog::SettingsDialog(settings::Key& settings)
    : FormDialog("Settings"), settings_(settings),
      usePcap_(new QCheckBox("Use WinPcap to enable net. and sock. objects")), adapters_(new QComboBox) {
    auto* refresh = new QPushButton("Refresh");
    refresh->setAutoDefault(false);
    adapters_->setAccessibleName("Adapter");
    QWidget* choice = sideBySide(adapters_, refresh);
    add(sideBySide(usePcap_, explanation()));
    add(choice);

    connect(usePcap_, &QCheckBox::toggled, choice, &QWidget::setEnabled);
    connect(refresh, &QPushButton::clicked, this, [this] { fillAdapters(); });
    connect(new QShortcut(Qt::Key_F1, this), &QShortcut::activated, this, [] { openManual("simulator_network"); });
    usePcap_->setChecked(settings_.number("UseWinPcap").value_or(0));
    choice->setEnabled(usePcap_->isChecked());
    fillAdapters();
}

void SettingsDialog::fillAdapters() {
    adapters_->clear();
    std::string error;
    for (auto& adapter : RawTransport::adapters(error))
        adapters_->addItem(toQt(adapter.description), toQt(adapter.name));
    int chosen = adapters_->findData(toQt(settings_.text("WinPcapDevice").value_or("")));
    if (adapters_->count()) adapters_->setCurrentIndex(std::max(chosen, 0));
}

void SettingsDialog::accept() {
    auto store = [this] {
        settings_.set("UseWinPcap", int32_t(usePcap_->isChecked()));
        settings_.set("WinPcapDevice", fromQt(adapters_->currentData().toString()));
    };
    if (look::attempt([&] { settings::together(store); })) FormDialog::accept();
}
