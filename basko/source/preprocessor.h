#pragma once
// The tokens that the parser reads: with BASIC's conditions, macros without parameters, and the comments.

#include "basko/source/tokens.h"
#include "common/kpp/preprocessor.h"

class IKvParserImpl;

namespace kb {

class CPreProcessorLexer : public kpp::CPreProcessor {
public:
    explicit CPreProcessorLexer(IKvParserImpl& parser);

    bool IsDefined(std::string_view name) const { return macros.FindMacro(name); }

    // Of the C text around this one. Each stands for its value where nothing else has its name, if BASIC can read that;
    // the others only count as defined.
    void DefineForeignMacros(IKvMacroContext& context);
    void ForgetForeignMacrosOf(std::string_view file); // which defines them itself when it is read
    bool HasForeignMacros() const { return hasForeignMacros_; }

private:
    bool Tokenize() override;
    void OnToken(const TToken& token) override;

    IKvParserImpl& parser_;
    bool hasForeignMacros_ = false;
};

}
