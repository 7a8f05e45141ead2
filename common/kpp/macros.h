#pragma once
// Between the scanner and the directives: the macros, and their expansion.

#include "common/kpp/scanner.h"
#include "common/orx/sl/hash_table.h"

#include <functional>
#include <set>

namespace kpp {

enum EPredefinedMacro { userMacro = -1, macroFile, macroFileName, macroFunction, macroLine, macroDate, macroTime };

struct CMacro {
    orx::sl::String name;
    std::vector<orx::sl::StringRef> parameters;
    TTokenList body;
    EPredefinedMacro predefined = userMacro;
    bool isFunctionLike = false;
    bool isForeign = false; // another language's: it stands for its value only in conditions, and where a grammar asks
    bool isReadable = true; // false for a foreign one that means nothing here: it only counts as defined
    orx::sl::String definedIn; // the name of the text with its #define; empty when a program defined it

    // "#define " + GetHead() + " " + GetBodyText() defines it again.
    orx::sl::String GetHead() const;      // "M" or "M(a,b)"
    orx::sl::String GetBodyText() const;  // "( a + - 1 ) "
    orx::sl::String GetValueText() const; // only its names, numbers and literals, without quotes and blanks
};

class CMacroProcessor : public TParser {
public:
    using TMacroTable = orx::sl::HashTable<orx::sl::String, CMacro>;

    static constexpr int maxDepth = 256;         // of macros and macro arguments in each other
    static constexpr size_t maxTokens = 500'000; // that are made for one use

    CMacroProcessor(const TScannerCallbacks& callbacks, const TParser& owner);

    CMacro& CreateMacro(std::string_view name); // in place of one with that name
    CMacro& DefineIntegerMacro(std::string_view name, int32_t value);
    const CMacro* FindMacro(std::string_view name) const;
    const CMacro* MacroOf(const TToken& token) const; // null when the token is to stay as it is
    bool RemoveMacro(std::string_view name);
    // Whether a condition finds the name defined. The answer may be another where the text is included.
    bool IsDefined(std::string_view name);
    void NoteOpenName(std::string_view name) { openNames_.emplace(name); }
    // What conditions have asked for in vain, and "#undef" has named: where the includer defines one of them, the text
    // means something else.
    const std::set<std::string, std::less<>>& GetOpenNames() const { return openNames_; }
    uint64_t GetChangeCount() const { return changes_; }     // of the macros
    const TMacroTable& GetMacros() const { return macros_; } // in the order of their definition

    // As the scanner's PushInput and ShiftPositions, with the tokens that wait here.
    bool PushSource(TTokenList* handBack, std::string_view name, std::string_view text, uint32_t mode = 0);
    bool ShiftPositions(int from, int to, int column, TTokenList* waiting = nullptr);
    orx::sl::String GetCurrentFilePath() const; // the folder of the innermost text
    bool GetCurrentPos(TSrcPos& pos) { return scanner.GetPos(pos); }
    bool GetPos(TSrcPos& pos) override;

    // The source's next token names the macro: takes it and its arguments, and appends what they stand for.
    bool ExpandUse(TTokenList& output, const CMacro& macro, TParser& source, bool isInCondition = false);
    // The source's next token is "defined": takes it and the name behind it, and appends 1 or 0.
    bool EvaluateDefined(TTokenList& output, TParser& source);

    TRagelParser scanner;
    std::function<orx::sl::String()> functionName; // what __FUNCTION__ gives
    // Carries out the scanner's next token when an "#if" or one of its relatives stands among a macro's arguments.
    std::function<bool()> conditionalInArguments;
    bool usesForeignMacros = false;

protected:
    bool Tokenize() override;
    void ResetInput() override { scanner.Reset(); }

private:
    class CMacroInstance;

    // What the outermost macro's name has set going.
    struct TUse {
        const TToken& name;
        const bool isInCondition;
        int depth = 0;
        size_t tokensMade = 0;
    };

    bool ExpandMacro(TTokenList& output, const CMacro& macro, TParser& source, const CMacroInstance* chain);
    bool ExpandNext(TTokenList& output, TParser& source, const CMacroInstance* chain);
    bool CollectArguments(CMacroInstance& instance, TParser& source);
    void AppendPredefined(TTokenList& output, EPredefinedMacro which);
    bool FailWithName(EPpError code, const CMacro& macro);

    TMacroTable macros_;
    std::set<std::string, std::less<>> openNames_;
    uint64_t changes_ = 0;
    TUse* use_ = nullptr;
};

}
