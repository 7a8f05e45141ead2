#include "vexa/shell/preferences/colours_page.h"

#include "vexa/shell/widgets/colours.h"

#include <QBoxLayout>
#include <QColorDialog>
#include <QListWidget>
#include <QPushButton>
#include <QToolButton>

namespace vexa {

CPreferencesPageColors::CPreferencesPageColors(std::vector<Item> items,
                                               std::function<void(const std::vector<QColor>&)> store)
    : items_(std::move(items)), store_(std::move(store)), list_(new QListWidget) {
    list_->setAccessibleName("Colors");
    list_->setIconSize({16, 16});
    for (const Item& item : items_)
        list_->addItem(item.name);
    list_->setCurrentRow(0);
    connect(list_, &QListWidget::currentRowChanged, this, [this] { showColours(); });

    auto* preview = new QFrame;
    preview->setFrameShape(QFrame::StyledPanel);
    preview->setAutoFillBackground(true);
    preview->setMinimumHeight(2 * fontMetrics().height());
    preview_ = preview;
    auto* other = new QPushButton("Other...");
    connect(other, &QPushButton::clicked, this,
            [this] { pick(QColorDialog::getColor(items_[size_t(list_->currentRow())].colour, this)); });
    auto* reset = new QPushButton("Reset to Default");
    connect(reset, &QPushButton::clicked, this, [this] { pick(items_[size_t(list_->currentRow())].factoryColour); });

    auto* side = new QVBoxLayout;
    side->addWidget(preview);
    side->addLayout(newPalette());
    side->addWidget(other);
    side->addWidget(reset);
    side->addStretch();
    auto* row = new QHBoxLayout(this);
    row->addWidget(list_, 1);
    row->addLayout(side);
    row->setSpacing(8);
    showColours();
}

// A row of greys, then each hue from pale to dark.
QLayout* CPreferencesPageColors::newPalette() {
    constexpr int hues[] = {-1, 0, 30, 55, 120, 180, 215, 285}, lightnesses[] = {235, 200, 150, 100, 55};
    constexpr int greys[] = {255, 224, 160, 96, 0};
    auto* grid = new QGridLayout;
    grid->setSpacing(0);
    for (int row = 0; row < int(std::size(hues)); ++row) {
        for (int column = 0; column < int(std::size(greys)); ++column) {
            const QColor colour =
                QColor::fromHsl(hues[row], row ? 230 : 0, (row ? lightnesses : greys)[column]).toRgb();
            auto* button = new QToolButton;
            button->setIcon(swatch(colour));
            button->setToolTip(colour.name());
            button->setAutoRaise(true);
            connect(button, &QToolButton::clicked, this, [this, colour] { pick(colour); });
            grid->addWidget(button, row, column);
        }
    }
    return grid;
}

void CPreferencesPageColors::showColours() {
    for (int row = 0; row < list_->count(); ++row)
        list_->item(row)->setIcon(swatch(items_[size_t(row)].colour));
    QPalette colours = palette();
    colours.setColor(QPalette::Window, items_[size_t(list_->currentRow())].colour);
    preview_->setPalette(colours);
}

void CPreferencesPageColors::pick(const QColor& colour) {
    if (!colour.isValid()) return;
    items_[size_t(list_->currentRow())].colour = colour;
    showColours();
    markModified();
}

void CPreferencesPageColors::showDefaults() {
    for (Item& item : items_)
        item.colour = item.factoryColour;
    showColours();
}

bool CPreferencesPageColors::apply() {
    std::vector<QColor> colours;
    for (const Item& item : items_)
        colours.push_back(item.colour);
    store_(colours);
    return true;
}

}
