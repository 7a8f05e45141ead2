#pragma once
// Where devices are looked for and how files are sent. "OK" changes the settings.

#include "common/look/form_dialog.h"
#include "common/passwords/password_cache.h"
#include "devra/explorer/explorer_settings.h"

class QComboBox;

class CSettindgsDlg : public look::FormDialog {
public:
    CSettindgsDlg(ExplorerSettings& settings, CPasswordCache& passwords, bool canCapture, bool hasCurrentDevice);

private:
    QWidget* makeDiscoveryGroup();
    QWidget* makeTransportGroup(bool canCapture, bool hasCurrentDevice);
    QWidget* makeClearLink(CPasswordCache& passwords);
    void accept() override;

    ExplorerSettings& settings_;
    std::vector<network::Adapter> adapters_;
    QComboBox* adapter_; // the first entry stands for all of them
    QCheckBox* showsServers_;
    QCheckBox* uploadsByCapture_;
};
