#pragma once
// Closes the brackets and quotes that are typed, and shows the partner of the one at the caret.

#include "vexa/core/notification.h"

#include <QTimer>

namespace vexa {

class CSourceEditCtrlBase;

class Braces {
public:
    explicit Braces(CSourceEditCtrlBase& editor) : editor_(editor) {}
    void watchEditor();

    // Before a character is inserted: true when the caret stood before the same closer of ours, and has moved over it.
    bool typeOver(char character);
    void complete(char character); // which stands before the caret now
    void forgetPairsLeft();

private:
    struct Pair {
        int opener, closer;
    };

    // A literal that isn't closed yet. Its escape is a backslash that the next character belongs to.
    struct OpenLiteral {
        char quote = 0;
        bool isEscaping = false;
    };

    OpenLiteral literalAround(int position) const;
    void leaveBlocksOpen();
    void completeQuote(int position);
    void completeBlock(int position);
    void close(int position, const std::string& closing);
    void markCloser();
    void highlight();

    CSourceEditCtrlBase& editor_;
    std::vector<Pair> pairs_; // whose closers we have inserted; the innermost last
    bool isCloserMarked_ = false;
    QTimer highlightTimer_;
    Listening listening_;
};

}
