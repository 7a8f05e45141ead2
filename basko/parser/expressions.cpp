#include "basko/parser/parser.h"
#include "basko/source/scanner.h"

namespace kb {

// It never fails: reading goes on behind the part that did.
TOperand CParser::ParseExpression() {
    TOperand operand;
    ParseLevel(basic::orLevel, &CParser::ParseAndLevel, operand);
    return operand;
}

std::optional<int64_t> CParser::ParseConstantInteger() {
    const TMaybeConstant constant = ParseExpression().value;
    if (!constant) return {};
    return basic::ConstantAsInteger(constant->value);
}

bool CParser::ParseAndLevel(TOperand& operand) { return ParseLevel(basic::andLevel, &CParser::ParseXorLevel, operand); }
bool CParser::ParseXorLevel(TOperand& operand) {
    return ParseLevel(basic::xorLevel, &CParser::ParseComparison, operand);
}
bool CParser::ParseComparison(TOperand& operand) {
    return ParseLevel(basic::comparisonLevel, &CParser::ParseShiftLevel, operand);
}
bool CParser::ParseShiftLevel(TOperand& operand) {
    return ParseLevel(basic::shiftLevel, &CParser::ParseAdditive, operand);
}
bool CParser::ParseAdditive(TOperand& operand) {
    return ParseLevel(basic::sumLevel, &CParser::ParseMultiplicative, operand);
}
bool CParser::ParseMultiplicative(TOperand& operand) {
    return ParseLevel(basic::productLevel, &CParser::ParseUnary, operand);
}

// a + b - c. An operand that fails ends a product; on the right it also ends a sum or a shift.
bool CParser::ParseLevel(basic::Level level, bool (CParser::*parseOperand)(TOperand&), TOperand& left) {
    if (!(this->*parseOperand)(left) && level == basic::productLevel) return false;
    while (levelOf(OperatorOf(NextCode())) == level) {
        const basic::Operator operation = OperatorOf(Consume().code);
        if (level == basic::comparisonLevel) OfferExpectedType(left);
        TOperand right;
        const bool isRead = (this->*parseOperand)(right);
        Combine(operation, left, right);
        if (!isRead && level > basic::comparisonLevel) return false;
        if (level == basic::comparisonLevel) break;
    }
    return true;
}

// The operator manager refuses an operator that is not for these types; then the left one's stays.
void CParser::Combine(basic::Operator operation, TOperand& left, const TOperand& right) {
    left.item = nullptr;
    left.value = FoldBinary(operation, std::move(left.value), right.value);
    if (levelOf(operation) == basic::comparisonLevel) {
        left.type = SimpleType(EKvType_Bool);
    } else if (Ref<IKvType> type; left.type && right.type) {
        operatorMgr->GetBinaryOperatorType(BinaryOperatorOf(operation), ValueTypeOf(left.type).get(),
                                           ValueTypeOf(right.type).get(), type.put());
        if (type) left.type = std::move(type);
    }
}

// Not -a. Whatever nests comes through here.
bool CParser::ParseUnary(TOperand& operand) {
    if (expressionDepth_ > maxNesting) return false;
    const CNesting level(expressionDepth_);
    const basic::Operator operation = OperatorOf(NextCode());
    if (!isPrefix(operation)) return ParsePostfix(operand);
    Consume();
    if (!ParseUnary(operand)) return false;
    if (operation == basic::Operator::plus || !operand.type) return true;

    operand.item = nullptr;
    operand.value = FoldUnary(operation, std::move(operand.value));
    Ref<IKvType> type;
    operatorMgr->GetUnaryOperatorType(UnaryOperatorOf(operation), ValueTypeOf(operand.type).get(), type.put());
    if (type) operand.type = std::move(type);
    return true;
}

// shapes(1, 2).center.x, display.print("a")
bool CParser::ParsePostfix(TOperand& operand) {
    const TSrcPos start = codeAssist == EKvCodeAssist_QuickInfo ? Peek().pos : TSrcPos();
    operand = ParsePrimary();
    while (true) {
        if (operand.Names(EKvSrcItem_Function)) ParseCall(operand);
        if (NextCode() == '(')
            ParseIndexList(operand);
        else if (NextCode() != '.')
            return true;
        else if (!ParseMember(operand, start))
            return false;
    }
}

// What can follow an expression on its line, so that it means something to the construct around it.
static bool endsExpression(int code) {
    switch (code) {
    case ')':
    case '}':
    case ',':
    case ':':
    case keywordThen:
    case keywordElse:
    case keywordTo:
    case keywordEnd:
    case keywordSub:
    case keywordFunction: return true;
    default: return false;
    }
}

TOperand CParser::ParsePrimary() {
    switch (NextCode()) {
    case '(': {
        Consume();
        TOperand inner = ParseExpression();
        Accept(')');
        return inner;
    }
    case tokenIdentifier: return NamesForeignMacro() ? ParsePrimary() : LookupIdentifier(Consume());
    case tokenInteger: {
        const TToken& token = Consume();
        if (!IsGoodNumber(token)) return Placeholder();
        return {SimpleType(EKvType_Int16), nullptr,
                TConstant{int64_t(uint32_t(token.integer)), token.IsTruth() ? Meaning::truth : Meaning::number}};
    }
    case tokenReal: {
        const TToken& token = Consume();
        if (!IsGoodNumber(token)) return {SimpleType(EKvType_Float)};
        return {SimpleType(EKvType_Float), nullptr, TConstant{float(token.real)}};
    }
    case tokenLiteral: return {StringType(UINT8_MAX), nullptr, TConstant{std::string(Consume().text)}};
    case keywordSizeOf: return ParseSizeOf();
    case keywordCountOf: return ParseCountOf();
    default:
        if (IsOnThisLine() && !endsExpression(NextCode())) Consume();
        return Placeholder();
    }
}

TOperand CParser::LookupIdentifier(const TToken& name) {
    TOperand operand{.item = FindItem(Bstr(name.text.GetView()))};
    if (!operand.item) {
        OnError(name, "unknown identifier: %S", name.text.GetView());
        return Placeholder();
    }
    IKvSrcItem& item = *operand.item;
    if (&item != currentFunction_.get()) Use(item);
    OfferQuickInfo(item, name.pos, name);
    operand.type = TypeOf(item);
    if (KindOf(item) != EKvSrcItem_Const) return operand;

    operand.value = ConstantOf(*operand.item.as<IKvConstItem>());
    if (const auto enumeration = operand.type.as<IKvEnumType>())
        if (const Ref<IKvSrcItem> typeItem = com::get(*enumeration, &IKvNamedType::get_SrcItem)) Use(*typeItem);
    return operand;
}

// SizeOf(Point), SizeOf(String(10)), SizeOf((3) Word)
TOperand CParser::ParseSizeOf() {
    Consume();
    TOperand size = Placeholder();
    if (!Accept('(')) return size;
    const std::vector<uint32_t> dimensions = ParseArrayDims();
    OfferTypeList();
    const Ref<IKvType> element = ParseTypeReference();
    Accept(')');
    if (KindOf(element) == EKvType_Void) return size;
    if (const auto bytes = payloadSizes_.Of(ArrayType(element, dimensions))) size.value = TConstant{int64_t(*bytes)};
    return size;
}

// CountOf(shapes)
TOperand CParser::ParseCountOf() {
    Consume();
    TOperand count = Placeholder();
    if (!Accept('(')) return count;
    const TOperand operand = ParseExpression();
    Accept(')');
    if (!operand.type) return count;
    const auto* text = operand.value ? std::get_if<std::string>(&operand.value->value) : nullptr;
    count.value = TConstant{
        int64_t(text ? std::min<size_t>(text->size(), UINT8_MAX) : ElementCountOf(ValueTypeOf(operand.type)))};
    return count;
}

// area(2, 3); without arguments, or where the platform allows it, parentheses may be left out. Without them, a
// function's own name is its result.
void CParser::ParseCall(TOperand& operand) {
    const auto function = operand.item.as<IKvFunction>();
    const auto type = operand.type.as<IKvFunctionType>();
    const bool hasParentheses = NextCode() == '(';
    if (!type || (!hasParentheses && function == currentFunction_)) return;
    RecordCallee(*function, *type);

    TMaybeConstant argument;
    if (hasParentheses) {
        const Ref<CKvArgumentTip> tip = OfferArgumentTip(*function);
        Consume();
        argument = ParseCallArguments(*type, tip);
        if (tip && tip == argumentTip && IsNextBeforeMarker()) argumentTip = nullptr;
        Accept(')');
    } else if (scanner_->IsDefined("__optparenthes") &&
               !com::get(*com::get(*type, &IKvFunctionType::get_ArgumentTypeList), &IKvTypeList::get_IsEmpty)) {
        argument = ParseCallArguments(*type, nullptr);
    }
    operand = {com::get(*type, &IKvFunctionType::get_ReturnType), nullptr,
               argument ? FoldCall(com::get(*function, &IKvSrcItem::get_FullName), *argument) : std::nullopt};
}

// Gives the argument if there is only one, and that is constant.
TMaybeConstant CParser::ParseCallArguments(IKvFunctionType& type, const Ref<CKvArgumentTip>& tip) {
    std::vector<Ref<IKvType>> expected;
    if (codeAssist == EKvCodeAssist_AutoComplete)
        expected = itemsOf(com::get(type, &IKvFunctionType::get_ArgumentTypeList));
    for (size_t index = 0;; ++index) {
        if (index < expected.size()) OfferExpectedType({expected[index]});
        TMaybeConstant argument = ParseExpression().value;
        if (tip && !argumentTip) argumentTip = tip; // an inner call has ended before the marker
        if (NextCode() != ',') return index == 0 ? std::move(argument) : std::nullopt;
        if (tip && IsNextBeforeMarker()) ++tip->argumentIndex;
        Consume();
    }
}

// (1, 2)
void CParser::ParseIndexList(TOperand& operand) {
    Consume();
    operand.value.reset();
    if (Accept(')')) return;
    do {
        ParseExpression();
        if (const auto array = ValueTypeOf(operand.type).as<IKvArrayType>())
            operand.type = com::get(*array, &IKvArrayType::get_BaseType);
    } while (Accept(','));
    Accept(')');
}

// .count. A member that doesn't exist gets no mark.
bool CParser::ParseMember(TOperand& operand, const TSrcPos& start) {
    Consume();
    operand.value.reset();
    if (OfferExpectedType(operand) || NextCode() != tokenIdentifier) return false;
    const TToken& token = Consume();
    const Bstr name = token.text.GetView();

    Ref<IKvSrcItem> member;
    if (operand.Names(EKvSrcItem_Object)) {
        operand.item = member = com::call(*operand.item.as<IKvObject>(), &IKvObject::FindMemberNoCase, name);
        if (member) Use(*member);
    } else if (const auto structure = ValueTypeOf(operand.type).as<IKvStructType>()) {
        if (const auto found = com::call(*structure, &IKvStructType::FindMemberNoCase, name))
            member = com::get(*found, &IKvStructMember::get_SrcItem);
    }
    if (member) {
        operand.type = TypeOf(*member);
        OfferQuickInfo(*member, start, token);
    } else {
        operand = Placeholder();
    }
    return true;
}

}
