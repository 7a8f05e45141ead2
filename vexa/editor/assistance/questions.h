#pragma once
// An editor's questions to the code browser. The answers for a file come late: those that are for another editor, or
// about a text that has changed since, are never passed on.

#include "interfaces/plix.h"
#include "interfaces/sybra.h"
#include "vexa/editor/control/edit_ctrl_base.h"

namespace vexa {

// Bits that come back with the answer.
namespace ask {
enum : LONG {
    alwaysList = 1, // even a single match is not completed by itself
    forLink = 2,    // the item is underlined, and gets no tip
    byCommand = 4,  // tips appear at once, and any word is completed
};
}

class Questions {
public:
    // An editor without an item is embedded.
    Questions(CSourceEditCtrlBase& editor, IPlixItem* item);

    void send(EKvCodeAssist kind, int position, LONG flags);
    void cancel(EKvCodeAssist kind);

    // With the answer or null, and the flags.
    std::function<void(IKvQuickInfo*, LONG)> onQuickInfo;
    std::function<void(IKvArgumentTip*, LONG)> onArgumentTip;
    std::function<void(IKvAutoComplete*, LONG)> onCompletion;

    // These two wait.
    Ref<IKvQuickInfo> quickInfoAt(int position);
    Ref<IKvSnippet> snippetAt(int position) const; // behind the indentation of its line

    int startOf(IKvCodeAssist& answer) const;
    bool isOnlyMentionedAt(int position, IKvSrcItem& item) const; // as "node" in "struct node* next" may be
    TextRange rangeOf(IKvQuickInfo& answer) const;
    Ref<IKvBrowserFile> file() const;

private:
    struct Question {
        LONG context; // the flags, and above them a number that no other question has
        int position;
        bool isOutdated = false;
    };
    struct KnownItem {
        int position;
        Ref<IKvQuickInfo> answer;
    };

    void askAboutExpression(EKvCodeAssist kind, int position);
    std::optional<Question> take(EKvCodeAssist kind, const VARIANT& context);
    void listenForAnswers();
    void noteChange(TextRange range);
    std::pair<int, int> lineAndColumnOf(int position) const;
    int positionOf(IKvSrcPos& place) const;
    std::string_view wrapping() const;

    CSourceEditCtrlBase& editor_;
    const Ref<IPlixItem> item_;
    std::array<std::optional<Question>, EKvCodeAssist__Count> open_;
    std::optional<KnownItem> known_;
    Listening listening_;
};

}
