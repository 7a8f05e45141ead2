#pragma once
// What a grammar reads: the tokens of a text with its directives carried out and its macros expanded.
//
//   scanner ──► macros ──► preprocessor ──► grammar
//
// Each has a queue, and fills it from the one before only when it is asked for a token. A directive reads its line from
// the scanner, and nothing beyond that line.

#include "common/kpp/conditions.h"
#include "common/tools/included_text.h"

namespace kpp {

struct TIncludeEntry {
    orx::sl::String path;
    bool once = false; // it is not read again
};

class CPreProcessor : public TParser {
public:
    using TIncludeTable = orx::sl::NoCaseHashTable<orx::sl::String, TIncludeEntry>;

    static constexpr size_t maxIncludeDepth = 1024;

    CPreProcessor(const TScannerCallbacks& callbacks, TTokenNameCallback tokenName, bool concatenateLiterals);

    // The text is read next. From a grammar, that is before the tokens it has peeked; from Tokenize, as for a
    // directive, behind them. False, without an error, when a text of that name is being read.
    bool PushSource(std::string_view name, std::string_view text, uint32_t mode = 0);
    bool ShiftPositions(int from, int to, int column); // as the scanner's, also for tokens that were peeked

    // Their errors have the position of the name when a directive has asked.
    bool Include(std::string_view name, bool quoted);
    orx::sl::String FindIncludeFile(std::string_view name, bool quoted); // the full path; empty after an error
    TIncludeEntry& RegisterInclude(std::string_view path);               // its entry, old or new

    // For a grammar that finds no other meaning for the next token: replaces it by the foreign macro that it names.
    bool ExpandForeignMacro();

    int GetConditionalNesting() const { return int(conditionals_.size()); }
    bool GetPos(TSrcPos& pos) override { return macros.GetPos(pos); }

    CMacroProcessor macros;
    TIncludeTable includes; // by full path, in the order of their first use
    MarkerTracker marker;

    // For the owner to set before it reads.
    orx::sl::List<orx::sl::String> includeDirectories;
    int packing = 8;               // follows "#pragma pack"
    bool deliversComments = false; // they come for keepComments
    bool macrosHaveParameters = true;
    TConditionGrammar conditionGrammar = ParseConditionalExpr;
    // Gets each range that a condition leaves out: its first token, and the directive that ends it.
    std::function<void(const TToken& first, const TToken& last)> onExcludedCode;
    // Gets the place of an "#if" that is still open at the end. Nothing behind it is lost, so it is no error.
    std::function<void(const TSrcPos& pos)> onMissingEndif;

protected:
    // Deals with one token of the macro processor. A language with directives of its own looks at PeekInput first.
    bool Tokenize() override;
    void ResetInput() override;

    const TToken& PeekInput() { return macros.GetToken(0, skipNothing); }
    bool PassToken(); // as it is, to the grammar
    // Takes an include directive and its name. Null after an error; else a literal or a tokenIncludeLiteral.
    const TToken* ReadIncludeName();

private:
    using TParameterTable = orx::sl::HashTable<orx::sl::StringRef, int>; // gives their indices

    void Deliver(TToken& token);
    bool ConcatenateLiterals();

    const TToken& PeekOperand(TParser& source);
    const TToken* TakeOperand(TParser& source, int code);

    bool IncludeDirective();
    bool PushFile(std::string_view path);
    bool FailInclude();
    bool Pragma();
    bool PragmaOnce();
    bool PragmaPack();
    bool Message();

    bool DefineDirective();
    bool ReadParameters(CMacro& macro, CDirectiveLine& line, TParameterTable& parameters);
    bool ReadBody(CMacro& macro, CDirectiveLine& line, const TParameterTable& parameters);
    bool AddMacroBodyToken(CMacro& macro, const TToken& token, const TParameterTable& parameters);
    bool UndefDirective();

    bool Conditional(TParser& source);
    bool EvaluateIfExpression(const TToken& directive, bool& holds);
    bool EvaluateCondition(const TToken& directive, bool& holds);
    bool EnterConditional(TToken directive, bool holds);
    bool SkipInactiveBranch(TToken directive);
    bool SkipBranch(TToken& directive);
    bool FailAtEnd(TToken end);

    const bool concatenateLiterals_;
    // Those that are open in active code.
    struct TConditional {
        TSrcPos pos;
        bool isInElse = false;
    };
    std::vector<TConditional> conditionals_;
    TToken includeName_; // of the last include directive
    IncludedText included_;
};

}
