#pragma once
// The view of a document with text: an editor with the current line's marker, and the commands for any text.

#include "vexa/core/commands.h"
#include "vexa/core/navigation_history.h"
#include "vexa/editor/control/edit_ctrl_base.h"

namespace vexa {

class CVexaDocument;

class CSourceViewBase : public QWidget {
public:
    CSourceEditCtrlBase& editor() const { return editor_; }

    virtual void ApplySettings();
    void SetReadOnly(bool isReadOnly);
    void CentreCaretLineNearEdge();
    void StartCurrentLineAnimation();
    void AddNavigationPoint(); // behind a jump
    void FollowCaret() const;

protected:
    CSourceViewBase(CVexaDocument& document, CSourceEditCtrlBase* editor); // which becomes its child
    ~CSourceViewBase() override;

    bool event(QEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    virtual Menu contextMenu() const;
    void UpdateCurrentLineMarker();

    CVexaDocument& document_;
    Listening listening_;

private:
    CNavigationHistory::Place caretPlace() const;
    void tellOfLineEdit();
    void addEditCommands();
    void addFindCommands();
    void GoToLineDialog();
    void editorUpdated(int what);
    void showCaretInStatusBar();
    void animate();

    CSourceEditCtrlBase& editor_;
    bool isCurrentLineMarked_ = false;
    std::optional<int> changeStart_;     // of the change that is being made
    int lineCount_ = 0;                  // before it
    std::array<bool, 3> editCommands_{}; // what the bars were last told
    QTimer animation_;
    int animationStep_ = 0;
};

class CTextView : public CSourceViewBase {
public:
    explicit CTextView(CVexaDocument& document) : CSourceViewBase(document, new CSourceEditCtrlBase(nullptr)) {}
};

void ApplyEditorSettingsToAllViews();

}
