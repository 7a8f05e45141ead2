// Finding and replacing, and the marks on what the search bar holds.

#include "system/text.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/control/scroll_bar_overlay.h"
#include "vexa/editor/control/view_settings.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

namespace vexa {

namespace {

struct LastHighlighted {
    std::string text;
};

}

// Among marked matches the selection alone is hard to see, so the hit has a frame for as long as it is selected.
bool CSourceEditCtrlBase::selectHit(std::optional<TextRange> hit) {
    if (!hit) return false;
    app().frame().status().SetText({}); // which may still say that another text was not found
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
    if (framedHit_ && framedHit_ != selection()) forgetHit();
}

void CSourceEditCtrlBase::forgetHit() {
    framedHit_.reset();
    IndicatorClear(indicator::hit);
}

// Enter leads here from the search bar. Whoever presses it again wants the next match, and not to lose this one. The
// Replace dialog may have found another text.
bool CSourceEditCtrlBase::isAtMatch() const {
    return framedHit_ && framedHit_ == selection() &&
           TextSearch(app().searchBar->text(), {}).first(textView(), *framedHit_) == framedHit_;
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

// A rectangle has one in each of its rows, from the anchor's to the caret's.
std::vector<TextRange> CSourceEditCtrlBase::selectedRanges() const {
    std::vector<TextRange> ranges;
    for (long index = 0; index < send(SCI_GETSELECTIONS); ++index)
        ranges.push_back({int(send(SCI_GETSELECTIONNSTART, index)), int(send(SCI_GETSELECTIONNEND, index))});
    return ranges;
}

std::optional<int> CSourceEditCtrlBase::ReplaceAll(std::string_view text, std::string_view replacement,
                                                   TextSearch::Options options, bool inSelection) {
    const TextSearch search(text, options);
    const auto ranges = [&] { return inSelection ? selectedRanges() : std::vector{TextRange{0, GetLength()}}; };
    const auto hasHit = [&](TextRange range) { return search.first(textView(), range).has_value(); };
    if (std::ranges::none_of(ranges(), hasHit)) return 0;

    std::vector<TextRange> hits;
    const bool isReplaced = edit([&] {
        const std::vector<TextRange> searched = ranges();
        const int anchor = int(send(SCI_GETRECTANGULARSELECTIONANCHOR));
        const int caret = int(send(SCI_GETRECTANGULARSELECTIONCARET));
        for (const TextRange range : searched)
            std::ranges::copy(search.all(textView(), range), std::back_inserter(hits));
        std::ranges::sort(hits, {}, &TextRange::start);

        std::vector<int> growth{0}; // of the text before each hit, and of the whole text
        for (const TextRange hit : hits) {
            ReplaceRange({hit.start + growth.back(), hit.end + growth.back()}, replacement);
            growth.push_back(growth.back() + int(replacement.size()) - hit.length());
        }
        if (!inSelection) return;

        const auto moved = [&](int position) {
            const auto next = std::ranges::upper_bound(hits, position, {}, &TextRange::end);
            return position + growth[size_t(next - hits.begin())];
        };
        if (!send(SCI_SELECTIONISRECTANGLE)) return SetSel(moved(searched[0].start), moved(searched[0].end));
        send(SCI_SETRECTANGULARSELECTIONANCHOR, moved(anchor));
        send(SCI_SETRECTANGULARSELECTIONCARET, moved(caret));
        // Rows may have grown apart, and the user may go on with another text for the same column.
        for (size_t row = 0; row < searched.size(); ++row) {
            send(SCI_SETSELECTIONNSTART, long(row), moved(searched[row].start));
            send(SCI_SETSELECTIONNEND, long(row), moved(searched[row].end));
        }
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
