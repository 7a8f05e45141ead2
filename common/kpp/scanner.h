#pragma once
// What all scanners stand on: a stack of named texts, their lines, and the making of tokens.

#include "common/kpp/parser.h"

#include <functional>
#include <vector>

namespace kpp {

class TRagelParser;

constexpr uint32_t modePage = 0x100; // in the mode word: the text is a page, whose first bytes are kept as they are

// One for each text.
struct TScannerState {
    const char* p = nullptr;   // where scanning goes on
    const char* eof = nullptr; // a zero byte stands here
    uint32_t mode = 0;         // the scanner's own; it begins as it was pushed
    bool isInComment = false;  // what can't be read is a comment without an end
};

// A language's scanner.
struct TScannerCallbacks {
    void (*init)(TScannerState& state) = nullptr;
    // Moves p on until it has made a token or reaches eof, and may be called there again. False is a lexical error,
    // with p at the start of what can't be read.
    bool (*exec)(TRagelParser& base, TScannerState& state) = nullptr;
    // The code of "#line", if the language has it. Under a preprocessor, "#line 20" and "#line 20:5" are carried out
    // wherever they stand, and no token of their line is seen; one without a number comes as a token.
    int lineDirective = 0;
};

class TRagelParser : public TParser {
public:
    explicit TRagelParser(const TScannerCallbacks& callbacks, TTokenNameCallback tokenName = nullptr)
        : TParser(tokenName), callbacks_(callbacks) {}
    TRagelParser(const TScannerCallbacks& callbacks, const TParser& owner) : TParser(&owner), callbacks_(callbacks) {}

    // Reading goes on in a copy of the text. Behind it come the tokens of `handBack`, then those that were peeked here.
    // False, without an error, when a text of that name is being read; an empty name is "SRC".
    bool PushInput(TTokenList* handBack, std::string_view name, std::string_view text, uint32_t mode = 0);
    bool IsOpen(std::string_view name) const;
    size_t GetDepth() const { return inputs_.size(); }
    orx::sl::String GetFileName() const; // of the innermost text; empty without one

    // Line `from` of the innermost text becomes line `to`, and the later ones follow it; its tokens move right by
    // `column`. -1 leaves either as it is. This holds for what was peeked too, here or in the lists. False without
    // input.
    bool ShiftPositions(int from, int to, int column, std::initializer_list<TTokenList*> waiting = {});
    void FollowLineDirectives() { lineDirective_ = callbacks_.lineDirective; }

    // The next token if it lies in these rows and begins no directive; else null. A text that ends there stays open.
    const TToken* PeekInRows(uint64_t first, uint64_t last);

    bool GetPos(TSrcPos& pos) override;

    // Gets each literal that only the end of its line closes.
    std::function<void(const TToken& literal)> onOpenLiteral;

    // For exec. A token's bytes are [start, end); prefix and suffix count those that don't belong to its value.
    TToken& CreateToken(const char* start, const char* end, int code);
    TToken& CreateIntegerToken(const char* start, const char* end, size_t prefix, int radix);
    TToken& CreateIntegerValueToken(const char* start, const char* end, int32_t value);
    TToken& CreateFpToken(const char* start, const char* end);
    TToken& CreateStringToken(const char* start, const char* end, size_t prefix, size_t suffix, int code);
    TToken& CreateCharToken(const char* start, const char* end, size_t prefix, size_t suffix);

    // Line feeds inside a token are counted when it is made. Exec reports those between tokens.
    void NewLine(const char* lineStart);
    void NewLines(const char* start, const char* end); // all in these bytes
    void EndLine(); // what follows is on another line for directives and IsOnLineOf, though no line feed has come

protected:
    bool Tokenize() override;
    void ResetInput() override { inputs_.clear(); }

private:
    struct TShift {
        int from, lines, columns;
    };

    struct TInput {
        orx::sl::String name;
        orx::sl::String text;
        TScannerState state;
        TTokenList pending; // made or handed back, and not yet in the queue
        const char* lineStart = nullptr;
        int line = 0;
        int columnBase = 0;
        uint64_t row = 0;
        uint64_t lastTokenRow = 0;
        std::vector<TShift> shifts; // of lines that are still to come

        void ApplyDueShifts();
    };

    TInput& Top() { return *inputs_.back(); }
    const TToken* PeekPending();
    void CreateFailure();
    bool IsLineDirective(const TToken& token) const { return lineDirective_ && token.code == lineDirective_; }
    bool LineDirective();
    void ShiftInput(const TShift& shift);

    const TScannerCallbacks callbacks_;
    std::vector<std::unique_ptr<TInput>> inputs_;
    uint64_t pushed_ = 0;
    int lineDirective_ = 0;
};

}
