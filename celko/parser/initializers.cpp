// What follows the "=" of a declaration.

#include "celko/parser/parser.h"

namespace kc {

// An array without a size comes back with one.
bool CParser::ParseInitializer(TType& type) {
    const auto array = type.as<IKvArrayType>(); // BASIC's too
    const bool needsSize = array && com::get(*array, &IKvArrayType::get_ElementCount) == 0;
    if (Peek() == '{')
        return initializers_.Enter([&] { return needsSize ? ParseBracedList(type) : ParseAggregateInitializer(type); });

    OfferValueList(type);
    TOperand value;
    if (!ParseAssignment(value)) return false;
    if (needsSize && value.constant && com::get(*value.type, &IKvType::get_IsCharArrayType))
        SetElementCount(type, SizeOf(value.type));
    return true;
}

// { 1, 2, }
bool CParser::ParseBraces(auto parseElement) {
    Take();
    for (ULONG_PTR index = 0; Peek() != '}'; ++index) {
        if (!parseElement(index)) return false;
        if (!Accept(',')) break;
    }
    return Expect('}');
}

bool CParser::ParseBracedList(TType& array) {
    ULONG_PTR count = 0;
    const bool succeeded = ParseBraces([&, elementType = ElementTypeOf(array)](ULONG_PTR index) {
        count = index + 1;
        TType type = elementType;
        return ParseInitializer(type);
    });
    SetElementCount(array, count);
    return succeeded;
}

bool CParser::ParseAggregateInitializer(const TType& aggregate) {
    return ParseBraces([&](ULONG_PTR index) {
        ULONG_PTR offset = 0;
        TType type;
        operatorMgr->ConstIndexOperatorToOffsetOperator(aggregate.get(), index, &offset, type.put());
        return type && ParseInitializer(type);
    });
}

void CParser::SetElementCount(TType& array, ULONG_PTR count) {
    Ref<IKvArrayType> sized;
    if (SUCCEEDED(typeMgr->GetArrayType(KindOf(array), ElementTypeOf(array).get(), count, sized.put()))) array = sized;
}

}
