#include "modra/codegen/moves/move_manager.h"

#include "modra/module/module.h"
#include "modra/types/type_manager.h"

namespace modra {

CKvMoveMgr::CKvMoveMgr(Owner& owner) : Part(owner) {}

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

HRESULT CKvMoveMgr::CodeGenMove(IKvCodeGenValue*, IKvCodeGenValue*) { return com::fail(E_NOTIMPL); }
HRESULT CKvMoveMgr::CodeGenMoveRef(IKvVariable*, IKvVariable*) { return com::fail(E_NOTIMPL); }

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
