#pragma once
// The search bar's text field, with its history.

#include "vexa/assistant/search/search_history.h"
#include "vexa/core/notification.h"
#include "vexa/shell/bars/tool_bar_edit.h"

namespace vexa {

class CUstToolBarEditBoxButtonCtrl : public CVexaToolBarEditCtrl {
public:
    CUstToolBarEditBoxButtonCtrl();

    void AddToHistory();

    Notification<> entered, left;
    Notification<QKeyEvent&> keyPressed; // a key that is accepted does not reach the text

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    void addHistoryButton(SearchHistory::Direction direction, const char* icon, const QString& tip);
    void StepHistory(SearchHistory::Direction direction);

    SearchHistory history_;
};

}
