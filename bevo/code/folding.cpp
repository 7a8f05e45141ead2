#include "bevo/code/code_generator.h"
#include "bevo/code/constants.h"

#include <bit>
#include <cmath>

basic::Constant ValueOf(const Operand& constant) {
    switch (constant.type->code) {
    case MOFA_TYPE_REAL: return std::bit_cast<float>(constant.value);
    case MOFA_TYPE_STRING: return constant.text;
    default: return isSigned(storedAs(*constant.type)) ? int64_t(int32_t(constant.value)) : int64_t(constant.value);
    }
}

OperandRef CodeGenerator::IntegerConstant(int64_t value) {
    DATA_TYPE* type = types.ConstantType(value, value);
    if (!type) RaiseError(1007, "integer constant is too big");
    OperandRef constant = makeOperand(OperandKind::constant, type);
    constant->value = uint32_t(value);
    return constant;
}

OperandRef CodeGenerator::TruthConstant(bool value) {
    OperandRef constant = IntegerConstant(value);
    constant->isTruth = true;
    return constant;
}

OperandRef CodeGenerator::RealConstant(double value) {
    const float stored = float(value);
    if (std::isinf(stored)) RaiseError(1007, "floating-point constant is too big");
    OperandRef constant = makeOperand(OperandKind::constant, types.simple(MOFA_TYPE_REAL));
    constant->value = std::bit_cast<uint32_t>(stored);
    return constant;
}

OperandRef CodeGenerator::StringConstant(std::string text) {
    OperandRef constant = makeOperand(OperandKind::constant, types.StringType(uint32_t(text.size())));
    constant->text = std::move(text);
    return constant;
}

OperandRef CodeGenerator::FoldCall(const FUNCTION& procedure, const OperandList& arguments) {
    if (arguments.size() != 1 || !arguments[0]->isConstant()) return {};
    std::optional<basic::Constant> result = basic::foldCall(procedure.name, ValueOf(*arguments[0]));
    if (!result) return {};
    if (auto* text = std::get_if<std::string>(&*result)) return StringConstant(std::move(*text));
    if (const auto* real = std::get_if<float>(&*result)) return RealConstant(*real);
    return IntegerConstant(std::get<int64_t>(*result));
}
