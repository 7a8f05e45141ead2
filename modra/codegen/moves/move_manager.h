#pragma once
// Assignments: whether they are allowed, and their code.

#include "modra/codegen/moves/casts.h"
#include "modra/codegen/moves/move_rules.h"

namespace modra {

class CKvMoveMgr final : public Part<IKvMoveMgr> {
public:
    explicit CKvMoveMgr(Owner& owner);

    HRESULT CanMove(IKvType* target, IKvType* source, EKvCanMove* result) override;
    HRESULT CanMoveRef(IKvType* target, IKvType* source, EKvCanMoveRef* result) override;
    HRESULT CodeGenMove(IKvCodeGenValue* target, IKvCodeGenValue* source) override;
    HRESULT CodeGenMoveRef(IKvVariable* target, IKvVariable* source) override;
    HRESULT Cast(IKvValue* value, IKvType* type, IKvValue** result) override;
    HRESULT CastValueToLong(IKvValue* value, LONG* result) override;
    HRESULT CastValueToFloat(IKvValue* value, float* result) override;
    HRESULT CastValueToString(IKvValue* value, BSTR* result) override;

private:
    template <class T> HRESULT castToNumber(IKvValue* value, EKvType kind, T* result);
};

}
