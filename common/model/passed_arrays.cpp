#include "common/model/passed_arrays.h"

#include "common/model/kinds.h"
#include "common/model/value.h"
#include "interfaces/mofa.h"
#include "system/bytes.h"

#include <optional>

namespace {

// An array's record and that of its elements, which it begins with.
struct ArrayRecord {
    MOFA_RTTI_TYPE_DESC array;
    MOFA_RTTI_ELEMENT_DESC element;
};

std::optional<ArrayRecord> recordAt(IKvModule& database, uint16_t place) {
    const auto constants = com::get(database, &IKvModule::get_ConstMgr);
    const auto blocks = com::get(*constants, &IKvConstMgr::get_RDataList);
    const ULONG_PTR count = com::get(*blocks, &IKvRDataList::get_Count);
    for (ULONG_PTR index = 0; index < count; ++index) {
        const auto block = com::get(*blocks, &IKvRDataList::get_Item, index);
        const ULONG_PTR start = com::get(*com::get(*block, &IKvRData::get_Address), &IKvAddress::get_Address);
        if (start != place) continue;
        const auto value = com::get(*block, &IKvRData::get_Value);
        ByteReader reader(bytesOf(*value));
        const auto array = reader.read<MOFA_RTTI_TYPE_DESC>();
        const auto element = reader.read<MOFA_RTTI_ELEMENT_DESC>();
        if (!reader.failed() && array.m_Type == MOFA_RTTI_ARRAY) return ArrayRecord{array, element};
    }
    return std::nullopt;
}

}

Ref<IKvType> TypeOfPassedArray(IKvModule& database, const Ref<IKvType>& parameterType, uint16_t place) {
    const std::optional<ArrayRecord> record = recordAt(database, place);
    if (!record) return nullptr;
    const auto types = com::get(database, &IKvModule::get_TypeMgr);
    Ref<IKvType> element = com::get(*parameterType.as<IKvArrayType>(), &IKvArrayType::get_BaseType);
    if (KindOf(element) == EKvType_String && record->element.m_Type == MOFA_RTTI_STRING)
        element = com::call(*types, &IKvTypeMgr::GetStringType, record->element.m_String.m_MaxLength);
    else if (KindOf(element) == EKvType_ArrayB && record->element.m_Type == MOFA_RTTI_ARRAY)
        element = TypeOfPassedArray(database, element, record->element.m_TypeDesc);
    if (!element || com::get(*element, &IKvType::get_Size) != record->element.m_Size) return nullptr;
    const ULONG_PTR count = record->array.m_ElementCount;
    return com::call(*types, &IKvTypeMgr::GetArrayType, EKvType_ArrayB, element.get(), count);
}
