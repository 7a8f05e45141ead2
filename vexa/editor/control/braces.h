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
    void complete(char character); // which stands before the caret now
    bool deleteEmptyPair();        // around the caret, if its closer is ours
    void forgetPairsLeft();

private:
    struct Pair {
        int opener, closer;
    };

    struct NewBlock {
        TextRange block;
        char habit;
        uint64_t version;
        int caret;
    };

    // A literal that isn't closed yet. Its escape is a backslash that the next character belongs to.
    struct OpenLiteral {
        char quote = 0;
        bool isEscaping = false;
    };

    OpenLiteral literalAround(int position) const;
    std::optional<Pair> innermostPair() const; // around the caret
    bool isEmptyBlock(Pair pair) const;
    bool endsBlock(Pair pair, int caret) const;
    void leaveBlocksOpen();
    void completeQuote(int position);
    void completeBlock(int position);
    void close(int position, const std::string& closing);
    void markCloser();
    void highlight();

    CSourceEditCtrlBase& editor_;
    std::vector<Pair> pairs_; // whose closers we have inserted; the innermost last
    NewBlock newBlock_{};
    bool isCloserMarked_ = false;
    QTimer highlightTimer_;
    Listening listening_;
};

}
