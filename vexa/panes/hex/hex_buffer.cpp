#include "vexa/panes/hex/hex_buffer.h"

#include "common/orx/sl/horspool_find.h"

#include <algorithm>

namespace vexa {

void HexBuffer::SetData(Bytes bytes) {
    bytes_ = std::move(bytes);
    bytes_.reserve(bytes_.size() + bytes_.size() / 4096); // so that the first key doesn't copy everything
    flags_.clear();
    edits_.clear();
    doneCount_ = editsSize_ = 0;
    SetCaret({0, firstDigit});
}

void HexBuffer::ClearMarks() {
    for (uint8_t& flags : flags_)
        flags &= uint8_t(~marked);
}

HexBuffer::Place HexBuffer::normalised(Place place) const {
    const bool amongDigits = place.isAmongDigits();
    if (isOverwriting && place.position != size() - 1) {
        if (place.spot == afterDigits) place.spot = secondDigit;
        if (place.spot == afterCharacter) place.spot = onCharacter;
    }
    if (place.position >= size()) place = {size() - 1, amongDigits ? afterDigits : afterCharacter};
    if (place.position < 0) place = {0, amongDigits ? firstDigit : onCharacter};
    return place;
}

void HexBuffer::SetCaret(Place place, Move move) {
    place = normalised(place);
    if (place.position != caret_.position || !place.isAmongDigits()) completeHalfByte();
    if (move == Move::extending && !anchor_) anchor_ = caret_;
    if (move == Move::plain) anchor_.reset();
    caret_ = place;
    if (move != Move::keepingSelection) selectFromAnchor();
}

void HexBuffer::completeHalfByte() {
    if (caret_.position < std::ssize(flags_)) flags_[size_t(caret_.position)] &= uint8_t(~half);
}

void HexBuffer::selectFromAnchor() {
    selection_ = {};
    if (!anchor_) return;
    const auto [first, last] = std::minmax(*anchor_, caret_);
    if (first.position == last.position) {
        const bool isSameEdge = first == last || (first.isBeforeByte() && last.isBeforeByte()) ||
                                (!first.isBeforeByte() && last.spot == afterCharacter);
        if (!isSameEdge) selection_ = {first.position, first.position + 1};
    } else if (last.position != first.position + 1 || !first.isBehindByte() || !last.isBeforeByte()) {
        const bool takesLast = isOverwriting || !last.isBeforeByte();
        selection_ = {first.position + first.isBehindByte(), last.position + takesLast, first.isBehindByte(),
                      !takesLast};
    }
}

std::span<const uint8_t> HexBuffer::selectedBytes() const {
    return std::span(bytes_).subspan(size_t(selection_.start), size_t(selection_.end - selection_.start));
}

void HexBuffer::SelectAll() {
    moveCaret(Key::start, Move::plain);
    moveCaret(Key::end, Move::extending);
}

void HexBuffer::moveCaret(Key key, Move move) {
    const auto [at, spot] = caret_;
    const int64_t rowStart = at - at % bytesPerRow;
    const Spot before = caret_.isAmongDigits() ? firstDigit : onCharacter;
    const Spot behind = caret_.isAmongDigits() ? afterDigits : afterCharacter;
    switch (key) {
    case Key::left: {
        if (spot == onCharacter && at == rowStart) return SetCaret({at - 1, afterCharacter}, move);
        const Place steps[] = {{at - 1, isOverwriting ? secondDigit : afterDigits},
                               {at, firstDigit},
                               {at, secondDigit},
                               {at - 1, onCharacter},
                               {at, onCharacter}};
        return SetCaret(steps[spot], move);
    }
    case Key::right: {
        if (spot == afterCharacter && at == rowStart + bytesPerRow - 1) return SetCaret({at + 1, onCharacter}, move);
        const Place steps[] = {
            {at, secondDigit}, {at, afterDigits}, {at + 1, firstDigit}, {at, afterCharacter}, {at + 1, afterCharacter}};
        return SetCaret(isOverwriting && steps[spot].spot == behind ? Place{at + 1, before} : steps[spot], move);
    }
    case Key::rowStart: return SetCaret({rowStart, before}, move);
    case Key::rowEnd: return SetCaret({rowStart + bytesPerRow - 1, behind}, move);
    case Key::start: return SetCaret({0, before}, move);
    case Key::end: return SetCaret({size(), behind}, move);
    }
}

void HexBuffer::switchArea() {
    constexpr Spot opposite[] = {onCharacter, afterCharacter, afterCharacter, firstDigit, afterDigits};
    SetCaret({caret_.position, opposite[caret_.spot]}, Move::keepingSelection);
}

HexBuffer::Cells HexBuffer::whole(std::span<const uint8_t> bytes) {
    return {{bytes.begin(), bytes.end()}, Bytes(bytes.size(), marked)};
}
HexBuffer::Cells HexBuffer::whole(int value) { return {{uint8_t(value)}, {marked}}; }
HexBuffer::Cells HexBuffer::halfByte(int digit) { return {{uint8_t(digit)}, {marked | half}}; }

void HexBuffer::typeDigit(int digit) {
    if (hasSelection())
        return edit(selection_.start, selection_.end - selection_.start, halfByte(digit),
                    {selection_.start, secondDigit});
    const auto [at, spot] = caret_;
    if (bytes_.empty()) return edit(0, 0, halfByte(digit), {0, secondDigit});
    if (spot == afterDigits) return edit(at + 1, 0, halfByte(digit), {at + 1, secondDigit});

    const int value = bytes_[size_t(at)], high = value & 0xF0, low = value & 0x0F;
    if (spot == firstDigit) {
        if (isOverwriting)
            return edit(at, 1, isHalf(at) ? halfByte(digit) : whole(digit << 4 | low), {at, secondDigit});
        return isHalf(at) ? edit(at, 1, whole(digit << 4 | low), {at, secondDigit})
                          : edit(at, 0, halfByte(digit), {at, secondDigit});
    }
    if (isOverwriting) return edit(at, 1, whole((isHalf(at) ? low << 4 : high) | digit), {at + 1, firstDigit});
    if (isHalf(at)) return edit(at, 1, whole(low << 4 | digit), {at, afterDigits});
    // Between two digits it splits the byte: C makes "AC B" of "A|B".
    edit(at, 1, {{uint8_t(high | digit), uint8_t(low)}, {marked, marked | half}}, {at + 1, firstDigit});
}

void HexBuffer::typeCharacter(std::span<const uint8_t> bytes) {
    if (hasSelection() || caret_.isAmongDigits()) return ReplaceSelection(bytes);
    const bool isBehind = caret_.spot == afterCharacter;
    const int64_t at = caret_.position + isBehind, end = at + int64_t(bytes.size());
    edit(at, isOverwriting ? std::min(end, size()) - at : 0, whole(bytes),
         isBehind ? Place{end - 1, afterCharacter} : Place{end, onCharacter});
}

void HexBuffer::deleteForward() {
    if (hasSelection()) return ReplaceSelection({});
    const auto [at, spot] = caret_;
    if (bytes_.empty()) return;
    const int value = bytes_[size_t(at)];
    const bool hasNext = at + 1 < size();
    if (spot == onCharacter) return edit(at, 1, {}, caret_);
    if (spot == firstDigit) return edit(at, 1, isHalf(at) ? Cells() : halfByte(value & 0x0F), caret_);
    if (spot == secondDigit && !isHalf(at)) return edit(at, 1, halfByte(value >> 4), caret_);
    if (!hasNext) return;
    if (spot == afterCharacter) return edit(at + 1, 1, {}, caret_);
    SetCaret({at + 1, firstDigit});
    deleteForward();
}

void HexBuffer::deleteBackward() {
    if (hasSelection()) return ReplaceSelection({});
    const auto [at, spot] = caret_;
    if (at == 0 && caret_.isBeforeByte()) return;
    const int value = bytes_[size_t(at)];
    switch (spot) {
    case firstDigit: moveCaret(Key::left, Move::plain); return deleteBackward();
    case secondDigit:
    case afterDigits:
        if (isHalf(at)) return edit(at, 1, {}, {at - 1, afterDigits});
        return spot == secondDigit ? edit(at, 1, halfByte(value & 0x0F), {at, firstDigit})
                                   : edit(at, 1, halfByte(value >> 4), {at, secondDigit});
    case onCharacter: return edit(at - 1, 1, {}, {at - 1, onCharacter});
    case afterCharacter: return edit(at, 1, {}, {at - 1, afterCharacter});
    }
}

void HexBuffer::ReplaceSelection(std::span<const uint8_t> bytes) {
    if (!hasSelection() && bytes.empty()) return;
    const int64_t at = hasSelection() ? selection_.start : caret_.position + !caret_.isBeforeByte();
    edit(at, selection_.end - selection_.start, whole(bytes),
         {at + int64_t(bytes.size()), caret_.isAmongDigits() ? firstDigit : onCharacter});
}

void HexBuffer::edit(int64_t position, int64_t count, Cells cells, Place caret) {
    constexpr size_t mostCells = 4096; // that all edits together keep; the newest one stays whatever its size
    const auto copyOf = [&](const Bytes& all) { return Bytes(all.begin() + position, all.begin() + position + count); };
    flags_.resize(std::max(flags_.size(), size_t(position + count)));
    Edit made{position, {copyOf(bytes_), copyOf(flags_)}, std::move(cells), caret_, caret};
    for (; edits_.size() > doneCount_; edits_.pop_back())
        editsSize_ -= edits_.back().size();
    for (editsSize_ += made.size(); editsSize_ > mostCells && !edits_.empty(); edits_.pop_front())
        editsSize_ -= edits_.front().size();
    edits_.push_back(std::move(made));
    doneCount_ = edits_.size() - 1;
    Redo();
}

bool HexBuffer::Redo() {
    if (!canRedo()) return false;
    const Edit& edit = edits_[doneCount_++];
    splice(edit.position, edit.before.bytes.size(), edit.after, edit.caretAfter);
    return true;
}

bool HexBuffer::PopUndo() {
    if (!canUndo()) return false;
    const Edit& edit = edits_[--doneCount_];
    splice(edit.position, edit.after.bytes.size(), edit.before, edit.caretBefore);
    return true;
}

void HexBuffer::splice(int64_t position, size_t count, const Cells& cells, Place caret) {
    const auto replace = [&](Bytes& all, const Bytes& part) {
        const auto start = all.begin() + position;
        if (part.size() > count) all.insert(start, part.size() - count, 0);
        if (part.size() < count) all.erase(start, start + int64_t(count - part.size()));
        std::ranges::copy(part, all.begin() + position);
    };
    completeHalfByte(); // only a byte that the edit itself writes can be half afterwards
    replace(bytes_, cells.bytes);
    replace(flags_, cells.flags);
    caret_ = normalised(caret);
    SetCaret(caret_);
    changed();
}

void HexBuffer::SetFindPattern(Bytes pattern, bool matchCase) {
    pattern_ = std::move(pattern);
    matchesCase_ = matchCase;
}

static int64_t find(std::span<const uint8_t> pattern, bool matchCase, std::span<const uint8_t> bytes) {
    return orx::sl::HorspoolFind(pattern.data(), pattern.size(), matchCase).Find(bytes.data(), bytes.size());
}

// The last match is the first one from behind. Only a piece at a time is turned round.
static int64_t findLast(const Bytes& pattern, bool matchCase, std::span<const uint8_t> bytes) {
    const Bytes reversed(pattern.rbegin(), pattern.rend());
    const int64_t length = std::ssize(pattern), step = std::max<int64_t>(length, 1 << 16);
    for (int64_t end = std::ssize(bytes); end > 0; end -= step) {
        const Bytes piece(bytes.rend() - end, bytes.rend() - std::max<int64_t>(0, end - step - length));
        if (const int64_t found = find(reversed, matchCase, piece); found >= 0) return end - found - length;
    }
    return -1;
}

bool HexBuffer::isPatternSelected() const {
    return selectedBytes().size() == pattern_.size() && find(pattern_, matchesCase_, selectedBytes()) == 0;
}

bool HexBuffer::FindNext() {
    const bool isBehind = caret_.isBehindByte() || selection_.end == caret_.position + 1;
    const int64_t start = std::min(size(), caret_.position + isBehind);
    const int64_t found = find(pattern_, matchesCase_, std::span(bytes_).subspan(size_t(start)));
    if (found >= 0) selectMatch(start + found);
    return found >= 0;
}

bool HexBuffer::FindPrevious() {
    const int64_t limit =
        hasSelection() ? selection_.start + std::ssize(pattern_) - 1 : caret_.position + caret_.isBehindByte();
    const int64_t end = std::clamp<int64_t>(limit, 0, size());
    const int64_t found = findLast(pattern_, matchesCase_, std::span(bytes_).first(size_t(end)));
    if (found >= 0) selectMatch(found);
    return found >= 0;
}

void HexBuffer::selectMatch(int64_t position) {
    const int64_t end = position + int64_t(pattern_.size());
    SetCaret({position, onCharacter});
    SetCaret({end - 1, afterCharacter}, Move::extending);
    selection_ = {position, end}; // also one byte, behind which the caret can't stand while it overwrites
}

}
