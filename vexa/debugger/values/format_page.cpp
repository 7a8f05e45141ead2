#include "vexa/debugger/values/format_page.h"

#include "common/kpp/format/value_formatter.h"
#include "common/look/qt_text.h"
#include "vexa/debugger/values/types.h"
#include "vexa/shell/application.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>

namespace vexa {

CPreferencesPageWatch::CPreferencesPageWatch() : formats_(new QComboBox), preview_(new QLineEdit) {
    formats_->addItem("DEC", LONG(EKvFormat_Dec));
    formats_->addItem("DEC (HEX, C Style)", EKvFormat_Dec | EKvFormat_Hex | EKvFormat_HexC);
    formats_->addItem("DEC (HEX, BASIC Style)", EKvFormat_Dec | EKvFormat_Hex);
    formats_->addItem("DEC (BIN, BASIC Style)", EKvFormat_Dec | EKvFormat_Binary);
    addRow("Value Display Format:", formats_);
    capitals_ = addCheckBox("Display hex values in capitals", false);
    addRow("Preview:", preview_);
    preview_->setReadOnly(true);

    connect(formats_, &QComboBox::currentIndexChanged, this, &CPreferencesPageWatch::showPreview);
    connect(capitals_, &QCheckBox::toggled, this, &CPreferencesPageWatch::showPreview);
    showFormat(app().preferences.WatchValueFormat);
}

void CPreferencesPageWatch::showDefaults() { showFormat(EKvFormat_Dec | EKvFormat_Hex); }

bool CPreferencesPageWatch::apply() {
    app().preferences.WatchValueFormat = format();
    return true;
}

LONG CPreferencesPageWatch::format() const {
    if (formats_->currentIndex() < 0) return 0;
    return formats_->currentData().toInt() | (capitals_->isChecked() ? EKvFormat_HexCapitals : 0);
}

void CPreferencesPageWatch::showFormat(LONG format) {
    formats_->setCurrentIndex(formats_->findData(format & ~EKvFormat_HexCapitals));
    capitals_->setChecked(format & EKvFormat_HexCapitals);
    showPreview();
}

void CPreferencesPageWatch::showPreview() {
    BYTE sample[4];
    storeNumber(32315, sample);
    capitals_->setEnabled(format() & EKvFormat_Hex);
    preview_->setText(toQt(kpp::ValueText(sample, format(), nullptr, EKvType_Int32)));
}

}
