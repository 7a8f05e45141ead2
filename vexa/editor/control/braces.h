#pragma once
// Closes the brackets and quotes that are typed, and shows the partner of the one at the caret.

#include "vexa/core/notification.h"
#include "vexa/editor/text/text_range.h"

#include <QTimer>

namespace vexa {

class CSourceEditCtrlBase;

class Braces {
public:
    explicit Braces(CSourceEditCtrlBase& editor) : editor_(editor) {}
    void watchEditor();

    // Before a character is inserted: true when the same one of ours is there already, and the caret has moved over it.
    bool typeOver(char character);
    // From "{" to "}", just inserted around the caret. Who types `habit` next, '{' or the line's end, means the same.
    void watchBlock(TextRange block, char habit);
    // What ends a block of BASIC, just inserted behind the caret. On a page, "?>" right before it takes it away.
    void watchEnding(TextRange ending) {
        if (ending.length() > 0) endings_.push_back({ending.start, ending.end - 1});
    }
    void complete(char character); // which stands before the caret now
    bool deleteEmptyPair();        // around the caret, if its closer is ours
    void forgetPairsLeft();

private:
    struct Pair {
        int opener, closer;
    };

    struct Caret {
        int position;
        uint64_t version; // of the text
        bool operator==(const Caret&) const = default;
    };

    struct NewBlock {
        TextRange block;
        char habit;
        Caret caret;
    };

    // A literal that isn't closed yet. Its escape is a backslash that the next character belongs to.
    struct OpenLiteral {
        char quote = 0;
        bool isEscaping = false;
    };

    OpenLiteral literalAround(int position) const;
    std::optional<Pair> innermostPair() const; // around the caret
    bool isEmptyBlock(Pair pair) const;
    Caret caretNow() const;
    void endBlockBefore(int position);
    bool endsBlock(Pair pair, int caret) const;
    void leaveBlocksOpen();
    void completeQuote(int position, std::string_view rest);
    void completeBlock(int position);
    void close(int position, const std::string& closing);
    void markCloser();
    void highlight();

    CSourceEditCtrlBase& editor_;
    std::vector<Pair> pairs_;   // whose closers we have inserted; the innermost last
    std::vector<Pair> endings_; // of BASIC's blocks: the first character behind the typed text, and the last one
    NewBlock newBlock_{};
    Caret ended_{}; // behind the last closer that was typed over
    bool isCloserMarked_ = false;
    QTimer highlightTimer_;
    Listening listening_;
};

}
