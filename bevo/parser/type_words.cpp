#include "bevo/code/constants.h"
#include "bevo/compiler.h"

DATA_TYPE* CBasicCompiler::ParseType() {
    const Token word = NextToken();
    const auto simple = [&](MOFA_DATA_TYPES code) { return program.types.simple(code); };
    switch (word.kind) {
    case keywordBoolean: return simple(MOFA_TYPE_BOOLEAN);
    case keywordByte: return simple(MOFA_TYPE_BYTE);
    case keywordChar: return simple(MOFA_TYPE_CHAR);
    case keywordWord: return simple(MOFA_TYPE_WORD);
    case keywordShort: return simple(MOFA_TYPE_SHORT);
    case keywordDword: return simple(MOFA_TYPE_DWORD);
    case keywordLong: return simple(MOFA_TYPE_LONG);
    case keywordReal: return simple(MOFA_TYPE_REAL);
    case keywordString: return ParseStringCapacity();
    case keywordEnum: return TypeReference(ExpectName(), MOFA_TYPE_ENUM);
    case keywordType: return TypeReference(ExpectName(), MOFA_TYPE_STRUCT);
    case tokenName: return TypeReference(word);
    }
    RaiseErrorAt(word, 1006, "type expected");
}

// The type of x(2, 3) As Byte(4): `outer` is 2, 3.
DATA_TYPE* CBasicCompiler::ParseTypeWithDimensions(const std::vector<uint32_t>& outer) {
    DATA_TYPE* type = ParseType();
    return ArrayType(ArrayType(type, ParseDimensions()), outer);
}

DATA_TYPE* CBasicCompiler::TypeReference(const Token& name, MOFA_DATA_TYPES required) {
    const Symbol* symbol = Program::FindSymbol(*name.name);
    if (!symbol) RaiseErrorAt(name, 1013, "undeclared identifier '%s'", name.text);
    if (symbol->kind != Symbol::namesType) RaiseErrorAt(name, 1014, "'%s' is not a type", name.text);
    if (required && symbol->type->code != required) RaiseErrorAt(name, 1014, "'%s' type mismatch", name.text);
    return symbol->type;
}

// "String" or "String(20)"
STRING_TYPE* CBasicCompiler::ParseStringCapacity() {
    if (!AcceptToken('(')) return program.types.StringType(STRING_TYPE::maxCapacity);
    const int64_t capacity = ParseConstantInteger();
    if (capacity < 0 || capacity > STRING_TYPE::maxCapacity) RaiseError(1007, "string capacity must not exceed 255");
    ExpectToken(')');
    return program.types.StringType(uint32_t(capacity));
}

std::vector<uint32_t> CBasicCompiler::ParseDimensions() {
    static constexpr size_t limit = 8;
    std::vector<uint32_t> dimensions;
    if (!AcceptToken('(')) return dimensions;
    do {
        if (dimensions.size() == limit) RaiseError(1020, "Too many array dimensions (%d max)", limit);
        const int64_t count = ParseConstantInteger();
        if (count < 0 || count > INT32_MAX) RaiseError(1007, "integer constant is too big");
        dimensions.push_back(uint32_t(count));
    } while (AcceptToken(','));
    ExpectToken(')');
    return dimensions;
}

// Of (2, 3) the array has 2 elements, each an array of 3.
DATA_TYPE* CBasicCompiler::ArrayType(DATA_TYPE* element, const std::vector<uint32_t>& dimensions) {
    for (auto count = dimensions.rbegin(); count != dimensions.rend(); ++count) {
        element = program.types.ArrayType(element, *count);
        if (!element) RaiseError(1007, "integer constant is too big");
    }
    return element;
}

int64_t CBasicCompiler::ParseConstantInteger() {
    const OperandRef value = ParseExpression();
    if (!value->isConstant()) RaiseError(1008, "constant numeric expression expected (not constant)");
    const MOFA_DATA_TYPES type = value->type->code;
    if (type < MOFA_TYPE_BYTE || type > MOFA_TYPE_LONG)
        RaiseError(1008, "constant numeric expression expected (not numeric)");
    return ConstantAsInteger(*value);
}
