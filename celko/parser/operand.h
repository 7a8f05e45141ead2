#pragma once
// What is known of an expression, and what operators make of it. No code is made, so nothing of it enters the module.

#include "celko/parser/types.h"
#include "common/kpp/token.h"

namespace kc {

// What the operator manager refuses has neither type nor constant; what it can't fold has only its type.
struct TOperand {
    TType type = nullptr;
    Ref<IKvValue> constant = nullptr;
    Ref<IKvSrcItem> item = nullptr; // when the expression is just its name

    static TOperand Of(Ref<IKvValue> constant);
    static TOperand Of(Ref<IKvSrcItem> item);
};

class CEvaluator {
public:
    explicit CEvaluator(IKvModule& module);

    TOperand Integer(int64_t number) const;
    TOperand Integer(const kpp::TToken& token) const;
    TOperand Real(double number) const;
    TOperand Literal(std::string_view bytes) const;
    TOperand Truth() const { return {bool_}; }

    TOperand Apply(EKvUnOp operation, const TOperand& operand) const;
    TOperand Apply(EKvBinOp operation, const TOperand& left, const TOperand& right) const;
    TOperand Apply(EKvRelOp relation, const TOperand& left, const TOperand& right) const;
    TOperand Cast(const TOperand& operand, const TType& type) const;
    TOperand Choose(const TOperand& test, const TOperand& ifTrue, const TOperand& ifFalse) const;

private:
    Ref<IKvTypeMgr> types_;
    Ref<IKvConstMgr> constants_;
    Ref<IKvOperatorMgr> operators_;
    Ref<IKvMoveMgr> moves_;
    TType bool_;
};

}
