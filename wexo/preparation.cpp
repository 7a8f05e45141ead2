// The expression is lowered as a tree. Each operand keeps its own instructions until its operator comes and says what
// it needs of it: the value, or the place where that lies.

#include "wexo/preparation.h"

#include "common/c/typing.h"
#include "wexo/rules.h"

#include <array>

namespace wexo {

namespace {

Instructions operator+(Instructions code, WatchInstr last) {
    code.push_back(std::move(last));
    return code;
}

Instructions operator+(Instructions code, Instructions more) {
    code.insert(code.end(), std::make_move_iterator(more.begin()), std::make_move_iterator(more.end()));
    return code;
}

Ref<IKvType> referenceTo(const Ref<IKvType>& type) { return modified(type, EKvModifyType_Reference); }

bool isCommutative(EKvBinOp op) { return op == EKvBinOp_Add || op == EKvBinOp_Mul; }

// Only the device knows how long such an array and its elements are.
bool isPassedArray(const Ref<IKvType>& type) { return isReference(type) && KindOf(targetOf(type)) == EKvType_ArrayB; }

[[noreturn]] void refuseToPush() { refuse("cannot push this kind of value"); }
[[noreturn]] void refuseTypes() { refuse("invalid operator for this type(s)"); }

class Preparation {
public:
    Preparation(const Database& database, const Names& names)
        : database_(database), operators_(*database.operators), names_(names), rules_(rulesOf(names, database)) {}

    Prepared run(const Nodes& nodes);

private:
    using enum WatchInstrKind;

    Operand lower(const WatchNode& node);
    Operand decided(Operand operand, std::span<const Operand> neighbours) const;
    template <size_t count> std::array<Operand, count> pop(const char* operatorName);

    Instructions valueOf(Operand operand) const;
    Instructions contentOf(const Operand& operand) const;
    Instructions placeOf(Operand operand) const;
    Instructions valuesOf(Operand left, Operand right, bool maySwap = false) const;
    WatchInstr readProperty(const Operand& property) const;

    Operand unary(EKvUnOp op, Operand operand) const;
    Operand addressOf(Operand operand) const;
    Operand indirection(Operand pointer) const;
    Operand binary(EKvBinOp op, Operand left, Operand right) const;
    Operand arithmetic(EKvBinOp op, Operand left, Operand right) const;
    std::optional<Operand> shortcut(EKvBinOp op, const Ref<IKvType>& type, const Operand& left,
                                    const Operand& right) const;
    Operand integers(EKvBinOp op, const Ref<IKvType>& type, Operand left, Operand right) const;
    Operand logical(EKvBinOp op, Operand left, Operand right) const;
    Ref<IKvType> integerType(EKvBinOp op, const Operand& left, const Operand& right) const;
    Operand decayed(Operand operand) const;
    Operand relational(EKvRelOp op, Operand left, Operand right) const;
    Operand cast(Operand operand, const Ref<IKvType>& type) const;
    Operand conditional(Operand condition, Operand ifTrue, Operand ifFalse) const;
    Ref<IKvType> commonType(const Operand& ifTrue, const Operand& ifFalse) const;
    Operand measure();
    Operand element(Operand whole, Operand index, IKvBinaryOperator& selected) const;
    Operand truth(Operand operand) const;
    Operand rounded(Operand operand) const;
    Operand member(Operand whole, const Bstr& name) const;
    Operand part(Operand whole, ULONG_PTR offset, const Ref<IKvType>& type) const;
    ULONG_PTR dimension(const Operand& type, const Operand& count, const char* operatorName) const;

