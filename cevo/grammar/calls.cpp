// Calls, and the copies that stand for arguments which a reference can't lead to.

#include "cevo/compiler.h"

namespace cevo {

// (a, b)
Value CCompiler::ParseCallSuffix(const Value& callee) {
    NextToken();
    if (kindOf(*callee) != EKvCodeGenValue_Function) Raise(errorNotAFunction);
    const Function function = com::get(*callee, &IKvCodeGenValue::get_Function);
    RecordCallee(*function);
    const Type type = resultOf(*typeOf(*function));
    const Variable result = kindOf(*type) == EKvType_Void
                                ? nullptr
                                : com::get(*variables_, &IKvVariableMgr::CreateTempVariable, type.get());

    std::vector<Value> arguments = ParseArguments(*function);
    const std::vector<TPassedCopy> copies = PassCopies(*function, arguments);
    const Ref<IKvCodeGenValueList> list = com::get(*generator_, &IKvCodeGenMgr::CreateValueList);
    for (const Value& argument : arguments)
        check(list->Add(argument.get()));

    CheckHResult(generator_->CreateCallTacEx(function.get(), result.get(), list.get()));
    for (const TPassedCopy& copy : copies)
        BringBack(copy);
    return result ? ValueOf(result) : NoValue();
}

// Up to the ")", and the default values for those that are left out.
std::vector<Value> CCompiler::ParseArguments(IKvFunction& function) {
    const Ref<IKvVariableList> parameters = com::get(function, &IKvFunction::get_ArgumentList);
    const ULONG_PTR wanted = com::get(*parameters, &IKvVariableList::get_Count);
    const bool isSystem = isSyscall(*typeOf(function));
    std::vector<Value> arguments;
    for (bool follows = Peek() != ')'; follows; follows = Accept(',')) {
        Value argument = Settled(ParseAssignment());
        if (arguments.size() < wanted) {
            const Type parameter = typeOf(*com::get(*parameters, &IKvVariableList::get_Item, arguments.size()));
            CheckInitializerType(*parameter, argument);
            if (LacksRoom(*parameter, *argument) && !isSystem) argument = CopyAs(operandType(*parameter), argument);
        }
        arguments.push_back(std::move(argument));
    }
    Take(')');
    const ULONG_PTR given = arguments.size();
    if (given == wanted) return arguments;

    const Ref<IKvValueList> defaults = com::get(function, &IKvFunction::get_ArgumentDefaultValueList);
    const ULONG_PTR defaultCount = com::get(*defaults, &IKvValueList::get_Count);
    if (given > wanted || wanted - given > defaultCount) Raise(errorArgumentCount, wanted, given);
    for (ULONG_PTR index = defaultCount - (wanted - given); index < defaultCount; ++index)
        arguments.push_back(ValueOf(com::get(*defaults, &IKvValueList::get_Item, index)));
    return arguments;
}

// add(a + b): the function may make the text longer. It is joined in the parameter's room at once.
bool CCompiler::LacksRoom(IKvType& parameter, IKvCodeGenValue& text) {
    if (kindOf(parameter) != EKvType_Reference || !LiesInCopy(text)) return false;
    const Type wanted = operandType(parameter), given = operandType(*com::get(text, &IKvCodeGenValue::get_Type));
    return kindOf(*wanted) == EKvType_String && kindOf(*given) == EKvType_String && sizeOf(*given) < sizeOf(*wanted);
}

// A local variable that no instruction has named yet holds anything.
static bool isUnset(IKvCodeGenValue& value) {
    const Variable variable = com::get(value, &IKvCodeGenValue::get_Variable);
    return com::get(*variable, &IKvVariable::get_VariableKind) == EKvVariable_Local &&
           !com::get(*variable, &IKvVariable::get_IsStatic) && com::get(*variable, &IKvVariable::get_TacRefCount) == 0;
}

// unsigned day, minute, second;
// clock.now(day, minute, second);
// The clock writes its seconds as a byte: it gets a copy of that type. System calls that have a result or take a text
// are left alone, for nearly all of them only read.
std::vector<TPassedCopy> CCompiler::PassCopies(IKvFunction& function, std::vector<Value>& arguments) {
    const Type type = typeOf(function);
    const bool isSystem = isSyscall(*type);
    std::vector<TPassedCopy> copies;
    if (isSystem && kindOf(*resultOf(*type)) != EKvType_Void) return copies;

    const Ref<IKvVariableList> parameters = com::get(function, &IKvFunction::get_ArgumentList);
    for (ULONG_PTR index = 0; index < arguments.size(); ++index) {
        Value& argument = arguments[index];
        const Type parameter = typeOf(*com::get(*parameters, &IKvVariableList::get_Item, index));
        if (!IsChangedAsCopy(*parameter, argument)) continue;
        const Type wanted = operandType(*parameter);
        if (isSystem && !isNumeric(*wanted)) continue;

        TPassedCopy passed{argument};
        if (kindOf(*wanted) == EKvType_String) { // and the argument an array, which may be the longer one
            const uint32_t length = std::min(sizeOf(*operandType(*TypeOf(argument))), longestString);
            passed.copy = CopyAs(StringType(std::max(capacityOf(*wanted), length)), argument);
            passed.before = CopyAs(StringType(length), passed.copy);
        } else {
            const bool isSurelyWritten = isSystem || isUnset(*argument) || kindOf(*wanted) == EKvType_Array;
            passed.copy = CopyAs(wanted, argument);
            if (!isSurelyWritten) passed.before = CopyAs(wanted, passed.copy);
        }
        argument = passed.copy;
        copies.push_back(std::move(passed));
    }
    return copies;
}

// Whether the argument is a variable that the parameter can't refer to, and takes back what the function makes of a
// copy. A number behind a "string&" doesn't.
bool CCompiler::IsChangedAsCopy(IKvType& parameter, const Value& argument) {
    if (kindOf(parameter) != EKvType_Reference || kindOf(*argument) != EKvCodeGenValue_Variable ||
        LiesInCopy(*argument))
        return false;
    const Type type = TypeOf(argument), own = operandType(*type), wanted = operandType(parameter);
    const bool isBitField = kindOf(*modified(*type, EKvModifyType_FullDereference)) == EKvType_BitField;
    if (!isBitField && call(*moves_, &IKvMoveMgr::CanMoveRef, &parameter, type.get()) == EKvCanMoveRef_Implicit)
        return false;
    switch (kindOf(*wanted)) {
    case EKvType_String: return !isNumeric(*own) && !hasHeaders(*own);
    case EKvType_Pointer: return kindOf(*own) == EKvType_Pointer;
    case EKvType_Array: return kindOf(*own) == EKvType_Array; // a shorter one
    default: return isNumeric(*wanted);
    }
}

// A variable that the function hasn't touched keeps all of its bits, also those that the copy had no room for.
void CCompiler::BringBack(const TPassedCopy& passed) {
    if (!passed.before) return Move(passed.argument, passed.copy);
    const Block unchanged = CreateBlock("!_unchanged");
    const Value isChanged = com::get(*passed.copy, &IKvCodeGenValue::Clone);
    CheckHResult(operators_->CodeGenRelationalOperator(EKvRelOp_Ne, isChanged.get(), passed.before.get()));
    JumpIf(false, isChanged, unchanged);
    Move(passed.argument, passed.copy);
    FallIntoBlock(unchanged);
}

}
