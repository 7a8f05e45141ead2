#pragma once
// The search bar: every change of its box's text searches files and names, and marks the text in the editor. The focus
// stays in the box; Up and Down move into the results, and then Enter, Left and Right act there until the text changes.

#include "vexa/assistant/search/mode_button.h"
#include "vexa/assistant/search/result_popup.h"
#include "vexa/assistant/search/search_box.h"
#include "vexa/core/preferences.h"
#include "vexa/shell/services.h"

#include <QTimer>

class QToolBar;

namespace vexa {

class CUstToolbar : public QObject, public SearchBar {
public:
    CUstToolbar();
    ~CUstToolbar() override;

    void exchange(CSettingsHelper& preferences);

    std::string text() override;
    void setText(const std::string& text) override;
    void focus() override;
    void findNext(bool forwards) override;
    void cycleSearchMode() override;

private:
    void fillBar();
    void addCommands();
    void listen();
    bool eventFilter(QObject* bar, QEvent* event) override;

    void revealBox();
    std::string query();
    bool isLineNumber();
    void search();
    void RunQuery();
    SearchResults collect();
    void addCodeItems();
    PopupRoom room() const;
    void UpdateResultWidth();

    bool takeKey(const QKeyEvent& event);
    void enterResults(int direction);
    void OnEnterPressed(bool forwards);
    void SwitchLayout(int direction);
    void setMode(SearchOptions::Mode mode);
    void markInEditor();
    void RefreshEditorHighlights();

    QToolBar& bar_;
    SearchModeButton& modeButton_ = *new SearchModeButton;
    CUstToolBarEditBoxButtonCtrl& box_ = *new CUstToolBarEditBoxButtonCtrl;
    CUstHtmlWnd& popup_ = *new CUstHtmlWnd(box_);
    UstLayout layout_ = UstLayout::flat;
    int minimumWidth_ = 0;
    QTimer retryTimer_; // while the results lack the code items
    Listening listening_;
};

}
