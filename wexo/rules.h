#pragma once
// What a language makes of operators.

#include "wexo/names.h"
#include "wexo/operand.h"

#include <memory>

namespace wexo {

// Those of C, which the module model has too. BASIC has its own where they differ.
class Rules {
public:
    explicit Rules(const Database& database) : database_(database) {}
    virtual ~Rules() = default;

    // Whether Not makes a truth of the operand, and doesn't invert its bits.
    virtual bool negatesTruth(const Operand&) const { return false; }
    // Whether "a And b" asks if both are true.
    virtual bool asksForTruths(EKvBinOp op, const Operand& left, const Operand& right) const;
    // Whether the bits of both make another truth.
    virtual bool joinsTruths(EKvBinOp, const Operand&, const Operand&) const { return false; }
    virtual EKvType logicalKind() const { return EKvType_Int16; } // of "a And b", where it asks for truths

    // As what the compiler takes an operand when it chooses an operation.
    virtual Ref<IKvType> operandType(const Operand& operand) const;
    // What computes integers of the type.
    virtual Ref<IKvType> registerType(const Ref<IKvType>& type) const { return type; }
    virtual bool takesShortcuts() const { return true; } // see ShortcutOf
    ShortInteger inRegister(const Operand& operand) const;
    virtual bool meetAsWords(EKvRelOp op, const Operand& left, const Operand& right) const;
    virtual ULONG_PTR measure(const Ref<IKvType>& type) const;

    virtual Ref<IKvValue> fold(EKvUnOp op, IKvUnaryOperator& model, const Ref<IKvValue>& operand) const;
    virtual Ref<IKvValue> fold(EKvBinOp op, IKvBinaryOperator& model, const Ref<IKvValue>& left,
                               const Ref<IKvValue>& right) const;
    virtual Ref<IKvValue> fold(EKvRelOp op, IKvRelationalOperator& model, const Ref<IKvValue>& left,
                               const Ref<IKvValue>& right) const;

protected:
    const Database& database_;
};

std::unique_ptr<const Rules> rulesOf(const Names& names, const Database& database);

}
