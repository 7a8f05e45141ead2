#include "bevo/code/code_generator.h"
#include "bevo/code/constants.h"

#include <utility>

void CodeGenerator::RequireCondition(const Operand& value) const {
    if (value.type && isString(value.type))
        RaiseError(1009, "type mismatch - '%s' cannot be a condition", value.type->name);
}

OperandRef CodeGenerator::LogicalNot(const OperandRef& value) {
    switch (value->kind) {
    case OperandKind::constant: {
        OperandRef opposite = makeOperand(OperandKind::constant, types.boolean());
        opposite->value = ConstantAsInteger(*value) == 0;
        return opposite;
    }
    case OperandKind::variable: {
        OperandRef negation = makeOperand(OperandKind::notVariable, types.boolean());
        negation->base = value;
        return negation;
    }
    case OperandKind::notVariable: return value->base;
    case OperandKind::condition: std::swap(value->jumpIfTrue, value->jumpIfFalse); return value;
    case OperandKind::andChain:
    case OperandKind::orChain:
        value->kind = value->is(OperandKind::andChain) ? OperandKind::orChain : OperandKind::andChain;
        value->last = LogicalNot(value->last);
        return value;
    case OperandKind::element: return LogicalNot(DerefToTemp(value));
    default: break;
    }
    const OperandRef truth = NewTemporary(types.boolean());
    if (value->type == types.boolean())
        Assign(truth, value);
    else
        MaterializeBoolean(truth, value);
    return LogicalNot(truth);
}

OperandRef CodeGenerator::continueChain(OperandKind kind, const OperandRef& left) {
    const bool jumpsWhen = kind == OperandKind::orChain;
    if (left->is(kind)) {
        const OperandRef last = std::move(left->last);
        jump(jumpsWhen, last, *left->label);
        return left;
    }
    OperandRef chain = makeOperand(kind, types.boolean());
    chain->label = &(jumpsWhen ? TrueLabel(left) : FalseLabel(left));
    return chain;
}

void CodeGenerator::jump(bool when, const OperandRef& condition, ADDRESS& target) {
    RequireCondition(*condition);
    switch (condition->kind) {
    case OperandKind::constant:
        if ((ConstantAsInteger(*condition) != 0) != when) return;
        SpillRegister(); // its value is needed on both ways
        Jump(target);
        break;
    case OperandKind::condition:
        emitter.Emit(when ? condition->jumpIfTrue : condition->jumpIfFalse, target);
        condition->kind = OperandKind::spent;
        break;
    case OperandKind::andChain:
    case OperandKind::orChain: {
        // The jumps that are on their way go to the target as well, or to the code behind its last operand.
        const bool sameWay = condition->is(OperandKind::orChain) == when;
        if (sameWay) target.references.takeAll(condition->label->references);
        jump(when, condition->last, target);
        if (!sameWay) emitter.DefineLabel(*condition->label);
        condition->kind = OperandKind::spent;
        break;
    }
    case OperandKind::notVariable: jump(when, Compare('=', condition->base, IntegerConstant(0)), target); break;
    default: jump(when, Compare(tokenNotEqual, condition, IntegerConstant(0)), target); break;
    }
}

ADDRESS& CodeGenerator::FalseLabel(const OperandRef& condition) {
    ADDRESS& label = NewCodeAddress("!false_jmp");
    JumpIfFalse(condition, label);
    return label;
}

ADDRESS& CodeGenerator::TrueLabel(const OperandRef& condition) {
    ADDRESS& label = NewCodeAddress("!true_jmp");
    JumpIfTrue(condition, label);
    return label;
}

ADDRESS& CodeGenerator::NewCodeAddress(std::string_view name, uint32_t number) {
    const std::string* procedure = program.current ? &program.current->name : nullptr;
    return emitter.NewCodeAddress({AddressTag::label, number, name, procedure});
}
