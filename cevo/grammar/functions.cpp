// The body of a function, from its frame to its P-code.

#include "cevo/compiler.h"
#include "common/model/lists.h"
#include "interfaces/mofa.h"

namespace cevo {

// At the "{".
void CCompiler::ParseFunctionBody(const Function& function, const TDeclarator& declarator, bool isStatic) {
    const std::string name = nameOf(*function);
    if (!IsGlobalScope()) Raise(errorLocalFunction, name);
    const Ref<IKvAddress> address = addressOf(*function); // a system call has none
    if (!address || flagsOf(*address) & MOFA_ADDR_DEFINED) Raise(errorBodyTwice, name);
    if (isStatic) {
        check(function->put_IsStatic(VARIANT_TRUE));
        check(address->MakePrivateTag());
    } else {
        addFlags(*address, MOFA_ADDR_PUBLIC);
    }

    BeginBody(function);
    AllocateFrame(declarator.GetParameterList().parameters, isStatic);
    NextToken();
    while (Peek() != '}')
        ParseStatement();
    if (options_.flags & ECompilerFlag_FunctionTac) PrintCode(name);
    ReturnAtEnd();
    NextToken();
    EndBody();
}

void CCompiler::BeginBody(const Function& function) {
    function_ = function;
    labels_.Clear();
    callees_.clear();
    passedElements_.clear();
    check(generator_->ClearSection(MOFA_SECTION_CODE));
    SetCurrentBlock(com::get(*generator_, &IKvCodeGenMgr::CreateFunctionBlock, function.get()));
    check(generator_->ClearHasReturn());
    OpenScope();
}

// The frame begins with the arguments and the address that the result goes to. Callers write into both.
void CCompiler::AllocateFrame(const std::vector<TParameter>& parameters, bool isStatic) {
    const auto allocate = [&](IKvVariable& slot) {
        check(slot.put_Scope(&CurrentScope()));
        check(variables_->AllocateVariable(&slot));
        if (isStatic) check(addressOf(slot)->MakePrivateTag());
    };
    const std::vector<Variable> arguments = itemsOf(com::get(*function_, &IKvFunction::get_ArgumentList));
    for (size_t index = 0; index < arguments.size(); ++index) {
        allocate(*arguments[index]);
        if (index >= parameters.size()) continue;
        check(arguments[index]->put_Name(parameters[index].name));
        AddDeclaration(EKvDecl_Definition, *arguments[index], parameters[index].pos);
    }
    if (const Variable result = com::get(*function_, &IKvFunction::get_RetVal)) allocate(*result);
}

void CCompiler::ReturnAtEnd() {
    if (!isReachable(*CurrentBlock())) return;
    if (kindOf(*resultOf(*typeOf(*function_))) != EKvType_Void)
        Raise(com::get(*generator_, &IKvCodeGenMgr::get_HasReturn) ? errorPathWithoutReturn : errorNoReturn,
              nameOf(*function_));
    EmitLineInfo();
    check(generator_->Return(function_.get(), nullptr));
}

void CCompiler::EndBody() {
    for (const auto& label : labels_)
        if (!label.value.isPlaced) RaiseAt(label.value.pos, errorUndefinedLabel, label.key);
    const std::string name = nameOf(*function_);
    function_ = nullptr;
    CloseScope();
    LowerFunction(name);
}

// Frames are static: the linker lays them out along the calls, and refuses recursion.
void CCompiler::RecordCallee(IKvFunction& callee) {
    if (!function_ || noEmitDepth_ || isSyscall(*typeOf(callee))) return;
    if (callees_.insert(&callee).second) check(function_->AddCallee(&callee));
}

}
