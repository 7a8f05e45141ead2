#pragma once
// What the hex editor holds and does, without its window: bytes, caret, selection and undo.

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <span>
#include <vector>

namespace vexa {

using Bytes = std::vector<uint8_t>;

class HexBuffer {
public:
    // Where on its byte the caret stands: "|4|1|" among the digits, "|A|" among the characters.
    enum Spot { firstDigit, secondDigit, afterDigits, onCharacter, afterCharacter };
    struct Place {
        int64_t position;
        Spot spot;

        bool isAmongDigits() const { return spot <= afterDigits; }
        bool isBeforeByte() const { return spot == firstDigit || spot == onCharacter; }
        bool isBehindByte() const { return spot == afterDigits || spot == afterCharacter; }
        auto operator<=>(const Place&) const = default;
    };
    struct Selection {
        int64_t start = 0, end = 0;
        bool hasBlankBefore = false, hasBlankBehind = false; // between the digits of two bytes
    };
    enum class Move { plain, extending, keepingSelection };
    enum class Key { left, right, rowStart, rowEnd, start, end };

    int64_t size() const { return int64_t(bytes_.size()); }
    const Bytes& bytes() const { return bytes_; }
    bool isHalf(int64_t position) const { return flagsAt(position) & half; } // only one digit is typed
    bool isMarked(int64_t position) const { return flagsAt(position) & marked; }

    // Replaces all, and forgets what could be undone.
    void SetData(Bytes bytes);
    void ClearMarks();
    std::function<void()> changed = [] {}; // by an edit

    bool isOverwriting = false;
    int bytesPerRow = 8;

    const Place& caret() const { return caret_; }
    void SetCaret(Place place, Move move = Move::plain);
    void moveCaret(Key key, Move move);
    void switchArea();
    void completeHalfByte();

    const Selection& selection() const { return selection_; }
    bool hasSelection() const { return selection_.start < selection_.end; }
    std::span<const uint8_t> selectedBytes() const;
    void SelectAll();

    void typeDigit(int digit);
    void typeCharacter(std::span<const uint8_t> bytes);
    void deleteForward();
    void deleteBackward();
    void ReplaceSelection(std::span<const uint8_t> bytes);

    bool canUndo() const { return doneCount_ > 0; }
    bool canRedo() const { return doneCount_ < edits_.size(); }
    bool PopUndo();
    bool Redo();

    void SetFindPattern(Bytes pattern, bool matchCase);
    bool hasPattern() const { return !pattern_.empty(); }
    bool isPatternSelected() const;
    // They select the match.
    bool FindNext();
    bool FindPrevious();

private:
    enum Flag : uint8_t { half = 1, marked = 2 };
    struct Cells {
        Bytes bytes, flags;
    };
    struct Edit {
        int64_t position;
        Cells before, after;
        Place caretBefore, caretAfter;

        size_t size() const { return before.bytes.size() + after.bytes.size(); }
    };

    uint8_t flagsAt(int64_t position) const { return position < std::ssize(flags_) ? flags_[size_t(position)] : 0; }
    Place normalised(Place place) const;
    void selectFromAnchor();
    void selectMatch(int64_t position);
    static Cells whole(std::span<const uint8_t> bytes);
    static Cells whole(int value);
    static Cells halfByte(int digit);
    void edit(int64_t position, int64_t count, Cells cells, Place caret);
    void splice(int64_t position, size_t count, const Cells& cells, Place caret);

    Bytes bytes_;
    Bytes flags_; // only as far as edits have reached
    Place caret_{0, firstDigit};
    std::optional<Place> anchor_;
    Selection selection_;
    std::deque<Edit> edits_;
    size_t doneCount_ = 0, editsSize_ = 0;
    Bytes pattern_;
    bool matchesCase_ = false;
};

}
