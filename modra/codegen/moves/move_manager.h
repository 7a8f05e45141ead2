#pragma once
// Assignments: whether they are allowed, and their code.

#include "modra/codegen/moves/casts.h"
#include "modra/codegen/moves/move_rules.h"
#include "modra/codegen/value.h"

namespace modra {

class CKvProperty;
class MoverSet;

class CKvMoveMgr final : public Part<IKvMoveMgr> {
public:
    explicit CKvMoveMgr(Owner& owner);

    // Whatever has a mover is moved: to ask `canMove` first is the caller's business.
    void move(const Value& target, const Value& source);
    // The reference gets the address of the variable, or of what that refers to.
    void moveRef(CKvVariable& reference, CKvVariable& variable);

    HRESULT CanMove(IKvType* target, IKvType* source, EKvCanMove* result) override;
    HRESULT CanMoveRef(IKvType* target, IKvType* source, EKvCanMoveRef* result) override;
    HRESULT CodeGenMove(IKvCodeGenValue* target, IKvCodeGenValue* source) override;
    HRESULT CodeGenMoveRef(IKvVariable* target, IKvVariable* source) override;
    HRESULT Cast(IKvValue* value, IKvType* type, IKvValue** result) override;
    HRESULT CastValueToLong(IKvValue* value, LONG* result) override;
    HRESULT CastValueToFloat(IKvValue* value, float* result) override;
    HRESULT CastValueToString(IKvValue* value, BSTR* result) override;

private:
    void moveValue(CKvVariable& target, const Value& source);
    void ReadProperty(const Value& target, const CKvProperty& property);
    void WriteProperty(const CKvProperty& property, const Value& source);
    void MaterializeBool(const Value& target, const Value& condition);
    template <class T> HRESULT castToNumber(IKvValue* value, EKvType kind, T* result);

    MoverSet& movers_;
};

}
