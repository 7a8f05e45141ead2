#include "celko/watch_compiler.h"

#include "celko/nesting.h"
#include "common/c/operators.h"
#include "common/c/scanner.h"
#include "common/kpp/face/watch_constants.h"
#include "common/model/methods.h"

#include <functional>

namespace kc {
namespace {

// One expression. The first failure is thrown.
class CWatchParser : CLexer {
public:
    CWatchParser(std::string_view text, IKvTypeMgr& types, IKvWatchProgram& program)
        : types_(types), program_(program) {
        PushInput(nullptr, "<SRC>", text);
    }

    void ParseWatch() {
        try {
            ParseExpression();
        } catch (const com::ComError&) {
            HandOverFrom(0); // what was understood stays in the program
            throw;
        }
        HandOverFrom(0);
        if (Peek() != tokenEnd) FailUnexpected();
    }

private:
    // a, b. A program has no step that drops a value, so a goes before all that still waits for its operator:
    // "c + (a, b)" is a, c, b, Add.
    void ParseExpression() {
        const size_t first = steps_.size();
        for (ParseAssignment(); Accept(','); ParseAssignment())
            HandOverFrom(first);
    }

    void ParseAssignment() {
        ParseConditional();
        if (!IsAssignment(Peek())) return;
        NextToken();
        ParseInner(&CWatchParser::ParseAssignment);
        Refuse("assignment");
    }

    // a ? b : c
    void ParseConditional() {
        ParseInfix(loosestPrecedence);
        if (!Accept('?')) return;
        ParseInner(&CWatchParser::ParseExpression);
        Expect(':');
        ParseInner(&CWatchParser::ParseConditional);
        Emit(&IKvWatchProgram::AddConditionalOperator);
    }

    // a + b * c, as long as the operators bind at least so tightly. "&&" and "||" work on bits: their operands are
    // made 0 or 1 first.
    void ParseInfix(int lowestPrecedence) {
        ParseUnary();
        for (int previous = tokenEnd; InfixOperatorOf(Peek()).precedence >= lowestPrecedence;) {
            const TInfixOperator infix = InfixOperatorOf(Peek());
            const bool isLogical = infix.kind == TInfixOperator::logical;
            if (std::exchange(previous, Peek()) != Peek() && isLogical) CompareWithZero(EKvRelOp_Ne);
            NextToken();
            ParseInfix(infix.precedence + 1);
            if (isLogical) CompareWithZero(EKvRelOp_Ne);
            if (infix.kind == TInfixOperator::comparison)
                Emit(&IKvWatchProgram::AddRelationalOperator, infix.relation);
            else
                Emit(&IKvWatchProgram::AddBinaryOperator, infix.operation);
        }
    }

    void ParseUnary() {
        switch (Peek()) {
        case '-': return ParsePrefixed(EKvUnOp_Minus);
        case '~': return ParsePrefixed(EKvUnOp_Not);
        case '&': return ParsePrefixed(EKvUnOp_Addr);
        case '*': return ParsePrefixed(EKvUnOp_Indir);
        case '+': return ParseOperand();
        case '!': return ParseOperand(), CompareWithZero(EKvRelOp_Eq);
        case keywordSizeof:
            Emit(&IKvWatchProgram::AddPreSizeofOperator);
            ParseOperand();
            Emit(&IKvWatchProgram::AddSizeofOperator);
            return;
        case tokenIncrement: Refuse("pre-increment");
        case tokenDecrement: Refuse("pre-decrement");
        default: return ParsePostfix();
        }
    }

    void ParsePrefixed(EKvUnOp operation) {
        ParseOperand();
        Emit(&IKvWatchProgram::AddUnaryOperator, operation);
    }

    // From its operator on.
    void ParseOperand() {
        NextToken();
        ParseInner(&CWatchParser::ParseUnary);
    }

    // p->b[i].c
    void ParsePostfix() {
        for (ParsePrimary();;) {
            switch (Peek()) {
            case '[':
                ParseEnclosed(']');
                Emit(&IKvWatchProgram::AddBinaryOperator, EKvBinOp_Idx);
                break;
            case tokenArrow: Emit(&IKvWatchProgram::AddUnaryOperator, EKvUnOp_Indir); [[fallthrough]];
            case '.':
                NextToken();
                Emit(&IKvWatchProgram::AddMemberOperator, Bstr(Expect(tokenIdentifier).text.GetView()));
                break;
            case '(': Refuse("call");
            case tokenIncrement: Refuse("post-increment");
            case tokenDecrement: Refuse("post-decrement");
            default: return;
            }
        }
    }

    void ParsePrimary() {
        switch (Peek()) {
        case '(': return ParseEnclosed(')');
        case tokenIdentifier: Emit(&IKvWatchProgram::AddPushIdentifier, Bstr(GetToken().text.GetView())); break;
        case tokenInteger:
        case tokenReal:
        case tokenLiteral: PushConstant(GetToken()); break;
        default: FailExpected(tokenExpression);
        }
        NextToken();
    }

    void ParseEnclosed(int closer) {
        NextToken();
        ParseInner(&CWatchParser::ParseExpression);
        Expect(closer);
    }

    // Every rule that may lead back to itself goes through here.
    void ParseInner(void (CWatchParser::*rule)()) {
        if (!nesting_.Enter([&] { return (this->*rule)(), true; })) FailUnexpected();
    }

    void PushConstant(kpp::TToken token) {
        token.Decode();
        const Ref<IKvValue> value = kpp::MakeWatchConstant(types_, token);
        if (!value) FailUnexpected();
        steps_.push_back([this, value] { return program_.AddPushConst(value.get()); });
    }

    void CompareWithZero(EKvRelOp relation) {
        kpp::TToken zero;
        zero.code = tokenInteger;
        PushConstant(zero);
        Emit(&IKvWatchProgram::AddRelationalOperator, relation);
    }

    template <class Method, class... Arguments> void Emit(Method add, Arguments... arguments) {
        steps_.push_back([=, this] { return (program_.*add)(arguments...); });
    }

    void HandOverFrom(size_t first) {
        for (const auto& step : std::span(steps_).subspan(first))
            com::check(step());
        steps_.resize(first);
    }

    int Peek() { return GetToken().code; }
    bool Accept(int code) { return Peek() == code && (NextToken(), true); }
    const kpp::TToken& Expect(int code) {
        if (!Accept(code)) FailExpected(code);
        return GetCurrentToken();
    }

    [[noreturn]] void FailExpected(int code) {
        ReportExpectedError(code);
        ThrowError(errors::invalidOperation, "%s", GetFailure().text.GetView());
    }
    [[noreturn]] static void FailUnexpected() { ThrowError(errors::invalidOperation, "unexpected token"); }
    [[noreturn]] static void Refuse(const char* operation) {
        ThrowError(errors::invalidOperation, "%s operator is not available in watch expression", operation);
    }

    IKvTypeMgr& types_;
    IKvWatchProgram& program_;
    std::vector<std::function<HRESULT()>> steps_; // which the program has not got yet
    CNesting nesting_;
};

}

HRESULT CWatchCompiler::Compile(BSTR expression, IKvTypeMgr* types, IKvWatchProgram* program) {
    if (!types || !program) return com::fail(E_POINTER);
    return com::guard([&] {
        com::check(program->Clear());
        CWatchParser(text::narrow(terminatedText(expression)), *types, *program).ParseWatch();
    });
}

}
