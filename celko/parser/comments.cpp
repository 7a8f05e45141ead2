#include "celko/parser/comments.h"

#include "system/calls.h"

#include <algorithm>

namespace kc {

static std::string_view trimmed(std::string_view text) {
    constexpr std::string_view white = " \t\r\n";
    text.remove_prefix(std::min(text.find_first_not_of(white), text.size()));
    return text.substr(0, text.find_last_not_of(white) + 1);
}

// Behind a "#line" the column is larger than the line is long, but then a line feed comes first.
bool BeginsItsLine(const kpp::TToken& comment) {
    const char* p = comment.start();
    for (int column = comment.pos.column; column > 0 && *--p != '\n'; --column)
        if (*p != ' ' && *p != '\t') return false;
    return true;
}

void CComments::Add(const kpp::TToken& comment, size_t gap) {
    comments_.push_back({comment.text, comment.row, gap, BeginsItsLine(comment)});
}

std::span<const CComments::TComment> CComments::From(size_t gap) const {
    return {std::ranges::lower_bound(comments_, gap, {}, &TComment::gap), comments_.end()};
}

std::string CComments::FirstIn(size_t gap) const {
    const auto later = From(gap);
    return std::string(!later.empty() && later.front().gap == gap ? trimmed(later.front().text) : "");
}

void CComments::Await(Ref<IKvDecl> decl, uint64_t row, size_t gap, Ref<IKvDecl> original) {
    waiting_.push_back({std::move(decl), std::move(original), row, gap});
}

void CComments::HandOut() {
    for (const TWaiting& waiting : std::exchange(waiting_, {}))
        if (const std::string text = TextFor(waiting); !text.empty()) com::check(waiting.decl->put_Comment(Bstr(text)));
}

// int a; // one text
//        // in two lines
std::string CComments::TextFor(const TWaiting& waiting) const {
    std::string text = waiting.original ? com::get(*waiting.original, &IKvDecl::get_Comment) : "";
    if (!text.empty()) return text;

    const auto later = From(waiting.gap);
    uint64_t row = waiting.row;
    for (const TComment& comment : later) {
        const bool trails = &comment == &later.front() && comment.row == row;
        if (!trails && !(comment.row == row + 1 && comment.beginsLine)) break;
        text.append(" ").append(trimmed(comment.text));
        row = comment.row;
    }
    return std::string(trimmed(text));
}

}
