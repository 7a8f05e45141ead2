#include "bevo/code/constants.h"
#include "bevo/compiler.h"
#include "bevo/source/keywords.h"
#include "common/basic/truths.h"

// a + b * 2 = c And d: operators that bind at least as tightly as `loosest`. Comparisons don't follow each other.
OperandRef CBasicCompiler::ParseCondition(int loosest) {
    OperandRef left = ParsePrefixed();
    for (int tightest = basic::productLevel;;) {
        const int operation = PeekToken().kind, level = levelOf(operatorOf(operation));
        if (level < loosest || level > tightest) return left;
        NextToken();
        left = ParseOperator(std::move(left), operation, level);
        tightest = level == basic::comparisonLevel ? level - 1 : level;
    }
}

static basic::Meaning meaningOf(const Operand& value) {
    using enum basic::Meaning;
    return value.type && value.type->code == MOFA_TYPE_BOOLEAN ? boolean : value.isTruth ? truth : number;
}

OperandRef CBasicCompiler::ParseOperator(OperandRef left, int operation, int level) {
    if (asksForTruth(operatorOf(operation), meaningOf(*left))) {
        if (left->isConstant()) return ParseBehindConstant(left, operation, level);
        OperandRef chain = operation == keywordAnd ? code.AndChain(left) : code.OrChain(left);
        left = nullptr;
        chain->last = ParseCondition(level + 1);
        return chain;
    }
    left = code.SettleCondition(left);
    // TRACE <> 0 And check(): a constant that is false leaves no code of the right side. But (LEDS = 1) Or mask has
    // bits.
    std::optional<Emitter::Suppression> suppression;
    if (operation == keywordAnd && left->isConstant() && left->isTruth && !left->value) {
        code.SpillRegister();
        suppression.emplace(emitter);
    }
    const OperandRef right = code.SettleCondition(ParseCondition(level + 1));
    if (level == basic::comparisonLevel) return code.Compare(operation, left, right);
    if (operation == '+' && left->type && right->type && isString(left->type) && isString(right->type))
        return code.Concatenate(std::move(left), right);
    const bool isTruth = joinsTruths(operatorOf(operation), meaningOf(*left), meaningOf(*right));
    OperandRef result = code.BinaryOperation(operation, left, right);
    if (suppression) result = code.IntegerConstant(0);
    result->isTruth = isTruth;
    return result;
}

// Not RELEASE And verbose: the constant decides, so that the right side leaves no code, or the right side does.
OperandRef CBasicCompiler::ParseBehindConstant(const OperandRef& left, int operation, int level) {
    const bool isDecided = (ConstantAsInteger(*left) != 0) == (operation == keywordOr);
    if (isDecided) {
        code.SpillRegister();
        const Emitter::Suppression suppression(emitter);
        ParseCondition(level + 1);
        return left;
    }
    const OperandRef right = ParseCondition(level + 1);
    code.RequireCondition(*right);
    if (right->isConstant()) return code.LogicalNot(code.LogicalNot(right));
    if (right->type == program.types.boolean()) return right;
    return code.Compare(tokenNotEqual, right, code.IntegerConstant(0));
}

OperandRef CBasicCompiler::ParsePrefixed() {
    const int operation = PeekToken().kind;
    if (operation != '+' && operation != '-' && operation != keywordNot) return ParsePostfix();
    const Nesting level(*this);
    NextToken();
    const OperandRef value = ParsePrefixed();
    if (operation == '+') return value;
    if (operation == '-') return code.UnaryOperation(operation, code.SettleCondition(value));
    const bool isLogical = asksForTruth(operatorOf(operation), meaningOf(*value));
    return isLogical ? code.LogicalNot(value) : code.UnaryOperation(operation, value);
}

// a(1, 2).count
OperandRef CBasicCompiler::ParsePostfix() {
    const Nesting level(*this);
    OperandRef value = ParsePrimary();
    while (true) {
        if (AcceptToken('(')) {
            if (program.current && value->isVariable() && value->variable == program.current->result)
                RaiseError(1038, "recursive calls are not supported");
            do {
                if (!value->type || value->type->code != MOFA_TYPE_ARRAY) RaiseError(1009, "you can only index arrays");
                value = code.Index(value, ParseExpression());
            } while (AcceptToken(','));
            ExpectToken(')');
        } else if (AcceptToken('.')) {
            if (!value->type || value->type->code != MOFA_TYPE_STRUCT)
                RaiseError(1009, "you can only get member of structures");
            const Token member = ExpectName();
            value = code.Member(value, *member.name, member.text);
        } else {
            return value;
        }
    }
}

