#include "vexa/assistant/search/search_box.h"

#include "common/look/look.h"
#include "common/look/qt_text.h"
#include "vexa/shell/application.h"

#include <QAction>
#include <QKeyEvent>

namespace vexa {

CUstToolBarEditBoxButtonCtrl::CUstToolBarEditBoxButtonCtrl()
    : CVexaToolBarEditCtrl("Search... (press PageUp or PageDown to change layout)") {
    setAccessibleName("UST search field");
    setMinimumWidth(150);
    setFocusPolicy(Qt::ClickFocus); // or it inherits the focus of a window that closes, and begins to search
    addHistoryButton(SearchHistory::forward, "arrow-up", "Next search (Ctrl+Up)");
    addHistoryButton(SearchHistory::back, "arrow-down", "Previous search (Ctrl+Down)");
}

void CUstToolBarEditBoxButtonCtrl::addHistoryButton(SearchHistory::Direction direction, const char* icon,
                                                    const QString& tip) {
    QAction* action = addAction(look::icon(icon, look::colours::quietText), TrailingPosition);
    action->setText(tip);
    connect(action, &QAction::triggered, this, [this, direction] { StepHistory(direction); });
}

void CUstToolBarEditBoxButtonCtrl::AddToHistory() { history_.AddToHistory(fromQt(text())); }

void CUstToolBarEditBoxButtonCtrl::StepHistory(SearchHistory::Direction direction) {
    const std::optional<std::string> earlier = history_.StepHistory(direction);
    if (!earlier) return;
    setText(toQt(*earlier));
    setFocus();
    selectAll();
}

void CUstToolBarEditBoxButtonCtrl::keyPressEvent(QKeyEvent* event) {
    if (event->modifiers() & Qt::ControlModifier && (event->key() == Qt::Key_Up || event->key() == Qt::Key_Down))
        return StepHistory(event->key() == Qt::Key_Up ? SearchHistory::forward : SearchHistory::back);
    event->ignore();
    app().attempt([&] { keyPressed(*event); });
    if (!event->isAccepted()) CVexaToolBarEditCtrl::keyPressEvent(event);
}

// Coming back from a menu, a dialog or another program is no new search.
void CUstToolBarEditBoxButtonCtrl::focusInEvent(QFocusEvent* event) {
    CVexaToolBarEditCtrl::focusInEvent(event);
    if (event->reason() != Qt::PopupFocusReason && event->reason() != Qt::ActiveWindowFocusReason)
        app().attempt(entered);
}

void CUstToolBarEditBoxButtonCtrl::focusOutEvent(QFocusEvent* event) {
    CVexaToolBarEditCtrl::focusOutEvent(event);
    left();
}

}
