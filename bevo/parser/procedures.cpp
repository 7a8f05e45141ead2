#include "bevo/compiler.h"

// Function, Sub, Syscall or Event: [ "(" number ")" ] name [ "." member ] [ arguments ] [ "As" type ]
FUNCTION& CBasicCompiler::ParseHeading() {
    const int keyword = NextToken().kind;
    uint32_t number = 0;
    std::string_view library;
    if (keyword == keywordSyscall) number = ParseSyscallNumber(library);
    if (keyword == keywordEvent) {
        ExpectToken('(');
        number = ParseNumber();
        ExpectToken(')');
    }

    Token name = ExpectName();
    std::string fullName(name.text);
    PlatformObject* object = nullptr;
    if (AcceptToken('.')) {
        object = &FindOrCreateObject(name);
        name = ExpectName();
        fullName.append(".").append(name.text);
    }

    FUNCTION* known = findProcedure(name, object, keyword, number);
    FUNCTION& procedure = known ? *known : createProcedure(keyword, std::move(fullName), number, library);
    if (!known) {
        Symbol& symbol = object ? object->members[name.name] : program.declare(*name.name, Symbol::namesProcedure);
        symbol.kind = Symbol::namesProcedure;
        symbol.procedure = &procedure;
    }
    ParseArguments(procedure, known);
    ParseResult(procedure, keyword, known);
    return procedure;
}

// An earlier declaration of the procedure, or null.
FUNCTION* CBasicCompiler::findProcedure(const Token& name, const PlatformObject* object, int keyword, uint32_t number) {
    const Symbol* symbol = nullptr;
    if (object) {
        const auto member = object->members.find(name.name);
        if (member != object->members.end()) symbol = &member->second;
    } else {
        symbol = Program::FindSymbol(*name.name);
    }
    if (!symbol) return nullptr;
    if (symbol->kind != Symbol::namesProcedure)
        RaiseError(1010, "redefinition of identifier '%s' (not a function)", name.text);

    FUNCTION* procedure = symbol->procedure;
    const bool isSyscall = procedure->kind == FUNCTION::syscall, isEvent = procedure->kind == FUNCTION::eventHandler;
    if (keyword == keywordSyscall && !(isSyscall && static_cast<SYSCALL*>(procedure)->number == number))
        RaiseError(1010, "redefinition of identifier '%s' (different syscall index)", name.text);
    if (keyword == keywordEvent && !(isEvent && static_cast<EVENT_HANDLER*>(procedure)->number == number))
        RaiseError(1010, "redefinition of identifier '%s' (different event index)", name.text);
    return procedure;
}

FUNCTION& CBasicCompiler::createProcedure(int keyword, std::string name, uint32_t number, std::string_view library) {
    if (keyword == keywordSyscall) {
        SYSCALL& syscall = program.syscalls.emplace_back(std::move(name), number);
        syscall.library = library;
        return syscall;
    }
    if (keyword == keywordEvent) {
        program.functions.push_back(std::make_unique<EVENT_HANDLER>(std::move(name), number));
    } else {
        const auto kind = keyword == keywordFunction ? FUNCTION::function : FUNCTION::subroutine;
        program.functions.push_back(std::make_unique<NORMAL_FUNCTION>(kind, std::move(name)));
    }
    NORMAL_FUNCTION& procedure = *program.functions.back();
    procedure.address = &emitter.NewCodeAddress({.kind = AddressTag::entry, .name = procedure.name});
    return procedure;
}

// Numbers of system calls and events have 16 bits.
uint32_t CBasicCompiler::ParseNumber() {
    const int64_t number = ParseConstantInteger();
    if (number < 0 || number > UINT16_MAX) RaiseError(1007, "integer constant is too big");
    return uint32_t(number);
}

// (20), (20, "lcd.kpl") for a library that callers need, or (20, "lcd.kpl"+) for one that every program needs
uint32_t CBasicCompiler::ParseSyscallNumber(std::string_view& library) {
    ExpectToken('(');
    const uint32_t number = ParseNumber();
    if (AcceptToken(',')) {
        const std::string_view text = ExpectToken(tokenString).text;
        const bool isAlwaysNeeded = AcceptToken('+');
        if (!preprocessor.IsDefined("__notdl")) {
            if (isAlwaysNeeded)
                program.libraries.emplace(text);
            else
                library = text;
        }
    }
    ExpectToken(')');
    return number;
}

