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

private:
    void OnToken(const TToken& token) override;

    IKvParserImpl& parser_;
};

}
