#pragma once
// The word that is being completed, from the parser's answer until the name stands in the text.

#include "vexa/editor/assistance/completion_popup.h"
#include "vexa/editor/assistance/questions.h"

namespace vexa {

struct CodeAssistSettings;

class Completion {
public:
    Completion(CSourceEditCtrlBase& editor, const Questions& questions, const CodeAssistSettings& settings);

    void expectAnswer(LONG flags); // to a question about the caret
    void ShowAutoComplete(IKvAutoComplete* answer, LONG flags);
    void close();
    void followCaret(); // closes the list when the caret has left the word

    bool isOpen() const { return popup_ && !popup_->isHidden(); }
    CVexaAutoCompleteCtrl& popup() const { return *popup_; } // while it is open

    std::function<void()> onCallOpened; // "name(" was inserted

private:
    bool isWanted(LONG flags) const;
    int wordStart(int position) const;
    int wordEnd() const;
    bool isCaretInWord() const;
    std::string prefix() const { return editor_.GetText({start_, editor_.GetCurrentPos()}); }
    void open(CompletionList list, bool isAskedFor);
    void insert(const CompletionEntry& entry, bool replacesWholeWord);
    std::string_view parenthesesFor(const CompletionEntry& entry) const;
    int lengthOfOpenerAt(int position) const;

    CSourceEditCtrlBase& editor_;
    const Questions& questions_;
    const CodeAssistSettings& settings_;
    EKvAutoComplete kind_ = EKvAutoComplete_None;
    int start_ = 0;
    int lengthToKeep_ = 0;                         // of the text behind what is being typed; 0 when it may go
    std::unique_ptr<CVexaAutoCompleteCtrl> popup_; // made for the first list
    Listening listening_;
};

}
