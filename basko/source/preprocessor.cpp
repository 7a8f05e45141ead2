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

// The tokens of a macro of C's, "( size - 1 ) ". False when one of them means nothing to BASIC. Each stands alone
// there, so what BASIC reads as two tokens, such as "<<", is none of its signs.
bool readForeignBody(const std::string& text, kpp::TTokenList& body) {
    constexpr std::string_view signsOfC = "!~%&|^?:;{}[]#\\";
    CLexer lexer("", text);
    for (const char* end = nullptr; !lexer.GetToken().IsLast(); lexer.NextToken()) {
        const TToken& token = lexer.GetToken();
        if (token.start() == end || signsOfC.find(*token.start()) != signsOfC.npos) return false;
        end = token.end();
        kpp::AppendClearedToken(body) = token;
    }
    return lexer.GetToken().code == tokenEnd;
}

}

CPreProcessorLexer::CPreProcessorLexer(IKvParserImpl& parser)
    : CPreProcessor(scannerCallbacks, GetTokenText, false), parser_(parser) {
    deliversComments = true;
    macrosHaveParameters = false;
    conditionGrammar = evaluateCondition;
}

void CPreProcessorLexer::DefineForeignMacros(IKvMacroContext& context) {
    Bstr name, value, file;
    for (ULONG_PTR i = 0; context.GetForeignMacro(i, name.put(), value.put(), file.put()) == S_OK; ++i) {
        const std::string head = bstrUtf8(name);
        const size_t parenthesis = head.find('(');
        kpp::CMacro& macro = macros.CreateMacro(head.substr(0, parenthesis));
        macro.definedIn = bstrUtf8(file);
        macro.isForeign = hasForeignMacros_ = true;
        macro.isReadable = parenthesis == head.npos && readForeignBody(bstrUtf8(value), macro.body);
    }
}

void CPreProcessorLexer::ForgetForeignMacrosOf(std::string_view file) {
    std::vector<orx::sl::String> names;
    for (const auto& entry : macros.GetMacros())
        if (entry.value.isForeign && entry.value.definedIn == file) names.push_back(entry.value.name);
    for (const orx::sl::String& name : names)
        macros.RemoveMacro(name);
}

// The editor shows a header as it is to all who include it, so only a compiler minds its "#error".
bool CPreProcessorLexer::Tokenize() {
    if (PeekInput().code != directiveError) return CPreProcessor::Tokenize();
    parser_.OnSilentError(PeekInput());
    macros.NextToken();
    return true;
}

void CPreProcessorLexer::OnToken(const TToken& token) { parser_.CaptureAssistToken(token); }

}
