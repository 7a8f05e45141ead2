#pragma once

#include "common/look/form_dialog.h"
#include "system/settings.h"

#include <QCheckBox>
#include <QComboBox>

// How the device reaches the network. OK stores the choice, which holds from the next start.
class SettingsDialog : public look::FormDialog {
public:
    explicit SettingsDialog(settings::Key& settings);
    void accept() override;

private:
    void fillAdapters();

    settings::Key& settings_;
    QCheckBox* usePcap_;
    QComboBox* adapters_;
};
