#pragma once
// A button for each function key, named after what the key does with the modifiers that are held.

#include "vexa/core/commands.h"

#include <QToolBar>
#include <array>

class QToolButton;

namespace vexa {

class CVexaKeyBar : public QToolBar {
public:
    CVexaKeyBar();
    void UpdateLabels(Qt::KeyboardModifiers modifiers);

private:
    struct Key {
        QToolButton* button;
        Command command;
    };
    std::array<Key, 12> keys_;
};

}
