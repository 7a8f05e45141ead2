#pragma once
// A list of named colours, a palette to pick from, and a preview.

#include "vexa/shell/preferences/page.h"

class QListWidget;

namespace vexa {

class CPreferencesPageColors : public CPreferencesPageBase {
public:
    struct Item {
        QString name;
        QColor colour, factoryColour;
    };
    // `store` gets the colours of all items when the page is applied.
    CPreferencesPageColors(std::vector<Item> items, std::function<void(const std::vector<QColor>&)> store);

    void pick(const QColor& colour); // for the selected item
    void showDefaults() override;
    bool apply() override;

private:
    QLayout* newPalette();
    void showColours();

    std::vector<Item> items_;
    const std::function<void(const std::vector<QColor>&)> store_;
    QListWidget* list_;
    QWidget* preview_;
};

}
