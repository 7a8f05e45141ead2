// The type that a declarator derives, and the types that can't exist.

#include "cevo/compiler.h"
#include "common/model/lists.h"

namespace cevo {

void CCompiler::MakeType(TDeclarator& declarator, const TDeclSpec& spec) {
    const EKvType arrayKind = (declarator.modifiers | spec.modifiers) & modifierBasic ? EKvType_ArrayB : EKvType_Array;
    const EKvCallConv convention = declarator.modifiers & modifierSyscall ? EKvCallConv_Syscall : EKvCallConv_Pcall;
    Type& type = declarator.type = spec.type;
    for (const TDerivation& step : declarator.derivations) {
        switch (step.kind) {
        case EKvType_Array: type = ArrayType(arrayKind, *type, step.count); break;
        case EKvType_Function: type = FunctionType(*type, step.parameters, convention); break;
        default: type = PointerType(step.kind, *type);
        }
    }
}

// Or a reference.
Type CCompiler::PointerType(EKvType kind, IKvType& base) {
    if (kindOf(base) == EKvType_Function) Raise(errorFunctionPointer);
    if (kindOf(base) == EKvType_Reference && kind == EKvType_Reference) Raise(errorReferenceToReference);
    RequireNoReference(base);
    Ref<IKvPointerType> type;
    CheckHResult(types_->GetPointerType(kind, &base, type.put()));
    return type;
}

Type CCompiler::ArrayType(EKvType kind, IKvType& element, uint32_t count) {
    RequireStorable(element);
    if (lacksSize(element)) Raise(errorMissingSubscript);
    if (kind == EKvType_ArrayB) RequireBasicLayout(element);
    if (uint64_t(count) * sizeOf(element) + (kind == EKvType_ArrayB ? kc::basicHeaderSize : 0) > INT32_MAX)
        RaiseTooBig();
    Ref<IKvArrayType> type;
    CheckHResult(types_->GetArrayType(kind, &element, count, type.put()));
    return type;
}

Type CCompiler::FunctionType(IKvType& result, const std::vector<TParameter>& parameters, EKvCallConv convention) {
    RequireNoReference(result);
    if (kindOf(result) == EKvType_Function || lacksSize(result)) Raise(errorTypeNotAllowed, TypeText(result));
    RequireConstructible(result);
    const Ref<IKvFunctionType> draft = com::get(*types_, &IKvTypeMgr::CreateFunctionType);
    check(draft->put_ReturnType(&result));
    check(draft->put_Convention(convention));
    for (const TParameter& parameter : parameters) {
        RequireConstructible(*parameter.type);
        check(draft->AddArgumentType(parameter.type.get()));
    }
    Type type;
    CheckHResult(types_->RegisterType(draft.get(), type.put()));
    return type;
}

// For a variable, a member or an element.
void CCompiler::RequireStorable(IKvType& type) {
    RequireComplete(type);
    RequireNoReference(type);
    if (kindOf(type) == EKvType_Void || kindOf(type) == EKvType_Function) Raise(errorTypeNotAllowed, TypeText(type));
}

// The code that makes its strings ready for use has to fit into the code addresses. The generator would fill the
// computer's memory before it found out.
void CCompiler::RequireConstructible(IKvType& type) {
    const uint64_t storeSize = 1 + uint64_t(options_.dataBits / 8);
    const uint64_t mostStores = (uint64_t(1) << options_.codeBits) / storeSize;
    if (CountConstructions(type, mostStores) > mostStores) RaiseTooBig();
}

// One for each string, and for anything of BASIC a single call. Beyond the limit it stops counting.
uint64_t CCompiler::CountConstructions(IKvType& type, uint64_t limit) {
    if (!hasHeaders(type)) return 0;
    const Nesting level(*this);
    if (kindOf(type) == EKvType_Array) return countOf(type) * CountConstructions(*elementOf(type), limit);
    if (kindOf(type) != EKvType_Struct) return 1;
    uint64_t count = 0;
    for (const Ref<IKvStructMember>& member : itemsOf(membersOf(type))) {
        if (count > limit) break;
        if (const Type memberType = com::get(*member, &IKvStructMember::get_Type))
            count += CountConstructions(*memberType, limit);
    }
    return count;
}

// Only a call binds one, to a parameter.
void CCompiler::RequireNoReference(IKvType& type) {
    if (kindOf(type) == EKvType_Reference) Raise(errorNotSupported, "reference variables");
}

// Whether each member begins where the one before it ends, and the last one ends the whole.
static bool isGapless(IKvType& structure) {
    uint64_t end = kindOf(structure) == EKvType_StructB ? kc::basicHeaderSize : 0;
    for (const Ref<IKvStructMember>& member : itemsOf(membersOf(structure))) {
        if (com::get(*member, &IKvStructMember::get_Offset) != end) return false;
        end += sizeOf(*com::get(*member, &IKvStructMember::get_Type));
    }
    return end == sizeOf(structure);
}

// The device finds its way through BASIC's arrays and structures by records that know no pointers and bit fields, and
// no offsets: it adds up the sizes of the members.
void CCompiler::RequireBasicLayout(IKvType& whole) {
    std::vector<Type> waiting{&whole};
    std::unordered_set<IKvType*> seen;
    while (!waiting.empty()) {
        const Type type = std::move(waiting.back());
        waiting.pop_back();
        if (!type || !seen.insert(type.get()).second) continue;
        const EKvType kind = kindOf(*type);
        if (kind == EKvType_Pointer || kind == EKvType_BitField || kind == EKvType_Union)
            Raise(errorTypeNotAllowed, TypeText(*type));
        if (kind == EKvType_Array) waiting.push_back(elementOf(*type));
        if ((kind == EKvType_Struct || kind == EKvType_StructB) && !isGapless(*type))
            Raise(errorTypeNotAllowed, TypeText(*type));
        if (kind == EKvType_Struct)
            for (const Ref<IKvStructMember>& member : itemsOf(membersOf(*type)))
                waiting.push_back(com::get(*member, &IKvStructMember::get_Type));
    }
}

}
