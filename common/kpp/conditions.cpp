#include "common/kpp/conditions.h"

namespace kpp {

CDirectiveLine::CDirectiveLine(TRagelParser& scanner, const TToken& behind)
    : TParser(&scanner), scanner_(scanner), firstRow_(behind.row), lastRow_(behind.row) {
    EndAt(behind);
}

void CDirectiveLine::EndAt(const TToken& token) {
    sentinel_.pos = token.pos;
    sentinel_.length = token.length;
}

bool CDirectiveLine::Tokenize() {
    const TToken* token = scanner_.PeekInRows(firstRow_, lastRow_);
    if (!token) {
        AppendToken(sentinel_);
        return true;
    }
    if (token->code == tokenFailure) return Fail(*token);
    if (token->code == '\\') lastRow_ = token->row + 1;
    if (token->code == '\\' || IsComment(token->code))
        scanner_.NextToken(skipNothing);
    else
        EndAt(MoveToken(scanner_, queue_));
    return true;
}

// A lexical error stays with the scanner, for whoever reads on.
void CDirectiveLine::SkipRest() {
    while (!GetToken().IsLast())
        NextToken();
}

bool CDirectiveLine::GetPos(TSrcPos& pos) {
    pos = sentinel_.pos;
    return true;
}

bool CConditionLine::Tokenize() {
    const TToken token = line_.GetToken();
    if (token.code == tokenDefined) return macros_.EvaluateDefined(queue_, line_) || Fail(macros_.GetFailure());
    if (token.code != tokenIdentifier) return MoveToken(line_, queue_).code != tokenFailure;

    const size_t count = queue_.GetCount();
    if (const CMacro* macro = macros_.MacroOf(token)) {
        if (!macros_.ExpandUse(queue_, *macro, line_, true)) return Fail(macros_.GetFailure());
    } else {
        if (!token.isExpanded) macros_.IsDefined(token.text);
        line_.NextToken();
    }
    if (queue_.GetCount() > count) return true;
    TToken& zero = AppendMadeUp(queue_, tokenInteger);
    zero.pos = token.pos;
    zero.length = token.length;
    return true;
}

namespace {

// The tighter an operator binds, the higher; 0 for what is none.
int levelOf(int code) {
    switch (code) {
    case tokenOr: return 1;
    case tokenAnd: return 2;
    case '|': return 3;
    case '^': return 4;
    case '&': return 5;
    case tokenEqual:
    case tokenNotEqual: return 6;
    case '<':
    case '>':
    case tokenLessEqual:
    case tokenGreaterEqual: return 7;
    case tokenShiftLeft:
    case tokenShiftRight: return 8;
    case '+':
    case '-': return 9;
    case '*':
    case '/':
    case '%': return 10;
    default: return 0;
    }
}

// With 64 bits nothing overflows; cutting the result to 32 makes it wrap around.
int64_t calculate(int operation, int64_t left, int64_t right) {
    switch (operation) {
    case tokenOr: return left || right;
    case tokenAnd: return left && right;
    case '|': return left | right;
    case '^': return left ^ right;
    case '&': return left & right;
    case tokenEqual: return left == right;
    case tokenNotEqual: return left != right;
    case '<': return left < right;
    case '>': return left > right;
    case tokenLessEqual: return left <= right;
    case tokenGreaterEqual: return left >= right;
    case tokenShiftLeft: return left << (right & 31);
    case tokenShiftRight: return left >> (right & 31);
    case '+': return left + right;
    case '-': return left - right;
    case '*': return left * right;
    case '/': return left / right;
    default: return left % right;
    }
}

// Every operand is evaluated, also behind "&&", "||" and "?".
class CCondition {
public:
    explicit CCondition(TParser& line) : line_(line) {}

    // a ? b : c
    bool Conditional(int32_t& value) {
        if (!Binary(value, 1)) return false;
        if (line_.GetToken().code != '?') return true;
        int32_t ifTrue = 0, ifFalse = 0;
        if (!Behind('?', &CCondition::Conditional, ifTrue) || !Behind(':', &CCondition::Conditional, ifFalse))
            return false;
        value = value ? ifTrue : ifFalse;
        return true;
    }

private:
    // a + b * c, with the operators of this level and tighter
    bool Binary(int32_t& value, int loosest) {
        if (!Unary(value)) return false;
        for (int operation; levelOf(operation = line_.GetToken().code) >= loosest;) {
            line_.NextToken();
            int32_t right = 0;
            if (!Binary(right, levelOf(operation) + 1)) return false;
            if (!right && (operation == '/' || operation == '%'))
                return line_.Fail(line_.GetToken(), errorText, "%s", "division or modulo by zero");
            value = int32_t(calculate(operation, value, right));
        }
        return true;
    }

    // !-a
    bool Unary(int32_t& value) {
        const int operation = line_.GetToken().code;
        if (operation != '!' && operation != '+' && operation != '-' && operation != '~') return Primary(value);
        if (!Behind(operation, &CCondition::Unary, value)) return false;
        if (operation == '!') value = !value;
        if (operation == '-') value = int32_t(-int64_t(value));
        if (operation == '~') value = ~value;
        return true;
    }

    bool Primary(int32_t& value) {
        const TToken& token = line_.GetToken();
        if (token.code == '(') return Behind('(', &CCondition::Conditional, value) && Take(')');
        if (token.code != tokenInteger && token.code != tokenIdentifier)
            return line_.Fail(token, errorInvalidExpression);
        if (token.flags & flagOverflow) {
            SetParseError(errorIntegerTooBig);
            return line_.Fail(token);
        }
        value = token.integer;
        return Take(token.code);
    }

    // What stands behind the token, one level deeper.
    bool Behind(int code, bool (CCondition::*rule)(int32_t&), int32_t& value) {
        if (!Take(code)) return false;
        if (depth_ == maxConditionDepth) return line_.Fail(line_.GetCurrentToken(), errorInvalidExpression);
        ++depth_;
        const bool succeeded = (this->*rule)(value);
        --depth_;
        return succeeded;
    }

    bool Take(int code) {
        if (!line_.ExpectToken(code)) return false;
        line_.NextToken();
        return true;
    }

    TParser& line_;
    int depth_ = 0;
};

}

bool ParseConditionalExpr(TParser& line, int32_t& value) { return CCondition(line).Conditional(value); }

}
