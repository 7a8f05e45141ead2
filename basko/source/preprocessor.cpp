#include "basko/source/preprocessor.h"

#include "basko/source/scanner.h"
#include "common/basic/conditions.h"
#include "common/kpp/face/parser_impl.h"

namespace kb {
namespace {

struct TConditionTokens {
    struct TFailure {};

    basic::Operator nextOperator() { return OperatorOf(line.GetToken().code); }
    TToken take() {
        line.NextToken();
        return line.GetCurrentToken();
    }
    int32_t primary() {
        const TToken token = take();
        return token.code == tokenInteger ? token.integer : 0;
    }
    [[noreturn]] void failDivision(const TToken& at) {
        line.Fail(at, kpp::errorText, "%s", "division or modulo by zero");
        throw TFailure();
    }
    void checkPrefixes(size_t count) {
        if (count <= kpp::maxConditionDepth) return;
        line.Fail(line.GetToken(), kpp::errorInvalidExpression);
        throw TFailure();
    }

    kpp::TParser& line;
};

bool evaluateCondition(kpp::TParser& line, int32_t& value) try {
    TConditionTokens tokens{line};
    value = basic::Condition(tokens).evaluate();
    return true;
} catch (TConditionTokens::TFailure) {
    return false;
}

}

CPreProcessorLexer::CPreProcessorLexer(IKvParserImpl& parser)
    : CPreProcessor(scannerCallbacks, GetTokenText, false), parser_(parser) {
    deliversComments = true;
    macrosHaveParameters = false;
    conditionGrammar = evaluateCondition;
}

void CPreProcessorLexer::OnToken(const TToken& token) { parser_.CaptureAssistToken(token); }

}
