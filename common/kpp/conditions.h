#pragma once
// The conditions of "#if" and "#elif".

#include "common/kpp/macros.h"

namespace kpp {

// The tokens behind a given one, as they are written, up to the end of its line; a backslash adds the next line. Then
// comes an end token at the place of the last one. What lies beyond is not touched.
class CDirectiveLine : public TParser {
public:
    CDirectiveLine(TRagelParser& scanner, const TToken& behind);
    void SkipRest();
    bool GetPos(TSrcPos& pos) override;

protected:
    bool Tokenize() override;

private:
    void EndAt(const TToken& token);

    TRagelParser& scanner_;
    TToken sentinel_;
    uint64_t firstRow_, lastRow_;
};

// Such a line with its macros expanded. "defined X" has become 1 or 0; a name that is no macro, and a macro that stands
// for nothing, have become 0.
class CConditionLine : public TParser {
public:
    CConditionLine(CMacroProcessor& macros, CDirectiveLine& line) : TParser(&macros), macros_(macros), line_(line) {}
    bool GetPos(TSrcPos& pos) override { return line_.GetPos(pos); }

protected:
    bool Tokenize() override;

private:
    CMacroProcessor& macros_;
    CDirectiveLine& line_;
};

// A language's grammar of conditions. It reads from the line as far as the condition goes, the rest is ignored; it
// fails by the line's Fail or ExpectToken, also when it nests deeper than maxConditionDepth.
using TConditionGrammar = bool (*)(TParser& line, int32_t& value);
constexpr int maxConditionDepth = 256;

bool ParseConditionalExpr(TParser& line, int32_t& value); // C's

}
