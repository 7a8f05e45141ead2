#include "bevo/code/code_generator.h"
#include "bevo/parser/constants.h"

#include <bit>
#include <cmath>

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

// Some calls with a constant argument are answered while compiling: chr(65) is "A".
OperandRef CodeGenerator::FoldCall(const FUNCTION& procedure, const OperandList& arguments) {
    if (arguments.size() != 1 || !arguments[0]->isConstant()) return {};
    const Operand& argument = *arguments[0];
    const auto isCalled = [&](std::string_view name) { return text::sameName(procedure.name, name); };

    if (isCalled("chr")) return StringConstant(EscapeString(std::string(1, char(ConstantAsInt32(argument)))));
    if (isCalled("str")) return StringConstant(std::to_string(uint32_t(ConstantAsInt32(argument))));
    if (isCalled("stri")) return StringConstant(std::to_string(ConstantAsInt32(argument)));
    if (isCalled("val")) return IntegerConstant(TextToInteger(ConstantAsText(argument)));
    if (isCalled("!ltof")) return RealConstant(ConstantAsInt32(argument));
    if (isCalled("!ultof")) return RealConstant(uint32_t(ConstantAsInt32(argument)));
    if (isCalled("!round") || isCalled("!lround")) return IntegerConstant(truncate(ConstantAsDouble(argument)));
    return {};
}
