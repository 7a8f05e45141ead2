#pragma once
// What an expression stands for while its code is generated.

#include "modra/items/value.h"
#include "modra/items/variables.h"
#include "system/object.h"

namespace modra {

class CKvBasicBlock;
class CKvCodeGenValue;

// A plain value for the library's own work. Variables and constants convert to it: moves.move(target, constant).
struct Value {
    EKvCodeGenValue kind = EKvCodeGenValue_Empty;
    EKvJmp jump = EKvJmp_Jmp; // taken when a comparison is true
    CKvTypeRoot* type = nullptr;
    SrcItem* item = nullptr; // a variable, function, property or object
    Constant constant;

    // `a && b && c`: a and b have jumped to the block when false, and c is still to be tested.
    CKvBasicBlock* block = nullptr;
    Ref<IKvCodeGenValue> lastOperand; // holds the module: no part may keep it

    // What it was before its first negation.
    EKvCodeGenValue kindBeneath = EKvCodeGenValue_Empty;
    CKvTypeRoot* typeBeneath = nullptr;

    Value() = default;
    Value(CKvVariable& variable) : kind(EKvCodeGenValue_Variable), type(variable.type), item(&variable) {}
    Value(Constant number) : kind(EKvCodeGenValue_Const), type(number.type), constant(std::move(number)) {}
    // Empty for a member of a structure and for a label.
    static Value of(SrcItem& item);
    static Value comparison(CKvModule& module, EKvJmp jump);

    bool isConstant() const { return kind == EKvCodeGenValue_Const; }
    bool isProperty() const { return kind == EKvCodeGenValue_Property; }
    // It is no number anywhere: only a jump can tell what it is.
    bool isCondition() const { return kind >= EKvCodeGenValue_Cmp; }
    // Null for a value of another kind.
    CKvVariable* variable() const {
        return kind == EKvCodeGenValue_Variable ? static_cast<CKvVariable*>(item) : nullptr;
    }

    void negate(CKvModule& module);
    void removeNegations();
};

// A Value in a client's hands. It counts for itself and holds its module.
class CKvCodeGenValue final : public com::Object<IKvCodeGenValue> {
public:
    explicit CKvCodeGenValue(CKvModule& module, Value value = {});
    ~CKvCodeGenValue() override;

    Value value;

    HRESULT Clear() override;
    HRESULT Clone(IKvCodeGenValue** result) override;
    HRESULT Copy(IKvCodeGenValue* source) override;
    HRESULT Xcg(IKvCodeGenValue* other) override;
    HRESULT get_Kind(EKvCodeGenValue* result) override;
    HRESULT get_BoolNotKind(EKvCodeGenValue* result) override;
    HRESULT get_Type(IKvType** result) override;
    HRESULT get_Const(IKvValue** result) override;
    HRESULT get_Variable(IKvVariable** result) override;
    HRESULT get_Function(IKvFunction** result) override;
    HRESULT get_Property(IKvProperty** result) override;
    HRESULT get_Object(IKvObject** result) override;
    HRESULT get_Jmp(EKvJmp* result) override;
    HRESULT get_Block(IKvBasicBlock** result) override;
    HRESULT get_LastOperand(IKvCodeGenValue** result) override;
    HRESULT put_LastOperand(IKvCodeGenValue* operand) override;
    HRESULT SetType(IKvType* type) override;
    HRESULT SetConst(IKvValue* constant) override;
    HRESULT SetVariable(IKvVariable* variable) override;
    HRESULT SetFunction(IKvFunction* function) override;
    HRESULT SetProperty(IKvProperty* property) override;
    HRESULT SetObject(IKvObject* object) override;
    HRESULT SetSrcItem(IKvSrcItem* item) override;
    HRESULT SetBoolNot() override;
    HRESULT ClearBoolNot() override;
    HRESULT SetBoolAnd(IKvBasicBlock* block) override;
    HRESULT SetBoolOr(IKvBasicBlock* block) override;
    HRESULT SetCmp(EKvJmp jump) override;

private:
    HRESULT takeItem(SrcItem* item);
    HRESULT takeChain(EKvCodeGenValue kind, IKvBasicBlock* block);

    CKvModule& module_;
};

// required(own(argument)) is the client's own Value, to read or to change.
inline Value* own(IKvCodeGenValue* value) { return value ? &static_cast<CKvCodeGenValue*>(value)->value : nullptr; }

}
