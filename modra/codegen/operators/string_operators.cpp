#include "modra/codegen/operators/string_operators.h"

#include "modra/codegen/generator.h"
#include "modra/codegen/moves/casts.h"
#include "modra/codegen/temporaries.h"
#include "modra/items/constants.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

namespace modra {

// An array gives all of its elements, whatever they are; but a literal keeps the zero at its end.
static size_t capacityOf(const CKvTypeRoot& type) {
    if (auto* string = type.as<CKvStringType>()) return string->maxLength;
    if (!type.isCharArray()) refuseTypes();
    return type.as<CKvArrayType>()->elementCount;
}

// Behind a parameter `string<3>&`, or in an array that was passed, may be a text of any length.
static size_t capacityOf(const Value& value) {
    const CKvTypeRoot& type = operandType(value.type);
    const CKvVariable* variable = value.variable();
    const bool isPassed = variable && (variable->variableKind == EKvVariable_Arg || variable->isPassedElement);
    if (isPassed && isReference(*variable)) return CKvStringType::longest;
    return value.isConstant() && type.isCharArray() ? charactersOf(value.constant).size() : capacityOf(type);
}

CKvTypeRoot& CKvAddOperator_str::resultType(CKvTypeRoot& left, CKvTypeRoot& right) const {
    return module().types.stringType(std::min<size_t>(capacityOf(left) + capacityOf(right), CKvStringType::longest));
}

CKvTypeRoot& CKvAddOperator_str::resultTypeOf(const Value& left, const Value& right) const {
    return module().types.stringType(std::min<size_t>(capacityOf(left) + capacityOf(right), CKvStringType::longest));
}

Constant CKvAddOperator_str::fold(const Constant& left, const Constant& right) const {
    std::string joined(charactersOf(left));
    joined += charactersOf(right);
    return module().constants.stringValue(joined, CKvStringType::longest);
}

void CKvAddOperator_str::generate(CKvVariable& target, const Value& left, const Value& right) const {
    module().generator.createStrCat(target, left, right);
}

std::partial_ordering CKvRelationalOperator_str::order(const Constant& left, const Constant& right) const {
    return charactersOf(left) <=> charactersOf(right);
}

void CKvRelationalOperator_str::generate(const Value& left, const Value& right) const {
    module().generator.createStdCall(EKvStdFunc_strcmp, nullptr, {left, right});
}

}
