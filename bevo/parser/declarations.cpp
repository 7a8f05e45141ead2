#include "bevo/code/constants.h"
#include "bevo/compiler.h"

// Initialisation outside procedures goes into its own section, which runs before anything else.
class CBasicCompiler::InitialisationCode {
public:
    explicit InitialisationCode(CBasicCompiler& compiler) : emitter_(compiler.emitter) {
        if (compiler.program.isGlobal()) emitter_.SelectSection(MOFA_SECTION_INIT);
    }
    ~InitialisationCode() { emitter_.SelectSection(MOFA_SECTION_CODE); }

private:
    Emitter& emitter_;
};

// Dim a, b(3) As Byte = {1, 2, 3}
void CBasicCompiler::ParseDim(bool isPublic) {
    const bool isDefinition = NextToken().kind == keywordDim;
    const bool isByRef = AcceptToken(keywordRef);

    struct Declared {
        Token name;
        std::vector<uint32_t> dimensions;
    };
    std::vector<Declared> declared;
    do {
        const Token name = ExpectName();
        declared.push_back({name, ParseDimensions()});
    } while (AcceptToken(','));
    ExpectToken(keywordAs);
    DATA_TYPE* element = ParseTypeWithDimensions({});

    const InitialisationCode section(*this);
    OperandRef variable;
    for (const Declared& each : declared)
        variable = declareVariable(each.name, ArrayType(element, each.dimensions), isByRef, isDefinition, isPublic);
    if (!AcceptToken('=')) return;
    if (isByRef && isDefinition) { // a value would go wherever the new reference happens to lead
        ExpectToken(keywordRef);
        bindReference(variable);
    } else {
        // Outside procedures new variables are empty, and texts always are. All else holds what the memory held before.
        const bool holdsAnything = isDefinition && program.current && !isString(element);
        size_t ahead = 0;
        if (holdsAnything && PeekToken().kind == '{' && hasGapsAhead(*variable->type, ahead)) code.Clear(variable);
        ParseNewValue(variable);
    }
}

OperandRef CBasicCompiler::declareVariable(const Token& name, DATA_TYPE* type, bool isByRef, bool isDefinition,
                                           bool isPublic) {
    OperandRef variable = findVariable(name, type, isByRef, isDefinition);
    if (!variable) {
        AddressTag tag{.kind = AddressTag::variable, .name = name.text};
        if (isDefinition && program.current) {
            tag.kind = AddressTag::local;
            tag.number = nextLocal++;
            tag.procedure = &program.current->name;
        }
        variable = makeOperand(code.NewVariable(isByRef ? MOFA_VAR_BYREF : 0, name.text, type, tag));
        program.declareValue(*name.name, variable);
        if (isByRef && program.isGlobal()) program.hasGlobalReference = true;
    }
    if (isDefinition) {
        code.AllocateVariable(*variable, isPublic);
        if (!isByRef) code.InitVariable(variable);
    }
    return variable;
}

// An earlier declaration in the innermost scope, or null.
OperandRef CBasicCompiler::findVariable(const Token& name, DATA_TYPE* type, bool isByRef, bool isDefinition) {
    const Symbol* known = program.findInScope(*name.name);
    if (!known) return {};
    if (known->kind != Symbol::namesValue || !known->value->isVariable())
        RaiseError(1010, "'%s' is already defined (not variable)", name.text);
    const Variable& variable = *known->value->variable;
    if (isDefinition && variable.address->isDefined()) RaiseError(1010, "'%s' is already defined", name.text);
    if (variable.isByRef() != isByRef || known->value->type != type)
        RaiseError(1010, "redefinition of '%s': type mismatch", name.text);
    return known->value;
}

// Dim Ref length As Word = Ref packet(4): a number may be wider than an array's elements where it still lies in the
// array. Of an index that only the running program knows, any might do.
static bool liesInArray(const DATA_TYPE* number, const Operand& element) {
    if (!element.base || !canReferTo(element.type, number)) return false;
    const DATA_TYPE* whole = element.base->type;
    Part part{element.base->type, 0};
    for (const OperandRef& index : element.items) {
        whole = part.type;
        part = partOf(*whole, index->isConstant() ? uint32_t(ConstantAsInteger(*index)) : 0);
    }
    const uint32_t offset = element.isVariable() ? element.variable->address->value : part.offset;
    return whole->code == MOFA_TYPE_ARRAY && uint64_t(offset) + number->size <= whole->size;
}

// r = Ref x: the variable refers to x from now on.
void CBasicCompiler::bindReference(const OperandRef& variable) {
    if (!variable->isVariable() || !variable->variable->isByRef())
        RaiseError(1035, "on the left of '= ref' there must be a reference to variable");
    const OperandRef target = ParseExpression();
    const bool isPlace = target->isVariable() ? !target->variable->isTemporary() : target->is(OperandKind::element);
    if (!isPlace) RaiseError(1037, "you can only get reference of variable");
    if (!canReferTo(variable->type, target->type) && !liesInArray(variable->type, *target))
        RaiseError(1036, "reference type mismatch: required:'%s', passed: '%s'", nameOf(variable->type),
                   nameOf(target->type));
    code.PassReference(*variable->variable, target);
}