    const Database& database_;
    IKvOperatorMgr& operators_;
    const Names& names_;
    const std::unique_ptr<const Rules> rules_;
    std::vector<Operand> stack_;
    int sizeofDepth_ = 0;
};

Prepared Preparation::run(const Nodes& nodes) {
    for (const WatchNode& node : nodes) {
        if (node.kind == WatchNodeKind::PreSizeof)
            ++sizeofDepth_;
        else
            stack_.push_back(lower(node));
    }
    if (stack_.empty()) refuse("watch program is empty");
    if (sizeofDepth_ > 0) refuse("sizeof operator is not closed");
    stack_.back() = decided(std::move(stack_.back()), {});
    const WatchValue result = stack_.back();
    return {result, valueOf(std::move(stack_.back()))};
}

Operand Preparation::lower(const WatchNode& node) {
    using Node = WatchNodeKind;
    switch (node.kind) {
    case Node::PushConst:
        if (!node.constant) refuseToPush();
        return WatchValue::ofConstant(node.constant);
    case Node::PushType:
        if (!node.type) refuseToPush();
        return WatchValue::ofType(node.type);
    case Node::PushIdentifier: {
        std::vector<WatchValue> meanings = names_.identifier(node.name);
        Operand named = meanings.front();
        if (meanings.size() > 1) named.meanings = std::move(meanings);
        if (named.is(EKvWatchValue_Unknown)) refuseToPush();
        return named;
    }
    case Node::Unary: return unary(EKvUnOp(node.argument), std::move(pop<1>("unary")[0]));
    case Node::Binary:
    case Node::LogicalOr:
    case Node::LogicalAnd: {
        auto [left, right] = pop<2>("binary");
        return binary(EKvBinOp(node.argument), std::move(left), std::move(right));
    }
    case Node::Relational: {
        auto [left, right] = pop<2>("relational");
        return relational(EKvRelOp(node.argument), std::move(left), std::move(right));
    }
    case Node::Cast: {
        auto [operand, target] = pop<2>("cast");
        return cast(std::move(operand), target.valueType());
    }
    case Node::Conditional: {
        auto [condition, ifTrue, ifFalse] = pop<3>("conditional");
        return conditional(std::move(condition), std::move(ifTrue), std::move(ifFalse));
    }
    case Node::Sizeof: return measure();
    case Node::Member: return member(std::move(pop<1>("member")[0]), node.name);
    case Node::ArrayElementCount: {
        const auto [base, count] = pop<2>("array element count");
        const ULONG_PTR number = dimension(base, count, "array element");
        if (uint64_t(number) * sizeOf(base.type) > database_.memorySize) refuse("this is larger than the memory");
        return WatchValue::ofType(
            com::call(*database_.types, &IKvTypeMgr::GetArrayType, EKvType(node.argument), base.type.get(), number));
    }
    case Node::StringMaxLength: {
        const auto [string, length] = pop<2>("string max length");
        return WatchValue::ofType(
            com::call(*database_.types, &IKvTypeMgr::GetStringType, dimension(string, length, "string max length")));
    }
    default: throw com::ComError(E_FAIL);
    }
}

// In the order of the source.
template <size_t count> std::array<Operand, count> Preparation::pop(const char* operatorName) {
    if (stack_.size() < count) refuse("not enough arguments on stack for %s operator", operatorName);
    std::array<Operand, count> operands;
    std::move(stack_.end() - count, stack_.end(), operands.begin());
    stack_.resize(stack_.size() - count);
    for (Operand& operand : operands)
        operand = decided(std::move(operand), operands);
    return operands;
}

// In `phase == IDLE` the IDLE is that of the phase's enumeration.
Operand Preparation::decided(Operand operand, std::span<const Operand> neighbours) const {
    if (operand.meanings.empty()) return operand;
    for (const Operand& neighbour : neighbours) {
        const Ref<IKvType> type = neighbour.meanings.empty() ? neighbour.valueType() : nullptr;
        if (!type) continue;
        // Several files may have an enumeration of one name, and these compare as equal.
        if (const auto own = std::ranges::find(operand.meanings, type, &WatchValue::type);
            own != operand.meanings.end())
            return *own;
        for (const WatchValue& meaning : operand.meanings)
            if (com::call(*type, &IKvType::Compare, meaning.type.get()) == 0) return meaning;
    }
    const WatchValue& first = operand.meanings.front();
    for (const WatchValue& meaning : operand.meanings)
        if (const LONG one = database_.toLong(first.constant), other = database_.toLong(meaning.constant); one != other)
            refuse("'%s' has several values in this program, such as %d and %d",
                   com::get(*first.item, &IKvSrcItem::get_Name), one, other);
    return first;
}

// Instructions that push the operand's value.
Instructions Preparation::valueOf(Operand operand) const {
    if (sizeofDepth_ > 0) return {};
    Instructions code = std::move(operand.code);
    switch (operand.kind) {
    case EKvWatchValue_Const: return {{.kind = PushConst, .constant = operand.constant}};
    case EKvWatchValue_Property: return {readProperty(operand)};
    case EKvWatchValue_Address: code = contentOf(operand); break;
    case EKvWatchValue_Dynamic: break;
    default: refuseToPush();
    }
    if (!isReference(operand.type)) return code;
    const Ref<IKvType> target = targetOf(operand.type);
    // What a program's own reference leads to may have room for more text than the reference says.
    const bool tellsCapacity = operand.is(EKvWatchValue_Address) && KindOf(target) == EKvType_String;
    code.push_back({.kind = Unary, .type = tellsCapacity ? nullptr : target, .op = EKvUnOp_Deref});
    return code;
}

// Instructions that push what lies at the operand's address; of a parameter, the reference.
Instructions Preparation::contentOf(const Operand& operand) const {
    Instructions code{{.kind = ReadMemory, .type = operand.type, .item = operand.item, .number = operand.address}};
    if (!isPassedArray(operand.type)) return code;
    return std::move(code) + WatchInstr{ReadHeader} + WatchInstr{.kind = PassedArray, .type = targetOf(operand.type)};
}

// Instructions that push a reference to the operand; or its value, if it lies nowhere.
Instructions Preparation::placeOf(Operand operand) const {
    if (!operand.liesInMemory()) return valueOf(std::move(operand));
    if (operand.is(EKvWatchValue_Dynamic)) return std::move(operand.code);
    if (isReference(operand.type)) return contentOf(operand);
    return {{.kind = PushConst, .constant = valueOfNumber(referenceTo(operand.type), operand.address)}};
}

// What is computed goes first, so that a long expression only ever grows at its end. In the device, such a value
// stays in its register only if the other one needs none, or if it is the last one and their order doesn't matter.
Instructions Preparation::valuesOf(Operand left, Operand right, bool maySwap) const {
    if (!right.is(EKvWatchValue_Const) && !right.is(EKvWatchValue_Address)) left = rounded(std::move(left));
    if (!maySwap) right = rounded(std::move(right));
    const bool needsSwap = !left.is(EKvWatchValue_Dynamic) && right.is(EKvWatchValue_Dynamic);
    Instructions first = valueOf(std::move(left)), second = valueOf(std::move(right));
    if (needsSwap) return std::move(second) + std::move(first) + WatchInstr{Swap};
    return std::move(first) + std::move(second);
}

WatchInstr Preparation::readProperty(const Operand& property) const {
    const auto getter = com::get(*property.type.as<IKvPropertyType>(), &IKvPropertyType::get_GetterType);
    if (!getter) refuse("cannot read write-only property");
    return {.kind = ReadProperty,
            .type = com::get(*getter, &IKvFunctionType::get_ReturnType),
            .item = property.item,
            .number = com::get(*database_.functions, &IKvFunctionMgr::get_PropertyReadWriteAddress)};
}

// -x, Not x, &x, *x
Operand Preparation::unary(EKvUnOp op, Operand operand) const {
    if (!operand.type) refuse("invalid argument for unary operator");
    const auto selected = com::call(operators_, &IKvOperatorMgr::GetUnaryOperator, op, operand.type.get());
    if (!selected) refuseTypes();
    if (operand.isFunctionOrObject()) refuse("invalid argument for unary operator");
    if (op == EKvUnOp_Addr) return addressOf(std::move(operand));
    if (op == EKvUnOp_Indir) return indirection(std::move(operand));

    const Ref<IKvType> type = com::call(*selected, &IKvUnaryOperator::GetResultType, operand.type.get());
    if (operand.is(EKvWatchValue_Type)) return WatchValue::ofType(type);
    if (op == EKvUnOp_Not && rules_->negatesTruth(operand)) {
        Operand opposite = relational(EKvRelOp_Eq, std::move(operand), WatchValue::ofConstant(database_.zero()));
        opposite.isDecision = true;
        return opposite;
    }
    if (operand.is(EKvWatchValue_Const)) return WatchValue::ofConstant(rules_->fold(op, *selected, operand.constant));
    if (KindOf(type) == EKvType_Float)
        return {type, valueOf(std::move(operand)) + WatchInstr{.kind = Unary, .type = type, .op = op}};

    // x * -1, x Xor -1
    const Operand allBits = WatchValue::ofConstant(valueOfNumber(database_.simple(EKvType_Int32), -1));
    const Ref<IKvType> registerType = integerType(EKvBinOp_Sub, operand, operand);
    Operand result =
        integers(op == EKvUnOp_Minus ? EKvBinOp_Mul : EKvBinOp_Xor, registerType, std::move(operand), allBits);
    result.type = type;
    return result;
}

// The operator's own result type would make an integer of an enumeration, here and in an indirection.
Operand Preparation::addressOf(Operand operand) const {
    const Ref<IKvType> type = modified(operand.valueType(), EKvModifyType_BitFieldToInt | EKvModifyType_Address);
    if (operand.is(EKvWatchValue_Type)) return WatchValue::ofType(type);
    if (operand.is(EKvWatchValue_Const)) // which the model refuses, in its own words
        return WatchValue::ofConstant(
            com::call(operators_, &IKvOperatorMgr::ConstUnaryOperator, EKvUnOp_Addr, operand.constant.get()));
    if (operand.is(EKvWatchValue_Address) && !isReference(operand.type))
        return WatchValue::ofConstant(valueOfNumber(type, operand.address));
    return {type, placeOf(std::move(operand)) + WatchInstr{.kind = Unary, .type = type, .op = EKvUnOp_Addr}};
}

Operand Preparation::indirection(Operand pointer) const {
    if (pointer.is(EKvWatchValue_Const) && KindOf(pointer.type) != EKvType_Pointer)
        refuse("invalid argument type for indir operator");
    const Ref<IKvType> target = targetOf(pointer.valueType());
    if (pointer.is(EKvWatchValue_Type)) return WatchValue::ofType(target);
    if (pointer.is(EKvWatchValue_Const)) return WatchValue::at(addressIn(pointer.constant), target);
    const Ref<IKvType> type = referenceTo(target);
    return {type, valueOf(std::move(pointer)) + WatchInstr{.kind = Unary, .type = type, .op = EKvUnOp_Indir}};
}

// x + y, x And y, x[y]
Operand Preparation::binary(EKvBinOp op, Operand left, Operand right) const {
    if (!left.type || !right.type) refuseTypes();
    if (op == EKvBinOp_Idx) {
        const auto selected =
            com::call(operators_, &IKvOperatorMgr::GetBinaryOperator, op, left.type.get(), right.type.get());
        if (!selected) refuseTypes();
        return element(std::move(left), std::move(right), *selected);
    }

    if (rules_->asksForTruths(op, left, right)) return logical(op, std::move(left), std::move(right));
    const bool staysTruth = rules_->joinsTruths(op, left, right);
    Operand result = arithmetic(op, std::move(left), std::move(right));
    if (!staysTruth) return result;
    const Ref<IKvType> registerType = result.registerType;
    result = cast(std::move(result), database_.boolType());
    result.registerType = registerType;
    return result;
}

Operand Preparation::logical(EKvBinOp op, Operand left, Operand right) const {
    if (left.isDecision && left.is(EKvWatchValue_Const)) {
        const bool isDecided = database_.isTrue(left.constant) == (op == EKvBinOp_Or);
        Operand chosen = isDecided ? std::move(left) : truth(std::move(right));
        chosen.isDecision = true;
        return chosen;
    }
    const Ref<IKvType> type = database_.simple(rules_->logicalKind());
    right = truth(std::move(right));
    return {type, valuesOf(std::move(left), std::move(right)) + WatchInstr{.kind = Logical, .type = type, .op = op}};
}

// x <> 0
Operand Preparation::truth(Operand operand) const {
    if (operand.valueKind() != EKvType_Bool)
        return relational(EKvRelOp_Ne, std::move(operand), WatchValue::ofConstant(database_.zero()));
    operand.registerType = nullptr;
    return operand;
}

// The type in which two integers meet. Null if one is something else.
Ref<IKvType> Preparation::integerType(EKvBinOp op, const Operand& left, const Operand& right) const {
    const auto isInteger = [](const Operand& operand) {
        const Ref<IKvType> type = modified(operand.type, EKvModifyType_Operator);
        return com::get(*type, &IKvType::get_IsIntegerType) != VARIANT_FALSE;
    };
    if (!isInteger(left) || !isInteger(right)) return nullptr;
    Ref<IKvType> type;
    com::check(operators_.GetBinaryOperatorType(op, rules_->operandType(left).get(), rules_->operandType(right).get(),
                                                type.put()));
    return rules_->registerType(type);
}

// A result that the program has without computing.
std::optional<Operand> Preparation::shortcut(EKvBinOp op, const Ref<IKvType>& type, const Operand& left,
                                             const Operand& right) const {
    const bool swaps = left.is(EKvWatchValue_Const) && isCommutative(op);
    const Operand &operand = swaps ? right : left, &constant = swaps ? left : right;
    if (!constant.is(EKvWatchValue_Const) || !rules_->takesShortcuts()) return {};
    if (com::call(*rules_->operandType(operand), &IKvType::Compare, type.get()) != 0) return {};
    switch (ShortcutOf(op, database_.toLong(constant.constant))) {
    case Shortcut::operand: return operand.registerType ? operand : Operand(type, valueOf(operand));
    case Shortcut::zero: {
        Operand zero = WatchValue::ofConstant(valueOfNumber(type, 0));
        zero.registerType = type; // it stays as wide
        return zero;
    }
    default: return {};
    }
}

Operand Preparation::integers(EKvBinOp op, const Ref<IKvType>& type, Operand left, Operand right) const {
    const UpperHalf upperHalf = UpperHalfOf(op, rules_->inRegister(left), rules_->inRegister(right));
    Operand result{type, valuesOf(std::move(left), std::move(right), isCommutative(op)) +
                             WatchInstr{.kind = Integers, .type = type, .op = op}};
    result.registerType = type;
    result.upperHalf = upperHalf;
    return result;
}

Operand Preparation::arithmetic(EKvBinOp op, Operand left, Operand right) const {
    const Ref<IKvType> leftType = rules_->operandType(left), rightType = rules_->operandType(right);
    const auto selected =
        com::call(operators_, &IKvOperatorMgr::GetBinaryOperator, op, leftType.get(), rightType.get());
    if (!selected) refuseTypes();
    Ref<IKvType> type;
    com::check(operators_.GetBinaryOperatorType(op, left.type.get(), right.type.get(), type.put()));
    const bool areConstants = left.is(EKvWatchValue_Const) && right.is(EKvWatchValue_Const);
    if (areConstants) return WatchValue::ofConstant(rules_->fold(op, *selected, left.constant, right.constant));
    if (const Ref<IKvType> registerType = integerType(op, left, right)) {
        if (std::optional<Operand> known = shortcut(op, registerType, left, right)) return std::move(*known);
        Operand result = integers(op, registerType, std::move(left), std::move(right));
        result.type = type;
        return result;
    }
    if (KindOf(type) == EKvType_Pointer) left = decayed(std::move(left)), right = decayed(std::move(right));
    if (KindOf(type) == EKvType_Float) left = rounded(std::move(left)), right = rounded(std::move(right));
    return {type, valuesOf(std::move(left), std::move(right)) + WatchInstr{.kind = Binary, .type = type, .op = op}};
}

// A computed integer that leaves the registers keeps what its type holds.
Operand Preparation::rounded(Operand operand) const {
    if (!operand.registerType || sizeOf(operand.registerType) == 4) return operand;
    const Ref<IKvType> type = operand.registerType;
    return cast(std::move(operand), type);
}

// Where a pointer is wanted, a C array stands for the address of its first element.
Operand Preparation::decayed(Operand operand) const {
    if (operand.valueKind() != EKvType_Array) return operand;
    const auto base = com::get(*operand.valueType().as<IKvArrayType>(), &IKvArrayType::get_BaseType);
    return addressOf(part(std::move(operand), 0, base));
}

// x < y
Operand Preparation::relational(EKvRelOp op, Operand left, Operand right) const {
    if (!left.type || !right.type) refuseTypes();
    const auto selected = com::call(operators_, &IKvOperatorMgr::GetRelationalOperator, op,
                                    rules_->operandType(left).get(), rules_->operandType(right).get());
    if (!selected) refuseTypes();
    const bool areConstants = left.is(EKvWatchValue_Const) && right.is(EKvWatchValue_Const);
    if (areConstants) return WatchValue::ofConstant(rules_->fold(op, *selected, left.constant, right.constant));
    const Ref<IKvType> integers = integerType(EKvBinOp_Sub, left, right);
    if (!integers) left = rounded(std::move(left)), right = rounded(std::move(right));
    // The compilers refuse `letters == "hi"`. Here it compares the text up to its zero.
    const bool endsAtZero = left.is(EKvWatchValue_Const) || right.is(EKvWatchValue_Const);
    const bool areWords = integers && KindOf(integers) == EKvType_UInt16 && rules_->meetAsWords(op, left, right);
    const bool isShort = integers ? areWords : endsAtZero;
    return {database_.boolType(), valuesOf(std::move(left), std::move(right)) +
                                      WatchInstr{.kind = Relational, .type = integers, .op = op, .number = isShort}};
}

// "{x}, word" casts x to a pointer to a word.
Operand Preparation::cast(Operand operand, const Ref<IKvType>& type) const {
    if (!type || operand.isFunctionOrObject()) refuse("invalid argument for cast operator");
    if (operand.is(EKvWatchValue_Type)) return WatchValue::ofType(type);
    if (operand.is(EKvWatchValue_Const))
        return WatchValue::ofConstant(
            com::call(*database_.moves, &IKvMoveMgr::Cast, operand.constant.get(), type.get()));
    return {type, valueOf(std::move(operand)) + WatchInstr{.kind = Cast, .type = type}};
}

// c ? x : y
Operand Preparation::conditional(Operand condition, Operand ifTrue, Operand ifFalse) const {
    if (ifTrue.valueKind() == EKvType_Pointer || ifFalse.valueKind() == EKvType_Pointer)
        ifTrue = decayed(std::move(ifTrue)), ifFalse = decayed(std::move(ifFalse));
    ifTrue = rounded(std::move(ifTrue)), ifFalse = rounded(std::move(ifFalse));
    if (condition.is(EKvWatchValue_Const)) {
        Operand& chosen = database_.isTrue(condition.constant) ? ifTrue : ifFalse;
        if (!chosen.isFunctionOrObject() && !chosen.is(EKvWatchValue_Type)) return std::move(chosen);
    }
    const Ref<IKvType> type = commonType(ifTrue, ifFalse);
    const bool isConverted = type != ifTrue.valueType() || type != ifFalse.valueType();
    Instructions code =
        valueOf(std::move(condition)) + valuesOf(std::move(ifTrue), std::move(ifFalse)) + WatchInstr{Conditional};
    if (isConverted && KindOf(type) <= EKvType_Float) code.push_back({.kind = Cast, .type = type});
    return {type, std::move(code)};
}

// (one ? 1 : 2.5) is 1.0. What is no number stays what it is.
Ref<IKvType> Preparation::commonType(const Operand& ifTrue, const Operand& ifFalse) const {
    const auto isNumeric = [&](const Operand& operand) {
        return operand.type && com::get(*modified(operand.type, EKvModifyType_Operator), &IKvType::get_IsNumericType);
    };
    const bool isOneType = ifTrue.valueType() == ifFalse.valueType();
    if (isOneType || !isNumeric(ifTrue) || !isNumeric(ifFalse)) return ifTrue.valueType();
    const auto branchType = [&](const Operand& operand) {
        return kc::BranchType(*database_.types, *rules_->operandType(operand), operand.is(EKvWatchValue_Const));
    };
    return kc::CommonType(*database_.types, *branchType(ifTrue), *branchType(ifFalse));
}

// sizeof x
Operand Preparation::measure() {
    const Ref<IKvType> type = stack_.empty() ? nullptr : decided(stack_.back(), {}).valueType();
    if (!type) throw com::ComError(HRESULT_FROM_WIN32(errors::invalidData));
    stack_.pop_back();
    if (sizeofDepth_ > 0) --sizeofDepth_;
    const auto size = com::call(*database_.constants, &IKvConstMgr::CreateUIntValue, LONG(rules_->measure(type)));
    return WatchValue::ofConstant(database_.asLiteral(size));
}

// a[i], p[i]
Operand Preparation::element(Operand whole, Operand index, IKvBinaryOperator& selected) const {
    const bool isPointer = whole.valueKind() == EKvType_Pointer;
    if (index.is(EKvWatchValue_Const) && !isPassedArray(whole.type)) {
        checkIndex(whole.valueType(), database_.toLong(index.constant));
        ULONG_PTR offset = 0;
        if (whole.valueKind() == EKvType_String)
            return part(std::move(whole), characterOffset(database_.toLong(index.constant)),
                        database_.simple(EKvType_Int8));
        const Ref<IKvType> type = com::call(operators_, &IKvOperatorMgr::ConstIndexOperatorToOffsetOperator,
                                            whole.type.get(), ULONG_PTR(database_.toLong(index.constant)), &offset);
        return part(isPointer ? indirection(std::move(whole)) : std::move(whole), offset, type);
    }
    const Ref<IKvType> type =
        com::call(selected, &IKvBinaryOperator::GetResultType, whole.type.get(), index.type.get());
    Instructions base = isPointer ? valueOf(std::move(whole)) : placeOf(std::move(whole));
    return {type,
            std::move(base) + valueOf(std::move(index)) + WatchInstr{.kind = Binary, .type = type, .op = EKvBinOp_Idx}};
}

// sys.timer, center.x
Operand Preparation::member(Operand whole, const Bstr& name) const {
    if (whole.is(EKvWatchValue_Object)) return names_.member(*whole.item.as<IKvObject>(), name);
    const Ref<IKvStructType> structure = whole.valueType().as<IKvStructType>();
    if (!structure) refuse("member operator is not available for this type");
    const Ref<IKvStructMember> found = names_.member(*structure, name);
    return part(std::move(whole), com::get(*found, &IKvStructMember::get_Offset),
                com::get(*found, &IKvStructMember::get_Type));
}

// What lies at an offset from the start of the whole.
Operand Preparation::part(Operand whole, ULONG_PTR offset, const Ref<IKvType>& type) const {
    if (whole.isFunctionOrObject()) refuse("cannot offset this kind of value");
    if (whole.is(EKvWatchValue_Type)) return WatchValue::ofType(type);
    if (whole.is(EKvWatchValue_Const))
        return WatchValue::ofConstant(
            com::call(operators_, &IKvOperatorMgr::ConstOffsetOperator, whole.constant.get(), offset, type.get()));
    if (whole.is(EKvWatchValue_Address) && !isReference(whole.type))
        return WatchValue::at(whole.address + offset, type);
    return {referenceTo(type), placeOf(std::move(whole)) + WatchInstr{.kind = Offset, .type = type, .number = offset}};
}

// The 4 of "word(4)" and of "string(4)".
ULONG_PTR Preparation::dimension(const Operand& type, const Operand& count, const char* operatorName) const {
    const bool isValid = type.is(EKvWatchValue_Type) && count.is(EKvWatchValue_Const);
    const LONG number = isValid ? database_.toLong(count.constant) : -1;
    if (number < 0) refuse("cannot apply %s operator to these values", operatorName);
    return ULONG_PTR(number);
}

}

Prepared prepare(const Nodes& nodes, const Database& database, const Names& names) {
    return Preparation(database, names).run(nodes);
}

}