// Without parentheses the list ends where nothing looks like an argument.
void CBasicCompiler::ParseArguments(FUNCTION& procedure, bool isRedeclaration) {
    size_t count = 0;
    const bool hasParentheses = AcceptToken('(');
    if (hasParentheses || !preprocessor.IsDefined("__optparenthes")) {
        do {
            bool isByRef = false;
            const bool hasPassing = ParsePassing(isByRef);
            if (!count && !hasPassing && PeekToken().kind != tokenName) break;
            if (!isByRef && PeekToken().kind == tokenName) {
                const int next = PeekToken(1).kind;
                if (next != keywordAs && !(hasParentheses && next == '(')) break;
            }
            ParseArgument(procedure, count++, isRedeclaration, isByRef);
        } while (AcceptToken(','));
    }
    if (hasParentheses) ExpectToken(')');
    if (isRedeclaration && count != procedure.parameters.size())
        RaiseError(1012, "function '%s' does not take %d arguments", procedure.name, count);
}

bool CBasicCompiler::ParsePassing(bool& isByRef) {
    const bool byRef = AcceptToken(keywordByRef), byVal = AcceptToken(keywordByVal), byPtr = AcceptToken(keywordByPtr);
    isByRef = byRef || byPtr;
    if (isByRef && byVal) RaiseError(1006, "ByRef and ByVal cannot be applied simultaneously");
    return isByRef || byVal;
}

void CBasicCompiler::ParseArgument(FUNCTION& procedure, size_t place, bool isRedeclaration, bool isByRef) {
    const Token name = ExpectName();
    const std::vector<uint32_t> dimensions = ParseDimensions();
    DATA_TYPE* type = nullptr;
    if (!isByRef || PeekToken().kind == keywordAs) {
        ExpectToken(keywordAs);
        type = ParseTypeWithDimensions(dimensions);
    } else if (!inPlatformHeader) {
        RaiseError(1006, "ByRef without type can only be used in platform headers");
    }

    if (!isRedeclaration) {
        procedure.parameters.push_back(NewParameter(procedure, name.text, type, isByRef, place));
        return;
    }
    if (place >= procedure.parameters.size())
        RaiseError(1012, "argument count mismatch for function '%s'", procedure.name);
    Variable& argument = *procedure.parameters[place];
    if (argument.isByRef() != isByRef || argument.type != type)
        RaiseError(1012, "argument '%s' mismatches previous declaration", name.text);
    argument.name = name.text;
}

// System calls find their arguments at fixed places, which the linker needn't know.
Variable* CBasicCompiler::NewParameter(const FUNCTION& procedure, std::string_view name, DATA_TYPE* type, bool isByRef,
                                       size_t place) {
    AddressTag tag;
    if (procedure.kind != FUNCTION::syscall)
        tag = {.kind = AddressTag::argument, .number = uint32_t(place), .procedure = &procedure.name};
    return &code.NewVariable(isByRef ? MOFA_VAR_ARGUMENT | MOFA_VAR_BYREF : MOFA_VAR_ARGUMENT, name, type, tag);
}

void CBasicCompiler::ParseResult(FUNCTION& procedure, int keyword, bool isRedeclaration) {
    DATA_TYPE* type = nullptr;
    if (AcceptToken(keywordAs)) {
        if (keyword == keywordSub) RaiseError(1006, "subroutines cannot have return values");
        type = ParseType();
        if (PeekToken().kind == '(' && isOnLineOf(PeekToken(), lastToken.position))
            RaiseError(1009, "a function's result cannot be an array");
    } else if (keyword == keywordFunction) {
        RaiseError(1006, "functions must have return values");
    }
    if (!isRedeclaration) {
        if (type)
            procedure.result = NewParameter(procedure, procedure.name, type, true, procedure.parameters.size() + 1);
        return;
    }
    if (type && !procedure.result)
        RaiseError(1012, "function '%s' previously declared as subroutine, now is seen as function", procedure.name);
    if (!type && procedure.result)
        RaiseError(1012, "function '%s' previously declared as function, now is seen as subroutine", procedure.name);
    if (type != procedure.resultType())
        RaiseError(1012, "retval of function '%s' mismatches previous declaration", procedure.name);
}

