#include "modra/codegen/value.h"

#include "modra/codegen/block.h"
#include "modra/codegen/opcodes.h"
#include "modra/items/constants.h"
#include "modra/items/function.h"
#include "modra/items/objects.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

namespace modra {

static Value valueOf(EKvCodeGenValue kind, CKvTypeRoot* type, SrcItem* item = nullptr) {
    Value value;
    value.kind = kind;
    value.type = type;
    value.item = item;
    return value;
}

Value Value::of(SrcItem& item) {
    switch (item.kind) {
    case EKvSrcItem_Type: return valueOf(EKvCodeGenValue_Type, item.type);
    case EKvSrcItem_Const: return required(item.as<CKvConstItem>()->value).constant();
    case EKvSrcItem_Variable: return *item.as<CKvVariable>();
    case EKvSrcItem_Function: return valueOf(EKvCodeGenValue_Function, item.type, &item);
    case EKvSrcItem_Property: return valueOf(EKvCodeGenValue_Property, item.type, &item);
    case EKvSrcItem_Object: return valueOf(EKvCodeGenValue_Object, nullptr, &item);
    default: return {};
    }
}

Value Value::comparison(CKvModule& module, EKvJmp jump) {
    Value value = valueOf(EKvCodeGenValue_Cmp, &module.types.simple(EKvType_Bool));
    value.jump = jump;
    return value;
}

static bool isNegated(const Value& value) {
    return value.kind == EKvCodeGenValue_BoolNot || value.kind == EKvCodeGenValue_BoolNotNot;
}

// `!!x` is not x, but 0 or 1.
void Value::negate(CKvModule& module) {
    if (!isNegated(*this)) {
        kindBeneath = kind;
        typeBeneath = std::exchange(type, &module.types.simple(EKvType_Bool));
    }
    kind = kind == EKvCodeGenValue_BoolNot ? EKvCodeGenValue_BoolNotNot : EKvCodeGenValue_BoolNot;
}

void Value::removeNegations() {
    kind = std::exchange(kindBeneath, EKvCodeGenValue_Empty);
    type = std::exchange(typeBeneath, nullptr);
}

CKvCodeGenValue::CKvCodeGenValue(CKvModule& module, Value value) : value(std::move(value)), module_(module) {
    module_.AddRef();
}

CKvCodeGenValue::~CKvCodeGenValue() { module_.Release(); }

HRESULT CKvCodeGenValue::Clear() { return value = {}, S_OK; }

HRESULT CKvCodeGenValue::Clone(IKvCodeGenValue** result) { return giveNew<CKvCodeGenValue>(result, module_, value); }

// By way of a copy, for the source may be this one's last operand.
HRESULT CKvCodeGenValue::Copy(IKvCodeGenValue* source) {
    return com::guard([&] { value = Value(required(own(source))); });
}

HRESULT CKvCodeGenValue::Xcg(IKvCodeGenValue* other) {
    return com::guard([&] { std::swap(value, required(own(other))); });
}

HRESULT CKvCodeGenValue::get_Kind(EKvCodeGenValue* result) { return returnValue(value.kind, result); }
HRESULT CKvCodeGenValue::get_BoolNotKind(EKvCodeGenValue* result) { return returnValue(value.kindBeneath, result); }
HRESULT CKvCodeGenValue::get_Type(IKvType** result) { return give(value.type, result); }

HRESULT CKvCodeGenValue::get_Const(IKvValue** result) {
    const bool isConstant = value.isConstant() || value.kindBeneath == EKvCodeGenValue_Const;
    if (!isConstant) return returnObject<IKvValue>(nullptr, result);
    return com::guard([&] { return giveValue(value.constant, &required(result)); });
}

template <class Item, class Face> static HRESULT giveItem(SrcItem* item, Face** result) {
    return give(item ? item->as<Item>() : nullptr, result);
}

HRESULT CKvCodeGenValue::get_Variable(IKvVariable** result) { return giveItem<CKvVariable>(value.item, result); }
HRESULT CKvCodeGenValue::get_Function(IKvFunction** result) { return giveItem<CKvFunction>(value.item, result); }
HRESULT CKvCodeGenValue::get_Property(IKvProperty** result) { return giveItem<CKvProperty>(value.item, result); }
HRESULT CKvCodeGenValue::get_Object(IKvObject** result) { return giveItem<CKvObject>(value.item, result); }
HRESULT CKvCodeGenValue::get_Jmp(EKvJmp* result) { return returnValue(value.jump, result); }
HRESULT CKvCodeGenValue::get_Block(IKvBasicBlock** result) { return give(value.block, result); }

HRESULT CKvCodeGenValue::get_LastOperand(IKvCodeGenValue** result) {
    return returnObject(value.lastOperand.get(), result);
}

HRESULT CKvCodeGenValue::put_LastOperand(IKvCodeGenValue* operand) {
    if (operand == this) return com::fail(E_INVALIDARG);
    value.lastOperand = operand;
    return S_OK;
}

HRESULT CKvCodeGenValue::SetType(IKvType* type) {
    return com::guard([&] { value = valueOf(EKvCodeGenValue_Type, module_.keep(type)); });
}

HRESULT CKvCodeGenValue::SetConst(IKvValue* argument) {
    return com::guard([&] {
        Constant constant(required(argument));
        constant.type = module_.keep(constant.type);
        value = std::move(constant);
    });
}

HRESULT CKvCodeGenValue::takeItem(SrcItem* item) {
    return com::guard([&] {
        value = Value::of(required(module_.link(item)));
        return value.kind == EKvCodeGenValue_Empty ? S_FALSE : S_OK;
    });
}

HRESULT CKvCodeGenValue::SetVariable(IKvVariable* variable) { return takeItem(own(variable)); }
HRESULT CKvCodeGenValue::SetFunction(IKvFunction* function) { return takeItem(own(function)); }
HRESULT CKvCodeGenValue::SetProperty(IKvProperty* property) { return takeItem(own(property)); }
HRESULT CKvCodeGenValue::SetObject(IKvObject* object) { return takeItem(own(object)); }
HRESULT CKvCodeGenValue::SetSrcItem(IKvSrcItem* item) { return takeItem(own(item)); }

HRESULT CKvCodeGenValue::SetBoolNot() { return value.negate(module_), S_OK; }
HRESULT CKvCodeGenValue::ClearBoolNot() { return value.removeNegations(), S_OK; }

HRESULT CKvCodeGenValue::takeChain(EKvCodeGenValue kind, IKvBasicBlock* block) {
    return com::guard([&] {
        CKvBasicBlock& decided = blockOf(module_, block);
        value = valueOf(kind, &module_.types.simple(EKvType_Bool));
        value.block = &decided;
    });
}

HRESULT CKvCodeGenValue::SetBoolAnd(IKvBasicBlock* block) { return takeChain(EKvCodeGenValue_BoolAnd, block); }
HRESULT CKvCodeGenValue::SetBoolOr(IKvBasicBlock* block) { return takeChain(EKvCodeGenValue_BoolOr, block); }

HRESULT CKvCodeGenValue::SetCmp(EKvJmp jump) {
    return com::guard([&] { value = Value::comparison(module_, checked(jump)); });
}

}
