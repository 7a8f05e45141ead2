#include "celko/parser/declarator.h"

#include "common/model/lists.h"

namespace kc {
namespace {

TType pointerTo(const TType& base, EKvType kind, IKvTypeMgr& types) {
    Ref<IKvPointerType> pointer;
    types.GetPointerType(kind, base.get(), pointer.put());
    return pointer;
}

TType arrayOf(const TType& element, EKvType kind, ULONG_PTR count, IKvTypeMgr& types) {
    Ref<IKvArrayType> array;
    types.GetArrayType(kind, element.get(), count, array.put());
    return array;
}

TType functionReturning(const TType& result, const std::vector<TParameter>& parameters, EKvCallConv convention,
                        IKvTypeMgr& types) {
    const Ref<IKvFunctionType> draft = com::call(types, &IKvTypeMgr::CreateFunctionType);
    com::check(draft->put_Convention(convention));
    com::check(draft->put_ReturnType(result.get()));
    for (const TParameter& parameter : parameters)
        com::check(draft->AddArgumentType(parameter.type.get()));
    TType registered;
    types.RegisterType(draft.get(), registered.put());
    return registered;
}

}

void CDeclarator::MergeNested(CDeclarator&& nested) {
    name = std::move(nested.name);
    object = std::move(nested.object);
    std::ranges::move(nested.modifiers, std::back_inserter(modifiers));
    if (nested.convention != EKvCallConv_Pcall) convention = nested.convention;
    if (nested.syscall) syscall = nested.syscall;
    if (nested.event) event = nested.event;
    isBasic |= nested.isBasic;
}

bool CDeclarator::BuildType(const TDeclSpec& specifiers, IKvTypeMgr& types) {
    const EKvType arrayKind = specifiers.isBasic || isBasic ? EKvType_ArrayB : EKvType_Array;
    type = specifiers.type;
    for (const TModifier& modifier : modifiers) {
        switch (modifier.kind) {
        case EKvType_Array: type = arrayOf(type, arrayKind, modifier.elementCount, types); break;
        case EKvType_Function: type = functionReturning(type, modifier.parameters, convention, types); break;
        default: type = pointerTo(type, modifier.kind, types);
        }
        if (!type) return false;
    }
    return true;
}

std::vector<TParameter> CDeclarator::TakeParameters() {
    if (!modifiers.empty()) return std::move(modifiers.back().parameters);
    std::vector<TParameter> parameters;
    for (TType& argument : itemsOf(com::get(*type.as<IKvFunctionType>(), &IKvFunctionType::get_ArgumentTypeList)))
        parameters.push_back({{}, std::move(argument), {}});
    return parameters;
}

}
