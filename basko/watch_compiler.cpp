#include "basko/watch_compiler.h"

#include "basko/source/scanner.h"
#include "common/basic/constants.h"
#include "common/kpp/face/watch_constants.h"
#include "common/model/methods.h"
#include "system/calls.h"

namespace kb {
namespace {

// One expression. The first failure is thrown.
class CWatchParser {
public:
    CWatchParser(std::string_view text, IKvTypeMgr& types, IKvWatchProgram& program)
        : scanner_("<SRC>", text), types_(types), program_(program) {}

    void ParseWatch() {
        ParseWatchOr();
        if (NextCode() != tokenEnd) ReportSyntaxError("unexpected token");
    }

private:
    static constexpr int maxNesting = 500;

    void ParseWatchOr() { ParseLevel(basic::orLevel, &CWatchParser::ParseWatchAnd); }
    void ParseWatchAnd() { ParseLevel(basic::andLevel, &CWatchParser::ParseWatchXor); }
    void ParseWatchXor() { ParseLevel(basic::xorLevel, &CWatchParser::ParseWatchRelation); }
    void ParseWatchSum() { ParseLevel(basic::sumLevel, &CWatchParser::ParseWatchTerm); }
    void ParseWatchTerm() { ParseLevel(basic::productLevel, &CWatchParser::ParseWatchUnary); }

    // a + b - c
    void ParseLevel(basic::Level level, void (CWatchParser::*parseOperand)()) {
        (this->*parseOperand)();
        while (levelOf(NextOperator()) == level) {
            const EKvBinOp operation = BinaryOperatorOf(TakeOperator());
            (this->*parseOperand)();
            com::check(program_.AddBinaryOperator(operation));
        }
    }

    // a < b
    void ParseWatchRelation() {
        ParseWatchSum();
        if (levelOf(NextOperator()) != basic::comparisonLevel) return;
        const EKvRelOp operation = RelationalOperatorOf(TakeOperator());
        ParseWatchSum();
        com::check(program_.AddRelationalOperator(operation));
    }

    // Not -a. Whatever nests comes through here.
    void ParseWatchUnary() {
        if (nesting_++ > maxNesting) ReportInvalidToken();
        if (isPrefix(NextOperator())) {
            const basic::Operator operation = TakeOperator();
            ParseWatchUnary();
            if (operation != basic::Operator::plus) com::check(program_.AddUnaryOperator(UnaryOperatorOf(operation)));
        } else {
            ParseWatchPostfix();
        }
        --nesting_;
    }

    // rec.field(2)
    void ParseWatchPostfix() {
        ParseWatchPrimary();
        while (true) {
            if (Accept('(')) {
                ParseWatchIndexList();
            } else if (Accept('.')) {
                if (NextCode() != tokenIdentifier) ReportSyntaxError("syntax error : expected 'identifier'");
                com::check(program_.AddMemberOperator(TakeName()));
            } else {
                return;
            }
        }
    }

    // i, j)
    void ParseWatchIndexList() {
        do {
            ParseWatchOr();
            com::check(program_.AddBinaryOperator(EKvBinOp_Idx));
        } while (Accept(','));
        Expect(')');
    }

    void ParseWatchPrimary() {
        switch (NextCode()) {
        case '(':
            scanner_.NextToken();
            ParseWatchOr();
            return Expect(')');
        case '{': return ParseMemoryAccess();
        case tokenIdentifier: return PushIdentifier();
        case tokenInteger:
        case tokenReal:
        case tokenLiteral: return PushConst();
        default: ReportInvalidToken();
        }
    }

    // "{p}, Word" is the Word at address p; without a type it is a Byte.
    void ParseMemoryAccess() {
        scanner_.NextToken();
        ParseWatchOr();
        Expect('}');
        if (Accept(','))
            ParseMemoryType();
        else
            PushSimpleType(EKvType_UInt8);
        com::check(program_.AddUnaryOperator(EKvUnOp_Addr));
        com::check(program_.AddCastOperator());
        com::check(program_.AddUnaryOperator(EKvUnOp_Indir));
    }

    // Point, Word(4), String(8)(3)
    void ParseMemoryType() {
        const int code = NextCode();
        if (code == tokenIdentifier) return PushIdentifier();
        scanner_.NextToken();
        if (code == keywordString)
            com::check(program_.AddPushType(com::call(types_, &IKvTypeMgr::GetStringType, UINT8_MAX).get()));
        else if (const std::optional<EKvType> kind = SimpleTypeOf(code))
            PushSimpleType(*kind);
        else
            ReportSyntaxError("syntax error : invalid type token <%d>", code);

        for (bool isCapacity = code == keywordString; Accept('('); Expect(')')) {
            do {
                ParseWatchOr();
                com::check(std::exchange(isCapacity, false) ? program_.AddStringMaxLengthOperator()
                                                            : program_.AddArrayElementCountOperator(EKvType_ArrayB));
            } while (Accept(','));
        }
    }

    void PushIdentifier() { com::check(program_.AddPushIdentifier(TakeName())); }

    // True is a Boolean, so that Not True is False, as in a program. A string means what its escapes say.
    void PushConst() {
        TToken token = Take();
        std::string bytes; // which the token's text refers to
        if (token.code == tokenLiteral) {
            if (!basic::UnescapeString(token.text.GetView(), bytes)) ReportSyntaxError("invalid escape sequence");
            token.text = std::string_view(bytes);
        }
        const Ref<IKvValue> value =
            token.IsTruth() ? kpp::MakeWatchTruth(types_, token.integer) : kpp::MakeWatchConstant(types_, token);
        if (!value) ReportSyntaxError("unexpected token");
        com::check(program_.AddPushConst(value.get()));
    }

    void PushSimpleType(EKvType kind) {
        com::check(program_.AddPushType(com::call(types_, &IKvTypeMgr::GetSimpleType, kind).get()));
    }

    int NextCode() { return scanner_.GetToken().code; }
    basic::Operator NextOperator() { return OperatorOf(NextCode()); }
    const TToken& Take() {
        scanner_.NextToken();
        return scanner_.GetCurrentToken();
    }
    basic::Operator TakeOperator() { return OperatorOf(Take().code); }
    Bstr TakeName() { return Take().text.GetView(); }
    bool Accept(int code) {
        if (NextCode() != code) return false;
        scanner_.NextToken();
        return true;
    }
    void Expect(char sign) {
        if (!Accept(sign)) ReportSyntaxError("syntax error : expected '%c'", sign);
    }

    [[noreturn]] void ReportInvalidToken() { ReportSyntaxError("syntax error : invalid token <%d>", NextCode()); }
    [[noreturn]] static void ReportSyntaxError(std::string_view format, int argument = 0) {
        ThrowError(E_FAIL, format, argument);
    }

    CLexer scanner_;
    IKvTypeMgr& types_;
    IKvWatchProgram& program_;
    int nesting_ = 0;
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
