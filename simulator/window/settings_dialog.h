#pragma once

#include "system/settings.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialog>

// How the device reaches the network. OK stores the choice, which holds from the next start.
class SettingsDialog : public QDialog {
public:
    SettingsDialog(QWidget* parent, settings::Key& settings);

private:
    void fillAdapters();
    void store();

    settings::Key& settings_;
    QCheckBox* usePcap_;
    QComboBox* adapters_;
};
