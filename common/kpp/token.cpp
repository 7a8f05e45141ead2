#include "common/kpp/token.h"

#include "common/orx/sl/encoding.h"

#include <utility>

namespace kpp {

bool TToken::IsTruth() const {
    return code == tokenInteger && (::text::sameName(spelling, "true") || ::text::sameName(spelling, "false"));
}

void TToken::Decode() {
    if (!(flags & flagDecoded) && text.GetView().find('\\') != std::string_view::npos) {
        orx::sl::String decoded;
        orx::sl::DecodeEscapeString(decoded, text);
        text = decoded;
    }
    flags |= flagDecoded;
}

bool TToken::operator==(const TToken& other) const {
    return code == other.code && flags == other.flags && integer == other.integer && real == other.real &&
           text == other.text;
}

TToken& AppendClearedToken(TTokenList& list) {
    TTokenList::Node* node = list.InsertTail();
    if (!node) throw std::bad_alloc();
    return node->value;
}

void ShiftPositionList(TTokenList& list, std::string_view file, int from, int lines, int columns) {
    for (TToken& token : list) {
        if (token.pos.line < from || token.pos.file != file) continue;
        if (token.pos.line == from) token.pos.column += columns;
        token.pos.line += lines;
    }
}

void MarkerTracker::Arm(int line, int column) {
    state_ = markerTokenBefore;
    line_ = line;
    column_ = column;
}

void MarkerTracker::Classify(TToken& token) {
    if (line_ == -1 || column_ == -1 || IsComment(token.code) || (token.flags & flagNested)) return;
    token.marker = RelationOf(token);
    if (token.code != tokenEnd) state_ = token.marker; // the end comes again when a text is pushed before it
}

EMarkerRelation MarkerTracker::RelationOf(const TToken& token) const {
    if (state_ > markerAtEnd) return markerLater;
    const std::pair marker(line_, column_), start(token.pos.line, token.pos.column);
    if (start == marker) return markerAtStart;
    if (start > marker || state_ == markerAtEnd) return markerFirstAfter;
    const std::pair end(token.pos.line, token.pos.column + token.length);
    return end == marker ? markerAtEnd : end > marker ? markerInside : markerTokenBefore;
}

}
