#pragma once
// The one tip that an editor shows at a time: what a word means or holds, or the arguments of a call.

#include "vexa/editor/assistance/questions.h"

namespace vexa {

class EditorTips {
public:
    EditorTips(CSourceEditCtrlBase& editor, Questions& questions);
    ~EditorTips() { hide(); }

    void ShowQuickInfo(IKvQuickInfo* answer, bool atOnce);
    void ShowArgumentTip(IKvArgumentTip* answer, bool atOnce);

    // With the questions that would lead to one.
    void cancelAll();
    void cancelQuickInfo();

    bool isShown() const { return tip_.kind != Kind::none && !timer_.isActive(); }
    bool showsArguments() const { return tip_.kind == Kind::arguments; }
    bool outlastsMouse() const { return showsArguments() || tip_.isImmediate; }

private:
    enum class Kind { none, quickInfo, arguments };
    struct Tip {
        Kind kind = Kind::none;
        std::string html = {};
        QRect anchor = {};
        bool isImmediate = false;
    };

    bool showValue(IKvQuickInfo& answer, TextRange range);
    std::string htmlOf(IKvQuickInfo& answer) const;
    QRect anchorOf(TextRange range) const;
    void schedule(const Tip& tip, int delay);
    void show();
    void hide();

    CSourceEditCtrlBase& editor_;
    Questions& questions_;
    Tip tip_; // waits while the timer runs
    QTimer timer_;
};

}
