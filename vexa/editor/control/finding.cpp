// Finding and replacing, and the marks on what the search bar holds.

#include "system/text.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/control/scroll_bar_overlay.h"
#include "vexa/editor/control/view_settings.h"
#include "vexa/shell/application.h"

namespace vexa {

namespace {

struct LastHighlighted {
    std::string text;
};

}

// Among marked matches the selection alone is hard to see, so the hit has a frame for as long as it is selected.
bool CSourceEditCtrlBase::selectHit(std::optional<TextRange> hit) {
    if (!hit) return false;
    const int line = LineFromPosition(hit->start), first = GetFirstVisibleLine();
    if (line < first || line >= first + LinesOnScreen()) CentreLine(line);
    send(SCI_SCROLLRANGE, hit->end, hit->start);
    SetSel(*hit);
    IndicatorClear(indicator::hit);
    IndicatorFillRange(indicator::hit, *hit);
    framedHit_ = hit;
    return true;
}

void CSourceEditCtrlBase::forgetHitLeft() {
    if (!framedHit_ || framedHit_ == selection()) return;
    framedHit_.reset();
    IndicatorClear(indicator::hit);
}

std::optional<TextRange> CSourceEditCtrlBase::nextHit(const TextSearch& search, int from) const {
    const auto hit = search.first(textView(), {from, GetLength()});
    return hit ? hit : search.first(textView(), {0, GetLength()});
}

bool CSourceEditCtrlBase::FindNext(std::string_view text, TextSearch::Options options) {
    return selectHit(nextHit({text, options}, selection().end));
}

bool CSourceEditCtrlBase::FindPrevious(std::string_view text, TextSearch::Options options) {
    const TextSearch search(text, options);
    const auto hit = search.last(textView(), {0, selection().start});
    return selectHit(hit ? hit : search.last(textView(), {0, GetLength()}));
}

auto CSourceEditCtrlBase::FindNextForReplace(std::string_view text, std::string_view replacement,
                                             TextSearch::Options options) -> std::optional<ReplaceStep> {
    const TextSearch search(text, options);
    const auto hit = nextHit(search, selection().start);
    if (hit != selection()) return selectHit(hit) ? ReplaceStep::selected : ReplaceStep::notFound;

    const TextRange replaced{hit->start, hit->start + int(replacement.size())};
    if (!edit([&] { ReplaceRange(*hit, replacement); })) return {};
    SetSel(replaced);
    auto next = search.first(textView(), {replaced.end, GetLength()});
    if (!next) next = search.first(textView(), {0, replaced.start});
    return selectHit(next) ? ReplaceStep::replacedAndFound : ReplaceStep::replacedLast;
}

std::optional<int> CSourceEditCtrlBase::ReplaceAll(std::string_view text, std::string_view replacement,
                                                   TextSearch::Options options, bool inSelection) {
    const TextSearch search(text, options);
    const auto range = [&] { return inSelection ? selection() : TextRange{0, GetLength()}; };
    if (!search.first(textView(), range())) return 0;

    std::vector<TextRange> hits;
    const bool isReplaced = edit([&] {
        const TextRange before = range();
        hits = search.all(textView(), before);
        int growth = 0;
        for (const TextRange hit : hits) {
            ReplaceRange({hit.start + growth, hit.end + growth}, replacement);
            growth += int(replacement.size()) - hit.length();
        }
        if (inSelection) SetSel(before.start, before.end + growth);
    });
    return isReplaced ? std::optional(int(hits.size())) : std::nullopt;
}

void CSourceEditCtrlBase::HighlightMatches(std::string_view text) {
    app().one<LastHighlighted>().text = text::trim(text);
    highlightLastMatches();
}

void CSourceEditCtrlBase::highlightLastMatches() {
    IndicatorClear(indicator::match);
    std::vector<int> lines;
    const std::string& wanted = app().one<LastHighlighted>().text;
    if (!wanted.empty() && !isEmbedded() && GetSourceViewSettings().IdenticalWordHighlighting) {
        const TextSearch search(wanted, searchBarOptions());
        for (const TextRange hit : search.all(textView(), {0, GetLength()})) {
            IndicatorFillRange(indicator::match, hit);
            if (const int line = LineFromPosition(hit.start); lines.empty() || lines.back() != line)
                lines.push_back(line);
        }
    }
    matchMarks_->SetMarks(std::move(lines));
}

}
