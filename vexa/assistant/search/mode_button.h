#pragma once
// The button whose picture shows which part of a word must match. A click goes on to the next mode; its menu has all.

#include <QToolButton>

namespace vexa {

class SearchModeButton : public QToolButton {
public:
    SearchModeButton();
    void OnUpdateSearchMode();
};

}
