#pragma once
// A docking pane. It hosts one view, which its room puts in. Its pin sends it to a strip at the window's edge, from
// where it slides out.

#include "vexa/core/commands.h"

#include <QDockWidget>

namespace vexa {

class EdgeStrips;
class SlideOut;

// Before a pane goes: Qt would pass the focus to the next field, which may be the search box.
void giveUpFocus(const QWidget& leaving);

class CVexaDockablePane : public QDockWidget {
public:
    // Named by the command that shows and hides it.
    CVexaDockablePane(Command command, const QString& caption, EdgeStrips& strips);

    QWidget* content() const { return holder_->focusProxy(); }
    void setContent(QWidget* view); // which gets the pane's focus, and its caption as its name

    // What was last asked for, also while the pane lies behind another tab or at the window's edge. A view learns from
    // its show events when it can really be seen.
    bool IsVisible() const { return isRequested_; }
    bool isSeen() const { return !holder_->visibleRegion().isEmpty(); }
    void ShowPane(bool show, bool activate = false); // `activate` also gives it the focus
    void reveal();                                   // shows it, also from the edge, and leaves the focus where it is

    bool isAtEdge() const { return slideOut_ != nullptr; }
    void setAtEdge(bool isAtEdge);

    const Command command;

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    EdgeStrips& strips_;
    QWidget* holder_; // of the view, wherever that is shown
    SlideOut* slideOut_ = nullptr;
    bool isRequested_ = false;
};

}
