#include "modra/codegen/moves/move_manager.h"

#include "modra/codegen/generator.h"
#include "modra/codegen/moves/mover.h"
#include "modra/codegen/temporaries.h"
#include "modra/items/function.h"
#include "modra/items/objects.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

namespace modra {

CKvMoveMgr::CKvMoveMgr(Owner& owner) : Part(owner), movers_(createMovers(owner)) {}

void CKvMoveMgr::move(const Value& target, const Value& source) {
    if (!target.variable() && !target.isProperty()) ThrowError(errors::invalidOperation, "not an l-value");
    if (source.isProperty())
        ReadProperty(target, *source.item->as<CKvProperty>());
    else if (source.isCondition())
        MaterializeBool(target, source);
    else if (target.isProperty())
        WriteProperty(*target.item->as<CKvProperty>(), source);
    else
        moveValue(*target.variable(), source);
}

// A constant is converted now, unless it is its bytes that are wanted.
static bool needsCast(const Constant& constant, const CKvTypeRoot& to) {
    const CKvTypeRoot& from = required(constant.type);
    if (from.kind == EKvType_String && (sortOf(to) == Sort::array || sortOf(to) == Sort::structure)) return false;
    return from.kind != EKvType_Array && from.compare(to) != 0;
}

void CKvMoveMgr::moveValue(CKvVariable& target, const Value& source) {
    CKvCodeGenMgr& generator = module().generator;
    CKvTypeRoot& to = required(target.type).modify(EKvModifyType_Move);
    const auto create = [&](const Value& value) {
        Mover* mover = selectMover(movers_, *target.type, value);
        if (!mover) ThrowError(errors::invalidOperation, "cannot move values of these types");
        generator.createMove(*mover, target, value);
    };
    if (source.isConstant() && required(source.type).kind == EKvType_Reference)
        create(generator.placeOf(source));
    else if (source.isConstant() && becomesTruth(*source.type, *target.type))
        create(cast(module().constants.intValue(toFloat(source.constant) != 0), to));
    else if (source.isConstant() && needsCast(source.constant, to))
        create(cast(source.constant, to));
    else
        create(source);
}

void CKvMoveMgr::moveRef(CKvVariable& reference, CKvVariable& variable) {
    if (canMoveRef(required(reference.type), required(variable.type)) == EKvCanMoveRef_None)
        ThrowError(errors::invalidOperation, "cannot move references of these types");
    module().generator.createRegLoadVariable(variable, EKvReg_A, addressMode(variable));
    module().generator.createRegStoreVariable(reference, EKvIndir_Direct);
}

void CKvMoveMgr::ReadProperty(const Value& target, const CKvProperty& property) {
    if (!property.getter)
        ThrowError(errors::invalidOperation, "cannot read from write-only property '%s'", property.name.view());
    const auto& type = required(required(property.getter->type).as<CKvFunctionType>());
    CKvVariable& result = module().variables.createTemp(module().keep(type.returnType));
    module().generator.createCall(*property.getter, &result);
    move(target, result);
}

void CKvMoveMgr::WriteProperty(const CKvProperty& property, const Value& source) {
    if (!property.setter)
        ThrowError(errors::invalidOperation, "cannot write to read-only property '%s'", property.name.view());
    module().generator.createCall(*property.setter, nullptr, {source});
}

// if (condition) target = 1; else target = 0;
void CKvMoveMgr::MaterializeBool(const Value& target, const Value& condition) {
    CKvCodeGenMgr& generator = module().generator;
    CKvBasicBlock& otherwise = generator.createBlock(u"!_loadbool_false");
    CKvBasicBlock& end = generator.createBlock(u"!_loadbool_end");
    generator.jumpIf(false, condition, otherwise);
    move(target, module().constants.intValue(1));
    generator.jump(end);
    generator.setCurrentBlock(otherwise, EKvSetCurrentBlock_MoveToTail);
    move(target, module().constants.intValue(0));
    generator.setCurrentBlock(end, EKvSetCurrentBlock_Link | EKvSetCurrentBlock_MoveToTail);
}

HRESULT CKvMoveMgr::CanMove(IKvType* target, IKvType* source, EKvCanMove* result) {
    return com::guard([&] {
        required(result) = canMove(required(own(target)), required(own(source)));
        return *result == EKvCanMove_None ? S_FALSE : S_OK;
    });
}

HRESULT CKvMoveMgr::CanMoveRef(IKvType* target, IKvType* source, EKvCanMoveRef* result) {
    return com::guard([&] {
        required(result) = canMoveRef(required(own(target)), required(own(source)));
        return *result == EKvCanMoveRef_None ? S_FALSE : S_OK;
    });
}

HRESULT CKvMoveMgr::CodeGenMove(IKvCodeGenValue* target, IKvCodeGenValue* source) {
    return com::guard([&] { move(required(own(target)), required(own(source))); });
}

HRESULT CKvMoveMgr::CodeGenMoveRef(IKvVariable* target, IKvVariable* source) {
    return com::guard([&] { moveRef(required(owner().link(own(target))), required(owner().link(own(source)))); });
}

HRESULT CKvMoveMgr::Cast(IKvValue* value, IKvType* type, IKvValue** result) {
    if (result) *result = nullptr;
    return com::guard([&] { return giveValue(cast(Constant(required(value)), required(own(type))), result); });
}

// The reason for an S_FALSE stays in the error object.
template <class T> HRESULT CKvMoveMgr::castToNumber(IKvValue* value, EKvType kind, T* result) {
    if (!result) return com::fail(E_POINTER);
    *result = 0;
    const HRESULT outcome = com::guard([&] {
        cast(Constant(required(value)), module().types.simple(kind))
            .bytes.copy(reinterpret_cast<char*>(result), sizeof(T));
    });
    return FAILED(outcome) ? S_FALSE : S_OK;
}

HRESULT CKvMoveMgr::CastValueToLong(IKvValue* value, LONG* result) {
    return castToNumber(value, EKvType_Int32, result);
}

HRESULT CKvMoveMgr::CastValueToFloat(IKvValue* value, float* result) {
    return castToNumber(value, EKvType_Float, result);
}

HRESULT CKvMoveMgr::CastValueToString(IKvValue* value, BSTR* result) {
    if (!result) return com::fail(E_POINTER);
    *result = nullptr;
    const HRESULT outcome = com::guard([&] { return returnText(charactersOf(Constant(required(value))), result); });
    return FAILED(outcome) ? S_FALSE : S_OK;
}

}
