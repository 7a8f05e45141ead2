#pragma once
// The editor of a source or an expression, which knows what its text means. It turns keys and the mouse into questions
// to the code browser, and hands the answers to its tips, its completion and its link.

#include "vexa/editor/assistance/completion.h"
#include "vexa/editor/assistance/definition_link.h"
#include "vexa/editor/assistance/editor_tips.h"

namespace vexa {

class CSourceEditCtrl : public CSourceEditCtrlBase {
public:
    // Without an item it is an embedded editor.
    explicit CSourceEditCtrl(const LanguageDefinition& language, IPlixItem* item = nullptr);

    IPlixItem* item() const { return item_.get(); }
    bool isCompleting() const { return completion_.isOpen(); }

    // item_commands.cpp
    Ref<IKvFunction> GetScopeAtCaret() const; // the procedure; none while the file is being parsed

private:
    // What an update of the component is compared with.
    struct Seen {
        uint64_t version;
        int anchor, caret;
        bool operator==(const Seen&) const = default;
    };

    void connectParts();
    void RequestCodeAssist(EKvCodeAssist kind, LONG flags = 0);
    void ShowQuickInfo(IKvQuickInfo* answer, LONG flags);
    bool InsertSnippet();
    bool mayFollowComment(std::string_view snippet);
    void dismissAll();
    void noteUpdate();
    void hover(int position);
    void askForLink();
    Seen now() const { return {version(), GetAnchor(), GetCurrentPos()}; }

    bool PreTranslateKey(QKeyEvent& event) override;
    bool hasSomethingToClose() const override { return completion_.isOpen() || tips_.isShown(); }
    void OnCharAdded(char character) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    bool viewportEvent(QEvent* event) override;

    // item_commands.cpp
    void addCommands();
    Ref<IKvSrcItem> itemAtCaret();
    std::string expressionAtCaret();
    void showCallTree(IKvSrcItem& procedure);

    const Ref<IPlixItem> item_;
    const CodeAssistSettings& settings_;
    Questions questions_{*this, item_.get()};
    EditorTips tips_{*this, questions_};
    Completion completion_{*this, questions_, settings_};
    DefinitionLink link_{*this};

    Seen seen_ = now();
    std::optional<QPoint> mouse_; // in the viewport
    int hovered_ = -1;            // the position that the mouse last moved to
    bool isControlHeld_ = false;
    Listening listening_;
};

}
