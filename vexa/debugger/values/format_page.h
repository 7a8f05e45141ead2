#pragma once

#include "interfaces/modra.h"
#include "vexa/shell/preferences/page.h"

class QComboBox;
class QLineEdit;

namespace vexa {

// "Watch and Locals": how numbers are written.
class CPreferencesPageWatch : public CPreferencesPageBase {
public:
    CPreferencesPageWatch();
    void showDefaults() override;
    bool apply() override;

private:
    LONG format() const;
    void showFormat(LONG format);
    void showPreview();

    QComboBox* const formats_;
    QCheckBox* capitals_;
    QLineEdit* const preview_;
};

}