// Whether the braces that begin so many tokens ahead leave out a part of such a variable: {{1, 2}, , {5}}. Then `ahead`
// is behind them. Broken ones are left to whoever parses them.
bool CBasicCompiler::hasGapsAhead(const DATA_TYPE& type, size_t& ahead) {
    const Nesting level(*this);
    const bool hasParts = type.code == MOFA_TYPE_ARRAY || type.code == MOFA_TYPE_STRUCT;
    const uint32_t count = ElementCount(&type);
    uint32_t index = 0, given = 0;
    int parentheses = 0;
    bool hasValue = false, hasGaps = false;
    ++ahead;
    while (true) {
        const int kind = PeekToken(ahead).kind;
        if (kind == tokenEnd || kind == keywordEnd) return false;
        if (kind == '{') {
            hasGaps |= hasGapsAhead(hasParts && index < count ? *partOf(type, index).type : type, ahead);
            hasValue = true;
            continue;
        }
        ++ahead;
        if (parentheses || (kind != ',' && kind != '}')) {
            parentheses += (kind == '(') - (kind == ')');
            hasValue = true;
            continue;
        }
        given += std::exchange(hasValue, false);
        if (kind == '}') return hasGaps || given < count;
        ++index;
    }
}

// {1, 2, {3, 4}}; an element that is left out keeps its value.
void CBasicCompiler::ParseInitializer(const OperandRef& target) {
    const Nesting level(*this);
    ExpectToken('{');
    if (!target->type || (target->type->code != MOFA_TYPE_ARRAY && target->type->code != MOFA_TYPE_STRUCT))
        RaiseError(1009, "you can only index arrays");
    code.SettleIndices(*target);
    for (int64_t index = 0; !AcceptToken('}');) {
        if (AcceptToken(',')) {
            ++index;
            continue;
        }
        const OperandRef element = code.Index(target, code.IntegerConstant(index));
        if (PeekToken().kind == '{')
            ParseInitializer(element);
        else
            code.Assign(element, ParseExpression());
        if (PeekToken().kind != ',' && PeekToken().kind != '}') ExpectToken('}');
    }
}

const Token& CBasicCompiler::ExpectNewName() {
    const Token& name = ExpectName();
    if (program.findInScope(*name.name)) RaiseError(1010, "'%s' is already defined", name.text);
    return name;
}

// Const K = 7
void CBasicCompiler::ParseConst() {
    NextToken();
    const Token name = ExpectNewName();
    ExpectToken('=');
    const OperandRef value = ParseExpression();
    if (!value->isConstant()) RaiseError(1008, "constant expression expected");
    program.declareValue(*name.name, value);
}

// Enum Colour  red  green = 5, blue  End Enum. The last member decides how large the type is, so its name means nothing
// before.
void CBasicCompiler::ParseEnum() {
    NextToken();
    const Token name = ExpectNewName();
    ENUM_TYPE& type = *program.types.createEnumeration(std::string(name.text));
    type.isLocal = !program.isGlobal();

    int64_t next = 0, minimum = 0, maximum = 0;
    while (!AcceptToken(keywordEnd)) {
        const Token member = ExpectName();
        position = member.position;
        if (member.name == name.name || program.findInScope(*member.name))
            RaiseError(1010, "'%s' is already defined", member.text);
        const int64_t value = AcceptToken('=') ? ParseConstantInteger() : next;
        AcceptToken(',');
        program.declareValue(*member.name, code.IntegerConstant(value));
        type.members.push_back({member.text, value});
        minimum = std::min(minimum, value);
        maximum = std::max(maximum, value);
        next = value + 1;
    }
    ExpectToken(keywordEnum);

    type.underlying = program.types.ConstantType(minimum, maximum);
    if (!type.underlying) RaiseError(1007, "integer constant is too big");
    type.size = type.payload = type.underlying->size;
    program.declare(*name.name, Symbol::namesType).type = &type;
}

// Type Point  x As Word  y As Word  End Type. Its name means nothing before the end, so that it can't hold itself.
void CBasicCompiler::ParseStruct() {
    NextToken();
    const Token name = ExpectNewName();
    STRUCT_TYPE& type = *program.types.createStructure(std::string(name.text));
    type.isLocal = !program.isGlobal();
    while (!AcceptToken(keywordEnd)) {
        const Token member = ExpectName();
        position = member.position;
        if (type.indices.count(member.name)) RaiseError(1010, "member '%s' is already defined", member.text);
        const std::vector<uint32_t> dimensions = ParseDimensions();
        ExpectToken(keywordAs);
        if (!type.add(*member.name, member.text, ParseTypeWithDimensions(dimensions)))
            RaiseError(1007, "integer constant is too big");
    }
    ExpectToken(keywordType);
    program.declare(*name.name, Symbol::namesType).type = &type;
}

PlatformObject& CBasicCompiler::FindOrCreateObject(const Token& name) {
    if (const Symbol* symbol = Program::FindSymbol(*name.name)) {
        if (symbol->kind != Symbol::namesObject) RaiseError(1010, "'%s' is already defined (not object)", name.text);
        return *symbol->object;
    }
    PlatformObject& object = program.objects.emplace_back();
    object.name = name.text;
    program.declare(*name.name, Symbol::namesObject).object = &object;
    return object;
}
