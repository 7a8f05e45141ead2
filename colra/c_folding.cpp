// Only the outermost blocks of C fold. A line's state is the depth of braces at its start, counted from the base level.

#include "colra/cursor.h"
#include "colra/lexers.h"

#include <algorithm>

namespace colra {

namespace {

constexpr int inBlock = fold::base + 1;

int depthBehind(std::string_view line, int depth) {
    for (char c : line) {
        if (c == '{') ++depth;
        if (c == '}' && depth > fold::base) --depth;
    }
    return depth;
}

bool holdsOnlyOpeningBraces(std::string_view line) {
    return std::ranges::all_of(line, [](char c) { return c == '{' || whiteSpace(c); });
}

void foldLines(Cursor& cursor, IDocument& document, int depth) {
    while (cursor.nextLine()) {
        const int line = cursor.line(), next = depthBehind(cursor.lineText(), depth);
        if (depth > fold::base || next == depth) {
            document.SetLevel(line, std::min(depth, inBlock));
        } else if (line > 0 && holdsOnlyOpeningBraces(cursor.lineText())) {
            document.SetLevel(line - 1, fold::base | fold::headerFlag);
            document.SetLevel(line, inBlock);
        } else {
            document.SetLevel(line, fold::base | fold::headerFlag);
        }
        document.SetLineState(line, depth);
        if (cursor.lineIsComplete()) document.SetLineState(line + 1, next);
        depth = next;
    }
}

}

void LexKvC::Fold(int startPos, int length, int, IDocument* document) {
    if (!folds_) return;
    reportingFailure(*document, [&] {
        // The line above may be a header for the sake of a brace that is gone.
        const int line = std::max(document->LineFromPosition(startPos) - 1, 0);
        const int start = document->LineStart(line);
        Cursor cursor(*document, start, startPos + length - start);
        foldLines(cursor, *document, line ? std::max(document->GetLineState(line), fold::base) : fold::base);
    });
}

}