void CBasicCompiler::ParseDefinition(bool isPublic) {
    const int keyword = PeekToken().kind;
    FUNCTION& heading = ParseHeading();
    if (heading.kind == FUNCTION::syscall || static_cast<NORMAL_FUNCTION&>(heading).address->isDefined())
        RaiseError(1011, "'%s' already has body", heading.name);
    auto& procedure = static_cast<NORMAL_FUNCTION&>(heading);

    program.current = &procedure;
    OpenScope(keyword);
    emitter.DefineLabel(*procedure.address);
    if (isPublic) procedure.address->flags |= MOFA_ADDR_PUBLIC;
    for (Variable* parameter : procedure.parameters)
        declareParameter(*parameter, isPublic);
    if (procedure.result) {
        declareParameter(*procedure.result, isPublic);
        position = PeekToken().position; // where a step into the function leads
        RecordLine();
        code.ClearResult(*procedure.result);
    }

    ParseStatements();
    ExpectToken(keywordEnd);
    ExpectToken(keyword);
    emitter.EmitByte(pcode::RET);
    program.current = nullptr;
    CloseScope();
}

// Inside the body the variable that callers fill is a local one; the procedure's own name is its result.
void CBasicCompiler::declareParameter(Variable& parameter, bool isPublic) {
    Name& name = preprocessor.names().find(parameter.name);
    if (program.findInScope(name)) RaiseError(1010, "'%s' is already defined", parameter.name);
    const OperandRef local = makeOperand(parameter);
    code.AllocateVariable(*local, isPublic);
    program.declareValue(name, local);
}

// The arguments and the place of the result follow each other from address 0 on.
void CBasicCompiler::ParseSyscall() {
    const FUNCTION& syscall = ParseHeading();
    uint32_t size = 0;
    const auto place = [&](Variable& parameter) {
        parameter.address->value = size;
        size += parameter.isByRef() ? emitter.widths.data : parameter.type->size;
    };
    for (Variable* parameter : syscall.parameters)
        place(*parameter);
    if (syscall.result) place(*syscall.result);
    program.platformAllocSize = std::max(program.platformAllocSize, size);
}

// Property lcd.contrast  Get = Syscall(30) As Byte  Set = Syscall(31) (value As Byte)  End Property
void CBasicCompiler::ParseProperty() {
    NextToken();
    const Token objectName = ExpectName();
    PlatformObject& object = FindOrCreateObject(objectName);
    ExpectToken('.');
    const Token name = ExpectName();
    if (object.members.count(name.name)) RaiseError(1010, "redefinition of identifier '%s'", name.text);

    Property& property = program.properties.emplace_back(name.text);
    const OperandRef operand = makeOperand(OperandKind::property, nullptr);
    operand->property = &property;
    object.properties.push_back(&property);
    object.members[name.name].value = operand;

    const std::string fullName = std::string(object.name) + "." + std::string(name.text);
    while (true) {
        if (AcceptToken(keywordGet))
            ParseGetter(property, fullName);
        else if (AcceptToken(keywordSet))
            ParseSetter(property, fullName);
        else
            break;
    }
    if (!property.getter && !property.setter)
        RaiseError(1006, "property '%s' has neither 'get' nor 'set' method", name.text);
    operand->type = property.type;
    ExpectToken(keywordEnd);
    ExpectToken(keywordProperty);
}

// "= Syscall(30)"
SYSCALL& CBasicCompiler::ParseAccessor(std::string name) {
    ExpectToken('=');
    ExpectToken(keywordSyscall);
    std::string_view library;
    const uint32_t number = ParseSyscallNumber(library);
    return static_cast<SYSCALL&>(createProcedure(keywordSyscall, std::move(name), number, library));
}

void CBasicCompiler::ParseGetter(Property& property, const std::string& name) {
    if (property.getter) RaiseError(1010, "'get' method for property '%s' is already defined", property.name);
    property.getter = &ParseAccessor("get_" + name);
    if (AcceptToken('(')) ExpectToken(')');
    ExpectToken(keywordAs);
    property.type = ParseType();
    property.getter->result = NewParameter(*property.getter, property.getter->name, property.type, true, 1);
}

void CBasicCompiler::ParseSetter(Property& property, const std::string& name) {
    if (property.setter) RaiseError(1010, "'set' method for property '%s' is already defined", property.name);
    property.setter = &ParseAccessor("set_" + name);
    const bool hasParentheses = AcceptToken('(');
    bool isByRef = false;
    ParsePassing(isByRef);
    const Token value = ExpectName();
    const std::vector<uint32_t> dimensions = ParseDimensions();
    ExpectToken(keywordAs);
    DATA_TYPE* type = ParseTypeWithDimensions(dimensions);
    if (hasParentheses) ExpectToken(')');

    property.setter->parameters.push_back(NewParameter(*property.setter, value.text, type, isByRef, 0));
    if (!property.type) property.type = type;
}
