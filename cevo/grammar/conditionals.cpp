// a ? b : c

#include "cevo/compiler.h"

namespace cevo {

Value CCompiler::ParseConditional() {
    Value condition = ParseBinary();
    if (!Accept('?')) return condition;
    const Nesting level(*this);
    if (!isConstant(*condition)) return ParseBranches(condition);

    float number = 0;
    const bool isNumber = check(moves_->CastValueToFloat(constantOf(*condition).get(), &number)) == S_OK;
    return ParseDecidedBranches(!isNumber || number != 0);
}

// The other branch is only checked.
Value CCompiler::ParseDecidedBranches(bool takesFirst) {
    const auto parse = [&](bool isTaken, Value (CCompiler::*rule)()) {
        if (!isTaken) BeginNoEmit();
        Value value = Settled((this->*rule)());
        if (!isTaken) EndNoEmit();
        return value;
    };
    const Value first = parse(takesFirst, &CCompiler::ParseExpression);
    Take(':');
    const Value second = parse(!takesFirst, &CCompiler::ParseConditional);
    return takesFirst ? first : second;
}

// The result's type is known only behind the second branch: then the first one is taken up again, and gets its end.
Value CCompiler::ParseBranches(const Value& condition) {
    const Block isFalse = CreateBlock("!_cond_false");
    const Block end = CreateBlock("!_cond_end");
    JumpIf(false, condition, isFalse);
    const Value first = Settled(ParseExpression());
    const Block endOfFirst = CurrentBlock();
    Take(':');
    PlaceBlock(isFalse);
    const Value second = Settled(ParseConditional());

    const Type firstType = BranchType(first), secondType = BranchType(second);
    const bool hasResult = kindOf(*firstType) != EKvType_Void || kindOf(*secondType) != EKvType_Void;
    const Value result = hasResult ? CreateTemporary(CommonType(firstType, secondType)) : NoValue();
    if (hasResult) Move(result, second);
    FallIntoBlock(end);
    SetCurrentBlock(endOfFirst);
    if (hasResult) Move(result, first);
    Jump(end);
    SetCurrentBlock(end);
    return result;
}

// A literal counts as a string, any other array as a pointer.
Type CCompiler::BranchType(const Value& branch) {
    const Type type = operandType(*TypeOf(branch));
    if (kindOf(*type) == EKvType_Function) Raise(errorFunctionPointer);
    if (kindOf(*type) != EKvType_Array) return type;
    return isConstant(*branch) ? StringType(sizeOf(*type) - 1) : modified(*type, EKvModifyType_ArrayToPointer);
}

Type CCompiler::CommonType(const Type& first, const Type& second) {
    const bool isFirstString = kindOf(*first) == EKvType_String;
    if (isFirstString != (kindOf(*second) == EKvType_String)) {
        const Type &string = isFirstString ? first : second, &other = isFirstString ? second : first;
        return StringType(std::min(std::max(capacityOf(*string), sizeOf(*other)), 255u));
    }
    if (sizeOf(*first) != sizeOf(*second)) return sizeOf(*first) > sizeOf(*second) ? first : second;
    if (!isNumeric(*first) || !isNumeric(*second) || kindOf(*first) == EKvType_Float) return first;
    if (kindOf(*second) == EKvType_Float) return second;
    if (isSigned(*first) == isSigned(*second)) return first;
    if (sizeOf(*first) == 1) return SimpleType(EKvType_Int16); // holds both -1 and 200
    return isSigned(*first) ? second : first;
}

}
