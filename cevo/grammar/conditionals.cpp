// a ? b : c

#include "cevo/compiler.h"
#include "common/c/typing.h"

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
    return NoVariable(takesFirst ? first : second);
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
    const Value result = hasResult ? CreateTemporary(kc::CommonType(*types_, *firstType, *secondType)) : NoValue();
    const auto give = [&](const Value& branch) {
        if (!hasResult) return;
        WarnOfCut(*TypeOf(result), TextSizeOf(branch));
        Move(result, branch);
    };
    give(second);
    FallIntoBlock(end);
    SetCurrentBlock(endOfFirst);
    give(first);
    Jump(end);
    SetCurrentBlock(end);
    return result;
}

Type CCompiler::BranchType(const Value& branch) {
    if (IsPassed(*branch, EKvType_String)) return StringType(longestString);
    const Type type = kc::BranchType(*types_, *TypeOf(branch), isConstant(*branch));
    if (kindOf(*type) == EKvType_Function) Raise(errorFunctionPointer);
    return type;
}

}
