// The words in which the grammar speaks to the code generator, and the lowering of a finished function.

#include "cevo/compiler.h"
#include "common/c/typing.h"
#include "common/model/methods.h"
#include "interfaces/mofa.h"

namespace cevo {

// The formatter writes an array of BASIC like one of C.
std::string CCompiler::TypeText(IKvType& type) {
    Bstr text;
    check(formatter_->Format(&type, Bstr(""), Bstr(""), EKvFormat_Text, text.put()));
    const Type pointedTo = modified(type, EKvModifyType_FullDereference | EKvModifyType_FullIndirect);
    return (kindOf(*pointedTo) == EKvType_ArrayB ? "__basic " : "") + text.utf8();
}

void CCompiler::ReportTypeError(ECompilerError code, IKvType& target, IKvType& source) {
    Raise(code, TypeText(target), TypeText(source));
}

// The tokens of one text share its name, so that it is widened once.
BSTR CCompiler::FileOf(const TSrcPos& pos) {
    if (pos.file.GetData() != file_.GetData()) {
        file_ = pos.file;
        fileName_ = file_.GetView();
    }
    return fileName_;
}

Type CCompiler::SimpleType(EKvType kind) { return com::get(*types_, &IKvTypeMgr::GetSimpleType, kind); }

Type CCompiler::StringType(uint32_t capacity) { return com::get(*types_, &IKvTypeMgr::GetStringType, capacity); }

Value CCompiler::CreateValue() { return com::get(*generator_, &IKvCodeGenMgr::CreateValue); }

Value CCompiler::ValueOf(const Constant& constant) {
    Value value = CreateValue();
    check(value->SetConst(constant.get()));
    return value;
}

Value CCompiler::ValueOf(const Variable& variable) {
    return com::get(*generator_, &IKvCodeGenMgr::CreateVariableValue, variable.get());
}

Constant CCompiler::IntegerConstant(int64_t number) { return kc::IntegerConstant(*constants_, number); }

Value CCompiler::CreateTemporary(const Type& type) {
    RequireComplete(*type);
    return ValueOf(com::get(*variables_, &IKvVariableMgr::CreateTempVariable, type.get()));
}

Value CCompiler::CopyAs(const Type& type, const Value& value) {
    Value copy = CreateTemporary(type);
    Move(copy, value);
    return copy;
}

Value CCompiler::NoValue() {
    Value value = CreateValue();
    check(value->SetType(SimpleType(EKvType_Void).get()));
    return value;
}

// An object only has members.
void CCompiler::RequireValue(const Value& value) {
    if (kindOf(*value) == EKvCodeGenValue_Object) Raise(errorNotAValue);
}

Type CCompiler::TypeOf(const Value& value) {
    Type type = com::get(*value, &IKvCodeGenValue::get_Type);
    if (!type) Raise(errorNotAValue);
    return type;
}

void CCompiler::Move(const Value& target, const Value& source) {
    CheckHResult(moves_->CodeGenMove(target.get(), source.get()));
}

void CCompiler::Convert(const Value& value, const Type& type) {
    CheckHResult(operators_->CodeGenCastOperator(value.get(), type.get()));
}

// A comparison lives in the machine's flags, and a chain of "&&" or "||" in jumps that haven't landed yet: neither
// survives other code. So a condition that no jump or assignment takes at once goes into a temporary, also when nobody
// wants it.
Value CCompiler::Settled(Value value) {
    RequireValue(value);
    if (isCondition(*value)) Convert(value, SimpleType(EKvType_Bool));
    return value;
}

Block CCompiler::CreateBlock(std::string_view name) {
    return com::get(*generator_, &IKvCodeGenMgr::CreateBasicBlock, Bstr(name));
}

Block CCompiler::CurrentBlock() { return com::get(*generator_, &IKvCodeGenMgr::get_CurrentBlock); }

void CCompiler::SetCurrentBlock(const Block& block, LONG flags) {
    check(generator_->SetCurrentBlock(block.get(), flags, nullptr));
}

void CCompiler::PlaceBlock(const Block& block) { SetCurrentBlock(block, EKvSetCurrentBlock_MoveToTail); }

void CCompiler::FallIntoBlock(const Block& block) {
    SetCurrentBlock(block, EKvSetCurrentBlock_Link | EKvSetCurrentBlock_MoveToTail);
}

void CCompiler::Jump(const Block& block) { check(generator_->Jump(block.get())); }

void CCompiler::JumpIf(bool truth, const Value& condition, const Block& block) {
    RequireValue(condition);
    CheckHResult(truth ? generator_->TrueJump(condition.get(), block.get())
                       : generator_->FalseJump(condition.get(), block.get()));
}

void CCompiler::EmitLineInfo() { EmitLineInfo(GetToken().pos); }

void CCompiler::EmitLineInfo(const TSrcPos& pos) {
    if (function_ && marksLines_ && !noEmitDepth_)
        check(generator_->CreateLineInfoTac(FileOf(pos), pos.line, pos.column));
}

// What is read between these two is checked, but never becomes code.
void CCompiler::BeginNoEmit() {
    check(generator_->LockEmission());
    ++noEmitDepth_;
}

void CCompiler::EndNoEmit() {
    --noEmitDepth_;
    check(generator_->UnlockEmission());
}

Function CCompiler::StdFunction(EKvStdFunc which) {
    Function function = com::get(*functions_, &IKvFunctionMgr::get_StdFunction, which);
    if (!function)
        RaiseBackEndError(ReportError(errors::notFound, "std function '%s' not found",
                                      com::get(*functions_, &IKvFunctionMgr::get_StdFunctionName, which)));
    return function;
}

void CCompiler::LowerFunction(std::string_view name) {
    constexpr struct {
        EKvTacStage stage;
        ECompilerFlag dump;
        const char* title;
    } stages[] = {
        {EKvTacStage_Hi, ECompilerFlag_HiTac, "Hi-level TAC:\n"},
        {EKvTacStage_Mid, ECompilerFlag_MidTac, "Mid-level TAC:\n"},
        {EKvTacStage_Lo, ECompilerFlag_LoTac, "Lo-level TAC:\n"},
    };
    for (const auto& [stage, dump, title] : stages) {
        if (options_.flags & dump) {
            text::print(title);
            PrintCode(name);
        }
        if (!Succeeds([&] { CheckHResult(generator_->Compile(stage)); })) ReportLoweringError();
    }
    localSize_ = std::max(localSize_, com::get(*variables_, &IKvVariableMgr::get_LocalSize));
    check(generator_->ClearSection(MOFA_SECTION_CODE));
    check(variables_->ClearLocals());
}

void CCompiler::PrintCode(std::string_view name) {
    text::print("%s\n{\n%s}\n\n", name, com::get(*generator_, &IKvCodeGenMgr::ToString, formatter_.get()));
}

void CCompiler::ReportLoweringError() {
    const Ref<IKvSrcPos> pos = com::get(*generator_, &IKvCodeGenMgr::get_ErrorSrcPos);
    kpp::SetNestedParseError({com::get(*pos, &IKvSrcPos::get_FilePath), com::get(*pos, &IKvSrcPos::get_Line)});
    throw CompileError();
}

}
