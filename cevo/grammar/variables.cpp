// A variable gets its room and its first value: a global or static one in the INIT section, a local one where it
// stands.

#include "cevo/compiler.h"
#include "common/model/value.h"
#include "interfaces/mofa.h"

namespace cevo {

// Behind the declarator.
void CCompiler::DefineVariable(const Variable& variable, const TDeclarator& declarator, bool isStatic) {
    if (const TSwitch* around = SwitchOfCurrentScope(); around && !around->lastSection) Raise(errorVariableBeforeCase);
    const Ref<IKvAddress> address = addressOf(*variable);
    if (flagsOf(*address) & MOFA_ADDR_DEFINED) Raise(errorAlreadyDefined, declarator.name.utf8());
    RequireStorable(*declarator.type);
    RequireConstructible(*declarator.type);
    addFlags(*address, MOFA_ADDR_DEFINED);
    if (declarator.object) check(variable->put_Parent(nullptr)); // the linker places no variable that has one
    if (isStatic) MakeStatic(*variable);

    if (isStatic || IsGlobalScope()) {
        check(generator_->put_Section(MOFA_SECTION_INIT));
        const TSrcPos& pos = declarator.pos; // for the errors that only lowering finds
        check(generator_->CreateLineInfoTac(FileOf(pos), pos.line, pos.column));
    } else if (hasHeaders(*declarator.type)) {
        scopes_.back().withHeaders.push_back(variable);
    }
    check(generator_->CreateAllocTac(variable.get()));

    if (Accept('=')) {
        const Block follow = isStatic && !IsGlobalScope() ? GuardStaticInitializer() : nullptr;
        ParseInitializer(variable, declarator.type);
        if (follow) FallIntoBlock(follow);
    } else if (lacksSize(*declarator.type)) {
        Raise(errorUnknownSize, declarator.name.utf8());
    }
    check(generator_->put_Section(MOFA_SECTION_CODE));
}

void CCompiler::MakeStatic(IKvVariable& variable) {
    check(variable.put_IsStatic(VARIANT_TRUE));
    check(addressOf(variable)->MakePrivateTag());
}

// A static local is initialised in its function, when control first comes by. Gives the block that comes behind that.
Block CCompiler::GuardStaticInitializer() {
    const Variable flag = call(*variables_, &IKvVariableMgr::CreateVariable, EKvVariable_Local,
                               Bstr("static:flag").get(), SimpleType(EKvType_Bool).get(), &CurrentScope());
    MakeStatic(*flag);
    check(generator_->CreateAllocTac(flag.get()));
    Move(ValueOf(flag), ValueOf(IntegerConstant(0)));

    check(generator_->put_Section(MOFA_SECTION_CODE));
    const Block follow = CreateBlock("!_static_follow");
    JumpIf(true, ValueOf(flag), follow);
    Move(ValueOf(flag), ValueOf(IntegerConstant(1)));
    return follow;
}

// Behind the "=".
void CCompiler::ParseInitializer(const Variable& variable, const Type& type) {
    if (lacksSize(*type)) return ParseAutoSizeInitializer(variable, *type);
    if (Peek() == '{') {
        TImage image;
        AppendBlank(image, *type);
        ParseConstAggregate(image, *type, 0);
        return MoveImage(variable, image);
    }
    const Value value = ParseAssignment();
    if (IsTextFor(*type, value)) return InitializeWithText(variable, *type, value);
    Assign(ValueOf(variable), value);
}

// Other than a buffer for texts, which needn't be full.
static bool holdsData(IKvType& type) {
    const EKvType kind = kindOf(type);
    return kind == EKvType_Struct || kind == EKvType_Union ||
           (kind == EKvType_Array && !isByte(kindOf(*elementOf(type))));
}

// Whether the value goes there without a cast: in an initialiser, an assignment, an argument or a return.
void CCompiler::CheckInitializerType(IKvType& type, const Value& value) {
    const Type source = TypeOf(value);
    switch (call(*moves_, &IKvMoveMgr::CanMove, &type, source.get())) {
    case EKvCanMove_Implicit:
        if (kindOf(*source) == EKvType_Void) break;
        if (kindOf(*source) == EKvType_Reference && !isSame(*operandType(type), *operandType(*source)))
            RequireComplete(*operandType(*source));
        WarnOfCut(type, TextSizeOf(value));
        if (const Type target = operandType(type); holdsData(*target)) WarnOfCut(*source, sizeOf(*target));
        return;
    case EKvCanMove_Explicit: ReportTypeError(errorNoImplicitCast, type, *source);
    case EKvCanMove_OnlyIfNull:
        if (isConstant(*value) && com::get(*moves_, &IKvMoveMgr::CastValueToLong, constantOf(*value).get()) == 0)
            return;
        break;
    case EKvCanMove_None: break;
    }
    ReportTypeError(errorCannotCast, type, *source);
}

// What the value brings into a string: the characters of a literal, or all bytes of an array or a structure. 0 if only
// the device knows.
uint32_t CCompiler::TextSizeOf(const Value& value) {
    Type type = com::get(*value, &IKvCodeGenValue::get_Type);
    if (!type) return 0;
    type = operandType(*type);
    switch (kindOf(*type)) {
    case EKvType_String: return isConstant(*value) ? bytesOf(*constantOf(*value))[0] : 0;
    case EKvType_Array: return sizeOf(*type) - isConstant(*value);
    case EKvType_Struct:
    case EKvType_Union: return sizeOf(*type);
    default: return 0;
    }
}

// That less than the type says may fit is no surprise; that no string holds it is one.
void CCompiler::WarnOfCut(IKvType& string, uint32_t size) {
    constexpr uint32_t longest = 255;
    const Type type = operandType(string);
    if (size <= longest || kindOf(*type) != EKvType_String || noEmitDepth_) return;
    const bool isReference = kindOf(string) == EKvType_Reference; // to a string of any capacity
    ReportWarning(GetToken().pos, warningTextCut, isReference ? longest : capacityOf(*type), size);
}

}
