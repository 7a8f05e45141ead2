#include "common/kpp/scanner.h"

#include "common/orx/sl/encoding.h"
#include "system/text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>

namespace kpp {

constexpr std::string_view unnamed = "SRC";

bool TRagelParser::PushInput(TTokenList* handBack, std::string_view name, std::string_view text, uint32_t mode) {
    if (IsOpen(name)) return false;
    if (!(mode & modePage)) text = text::withoutByteOrderMark(text);

    auto input = std::make_unique<TInput>();
    input->name = name.empty() ? unnamed : name;
    if (input->text.Copy(text) < 0) return false;
    input->lineStart = input->text.GetSz();
    input->state = {input->lineStart, input->lineStart + text.size(), mode};
    if (callbacks_.init) callbacks_.init(input->state);
    input->row = input->lastTokenRow = ++pushed_ << 32; // no two texts have a row in common

    DropEndToken(queue_);
    if (handBack) DropEndToken(*handBack);
    if (!inputs_.empty()) {
        Top().pending.InsertListHead(queue_);
        if (handBack) Top().pending.InsertListHead(*handBack);
    }
    inputs_.push_back(std::move(input));
    return true;
}

bool TRagelParser::IsOpen(std::string_view name) const {
    if (name.empty()) name = unnamed;
    return std::ranges::any_of(inputs_, [&](const auto& input) { return text::sameName(input->name, name); });
}

orx::sl::String TRagelParser::GetFileName() const { return inputs_.empty() ? orx::sl::String() : inputs_.back()->name; }

bool TRagelParser::GetPos(TSrcPos& pos) {
    if (inputs_.empty()) return false;
    pos = {Top().name, Top().line, Top().columnBase};
    return true;
}

bool TRagelParser::Tokenize() {
    while (!inputs_.empty()) {
        const TToken* next = PeekPending();
        if (!next && inputs_.size() > 1) {
            inputs_.pop_back();
            continue;
        }
        if (!next)
            CreateToken(Top().state.eof, Top().state.eof, tokenEnd).flags = 0;
        else if (IsLineDirective(*next) && LineDirective())
            continue;
        TToken& token = MoveToken(Top().pending, queue_);
        OnToken(token);
        if (token.flags & flagOpen && onOpenLiteral) {
            onOpenLiteral(token);
            token.flags &= ~flagOpen; // an "#include" may hand it back
        }
        return token.code != tokenFailure;
    }
    AppendToken();
    return true;
}

// The next token of the innermost text; null at its end.
const TToken* TRagelParser::PeekPending() {
    TInput& input = Top();
    while (input.pending.IsEmpty()) {
        if (!callbacks_.exec(*this, input.state)) CreateFailure();
        if (input.pending.IsEmpty() && input.state.p >= input.state.eof) return nullptr;
    }
    return &input.pending.GetHead()->value;
}

// It covers the rest of the line, so that the editor can mark it, or complete a name whose quote is still open.
void TRagelParser::CreateFailure() {
    const TScannerState& state = Top().state;
    TToken& token = CreateToken(state.p, std::find(state.p, state.eof, '\n'), tokenLiteral);
    state.isInComment ? SetPpError(errorOpenComment) : SetParseError(errorUnrecognizedToken);
    Fail(token);
    token = GetFailure();
}

const TToken* TRagelParser::PeekInRows(uint64_t first, uint64_t last) {
    const TToken* next = !queue_.IsEmpty() ? &queue_.GetHead()->value : inputs_.empty() ? nullptr : PeekPending();
    if (!next || next->row < first || next->row > last) return nullptr;
    if (next->code == tokenEnd || IsDirective(next->code) || IsLineDirective(*next)) return nullptr;
    return &GetToken(0, skipNothing);
}

// "#line 20:5": the next line is line 20, and begins in column 5. Both count from 1.
bool TRagelParser::LineDirective() {
    TTokenList taken;
    const TToken& directive = MoveToken(Top().pending, taken);
    const auto take = [&](std::optional<int> code) -> const TToken* {
        const TToken* next = PeekPending();
        if (!next || next->IsLast() || !next->IsOnLineOf(directive) || next->code != code.value_or(next->code))
            return nullptr;
        return &MoveToken(Top().pending, taken);
    };
    const auto fromZero = [](const TToken& number) {
        return int(std::clamp(uint32_t(number.integer), 1u, 1u << 29)) - 1;
    };

    const TToken* line = take(tokenInteger);
    if (!line) {
        Top().pending.InsertListHead(taken);
        return false;
    }
    const TToken* column = take(':') ? take(tokenInteger) : nullptr;
    while (take(std::nullopt)) {
    }
    const int from = directive.pos.line + 1;
    ShiftInput({from, fromZero(*line) - from, column ? fromZero(*column) : 0});
    Recycle(taken);
    return true;
}

bool TRagelParser::ShiftPositions(int from, int to, int column, std::initializer_list<TTokenList*> waiting) {
    if (inputs_.empty()) return false;
    const TShift shift{from, to == -1 ? 0 : to - from, column == -1 ? 0 : column};
    for (TTokenList* list : waiting)
        if (list) ShiftPositionList(*list, Top().name, from, shift.lines, shift.columns);
    ShiftPositionList(queue_, Top().name, from, shift.lines, shift.columns);
    ShiftInput(shift);
    return true;
}

void TRagelParser::ShiftInput(const TShift& shift) {
    TInput& input = Top();
    ShiftPositionList(input.pending, input.name, shift.from, shift.lines, shift.columns);
    input.shifts.push_back(shift);
    input.ApplyDueShifts();
}

void TRagelParser::TInput::ApplyDueShifts() {
    for (; !shifts.empty() && shifts.front().from <= line; shifts.erase(shifts.begin())) {
        if (shifts.front().from == line) columnBase += shifts.front().columns;
        line += shifts.front().lines;
    }
}

void TRagelParser::NewLine(const char* lineStart) {
    TInput& input = Top();
    if (lineStart <= input.lineStart) return; // it was inside a token
    input.lineStart = lineStart;
    input.columnBase = 0;
    ++input.line;
    ++input.row;
    input.ApplyDueShifts();
}

void TRagelParser::NewLines(const char* start, const char* end) {
    for (const char* p = start; p != end;)
        if (*p++ == '\n') NewLine(p);
}

void TRagelParser::EndLine() {
    ++Top().row;
    ++Top().lastTokenRow;
}

static bool blankLineFollows(const char* p) {
    for (int lineFeeds = 0; *p == ' ' || (*p >= '\t' && *p <= '\r'); ++p)
        if (*p == '\n' && ++lineFeeds == 2) return true;
    return false;
}

TToken& TRagelParser::CreateToken(const char* start, const char* end, int code) {
    TInput& input = Top();
    TToken& token = AppendSpare(input.pending);
    token.code = code;
    token.marker = markerNone;
    token.flags = 0;
    if (input.row > input.lastTokenRow + 1) token.flags |= flagGapBefore;
    if (blankLineFollows(end)) token.flags |= flagBlankAfter;
    if (inputs_.size() > 1) token.flags |= flagNested;
    token.length = int(end - start);
    token.integer = 0;
    token.isExpanded = token.isDelivered = false;
    token.real = 0;
    token.text.Share(input.text.GetHdr(), start, 0);
    token.spelling.Share(input.text.GetHdr(), start, size_t(end - start));
    token.pos.file.Share(input.name);
    token.pos.line = input.line;
    token.pos.column = input.columnBase + int(start - input.lineStart);
    token.row = input.lastTokenRow = input.row;
    if (!token.error.IsEmpty()) token.error = {};
    NewLines(start, end);
    return token;
}

TToken& TRagelParser::CreateIntegerToken(const char* start, const char* end, size_t prefix, int radix) {
    TToken& token = CreateToken(start, end, tokenInteger);
    uint32_t value = 0;
    const auto [behindDigits, problem] = std::from_chars(start + prefix, end, value, radix);
    if (problem == std::errc::result_out_of_range) {
        value = UINT32_MAX;
        token.flags |= flagOverflow;
    }
    token.integer = int32_t(value);
    for (const char suffix : std::string_view(behindDigits, end)) {
        if (text::lowerLetter(suffix) == 'l') token.flags |= flagLong;
        if (text::lowerLetter(suffix) == 'u') token.flags |= flagUnsigned;
    }
    return token;
}

TToken& TRagelParser::CreateIntegerValueToken(const char* start, const char* end, int32_t value) {
    TToken& token = CreateStringToken(start, end, 0, 0, tokenInteger);
    token.integer = value;
    return token;
}

TToken& TRagelParser::CreateFpToken(const char* start, const char* end) {
    TToken& token = CreateToken(start, end, tokenReal);
    if (std::from_chars(start, end, token.real).ec == std::errc::result_out_of_range) {
        const std::string_view number(start, end);
        const bool hasExponent = number.find_first_of("eE") != number.npos;
        const bool tiny = hasExponent ? number.find('-') != number.npos : number.starts_with("0.");
        token.real = tiny ? 0 : HUGE_VAL;
    }
    return token;
}

TToken& TRagelParser::CreateStringToken(const char* start, const char* end, size_t prefix, size_t suffix, int code) {
    TToken& token = CreateToken(start, end, code);
    token.text.Share(token.spelling.GetHdr(), start + prefix, size_t(end - start) - prefix - suffix);
    return token;
}

// 'AB' is 0x4142; of more than four bytes the last ones stay.
TToken& TRagelParser::CreateCharToken(const char* start, const char* end, size_t prefix, size_t suffix) {
    TToken& token = CreateToken(start, end, tokenInteger);
    orx::sl::String bytes;
    orx::sl::DecodeEscapeString(bytes, {start + prefix, end - suffix});
    for (const char byte : bytes)
        token.integer = token.integer << 8 | uint8_t(byte);
    return token;
}

}