OperandRef CBasicCompiler::ParsePrimary() {
    const Token token = PeekToken();
    switch (token.kind) {
    case '(': {
        NextToken();
        OperandRef value = ParseCondition();
        ExpectToken(')');
        return value;
    }
    case tokenString: NextToken(); return code.StringConstant(std::string(token.text));
    case tokenInteger: NextToken(); return code.IntegerConstant(token.integer);
    case tokenReal: NextToken(); return code.RealConstant(token.real);
    case tokenName: return ParseName();
    case keywordTrue:
    case keywordFalse: NextToken(); return code.TruthConstant(token.kind == keywordTrue);
    case keywordSizeOf: return ParseSizeOf();
    case keywordCountOf: return ParseCountOf();
    }
    // The second "/" of a line that begins with "//" is no fault of the statement above.
    const SourcePosition& last = lastToken.position;
    if (last.source == position.source && last.line > position.line) position = last;
    NextToken(); // warns of a header that has ended within a procedure, such as "Sub f()" without "Declare"
    RaiseError(1006, "invalid expression (unexpected '%s')", token.text);
}

OperandRef CBasicCompiler::ParseName() {
    const Token name = NextToken();
    const Symbol* symbol = Program::FindSymbol(*name.name);
    if (!symbol) RaiseError(1013, "undeclared identifier '%s'", name.text);
    if (symbol->kind == Symbol::namesObject) {
        const PlatformObject& object = *symbol->object;
        ExpectToken('.');
        const Token member = ExpectName();
        const auto found = object.members.find(member.name);
        if (found == object.members.end())
            RaiseError(1013, "'%s' is not member of '%s' object", member.text, object.name);
        symbol = &found->second;
    }
    if (symbol->kind == Symbol::namesValue) return symbol->value;
    if (symbol->kind != Symbol::namesProcedure)
        RaiseError(1014, "identifier '%s' is not constant, variable, property or function", name.text);

    FUNCTION& procedure = *symbol->procedure;
    if (&procedure != program.current) return ParseCall(procedure);
    if (!procedure.result) RaiseError(1038, "recursive calls are not supported");
    return makeOperand(*procedure.result);
}

// area(2, 3); without arguments, or where the platform allows it, parentheses may be left out.
OperandRef CBasicCompiler::ParseCall(FUNCTION& procedure) {
    if (procedure.kind == FUNCTION::eventHandler) RaiseError(1033, "event handlers cannot be called");
    const bool isOptional = procedure.parameters.empty() || preprocessor.IsDefined("__optparenthes");
    const bool hasParentheses = isOptional ? AcceptToken('(') : ExpectToken('(').kind == '(';
    OperandList arguments;
    const bool isEmpty = hasParentheses ? PeekToken().kind == ')' : procedure.parameters.empty();
    if (!isEmpty) {
        do
            arguments.push_back(ParseExpression());
        while (AcceptToken(','));
    }
    if (hasParentheses) ExpectToken(')');
    if (arguments.size() != procedure.parameters.size())
        RaiseError(1030, "Function '%s' expects %d arguments (%d passed)", procedure.name, procedure.parameters.size(),
                   arguments.size());

    OperandRef call = code.NewCall(procedure, std::move(arguments));
    if (call->isConstant()) return call;
    if (!program.current) RaiseError(1023, "Only intrinsic function calls are allowed at global scope");
    call->isStrict = true;
    return call;
}

// SizeOf(Word), SizeOf(String(10))
OperandRef CBasicCompiler::ParseSizeOf() {
    NextToken();
    ExpectToken('(');
    const std::vector<uint32_t> outer = ParseDimensions();
    const DATA_TYPE* type = ParseTypeWithDimensions(outer);
    ExpectToken(')');
    return code.IntegerConstant(type->payload);
}

// Only the type of the expression counts, so it leaves no code.
OperandRef CBasicCompiler::ParseCountOf() {
    NextToken();
    ExpectToken('(');
    code.SpillRegister();
    const DATA_TYPE* type = nullptr;
    {
        const Emitter::Suppression suppression(emitter);
        type = ParseExpression()->type;
    }
    if (!type) RaiseError(1009, "subroutines cannot be used in expressions");
    ExpectToken(')');
    return code.IntegerConstant(ElementCount(type));
}
