#include "mofa/linking/type_records.h"

#include "common/pcode/instructions.h"
#include "mofa/linking/read_only_pool.h"
#include "mofa/model/dependencies.h"
#include "mofa/model/failure.h"
#include "system/bytes.h"

namespace mofa {

namespace {

class TypeRecords {
public:
    explicit TypeRecords(Model& model) : model_(model), pool_(model), offsets_(model.types.size()) {}

    // Records of nested types stand before those that name them.
    void write() {
        std::vector<bool> isNeeded(model_.types.size());
        std::vector<Index> order;
        orderByContent(model_.types, order);
        for (auto index = order.rbegin(); index != order.rend(); ++index) {
            const TypeDescription& type = model_.types[*index];
            isNeeded[*index] = isNeeded[*index] || !type.references.empty();
            if (!isNeeded[*index]) continue;
            for (size_t n = 0; const MOFA_DATA_TYPE* part = type.part(n); ++n)
                if (hasDescription(part->m_Type)) isNeeded[part->m_TypeDesc] = true;
        }
        for (Index index : order) {
            TypeDescription& type = model_.types[index];
            if (!isNeeded[index] || !(type.isArray() || type.isStructure())) continue;
            ReadOnlyItem& item = model_.readOnlyItems[pool_.add(record(type))];
            offsets_[index] = WORD(item.offset);
            item.references.insert(item.references.end(), type.references.begin(), type.references.end());
        }
    }

private:
    std::vector<uint8_t> record(const TypeDescription& type) const {
        MOFA_RTTI_TYPE_DESC head{};
        switch (type.kind) {
        case MOFA_TYPE_ARRAY: head.m_Type = MOFA_RTTI_ARRAY; break;
        case MOFA_TYPE_ARRAY_C: head.m_Type = MOFA_RTTI_ARRAY_C; break;
        case MOFA_TYPE_STRUCT_C: head.m_Type = MOFA_RTTI_STRUCT_C; break;
        default: head.m_Type = MOFA_RTTI_STRUCT;
        }
        head.m_ElementCount = fitting(type.isArray() ? type.elementCount : type.members.size(), type);
        head.m_Size = fitting(type.size, type);
        std::vector<uint8_t> bytes;
        appendBytes(bytes, head);
        for (size_t n = 0; const MOFA_DATA_TYPE* part = type.part(n); ++n)
            appendBytes(bytes, element(*part, type));
        return bytes;
    }

    MOFA_RTTI_ELEMENT_DESC element(const MOFA_DATA_TYPE& part, const TypeDescription& owner) const {
        MOFA_RTTI_ELEMENT_DESC element{};
        element.m_Size = fitting(model_.sizeOf(part), owner);
        int kind = part.m_Type == MOFA_TYPE_ENUM ? model_.types[part.m_TypeDesc].element.m_Type : part.m_Type;
        switch (kind) {
        case MOFA_TYPE_BOOLEAN:
        case MOFA_TYPE_BYTE:
        case MOFA_TYPE_CHAR: element.m_Type = MOFA_RTTI_BYTE; break;
        case MOFA_TYPE_WORD:
        case MOFA_TYPE_SHORT: element.m_Type = MOFA_RTTI_WORD; break;
        case MOFA_TYPE_DWORD:
        case MOFA_TYPE_LONG:
        case MOFA_TYPE_REAL: element.m_Type = MOFA_RTTI_DWORD; break;
        case MOFA_TYPE_STRING:
            element.m_Type = MOFA_RTTI_STRING;
            element.m_String = part.m_String;
            break;
        case MOFA_TYPE_BITFIELD:
            element.m_Type = MOFA_RTTI_BITFIELD;
            element.m_BitField = {part.m_BitField.m_BaseType,
                                  BYTE(pcode::bitFieldFirst(part.m_BitField.m_BitOffsetCount))};
            break;
        case MOFA_TYPE_ARRAY:
        case MOFA_TYPE_ARRAY_C:
            element.m_Type = MOFA_RTTI_ARRAY;
            element.m_TypeDesc = offsets_[part.m_TypeDesc];
            break;
        case MOFA_TYPE_STRUCT:
        case MOFA_TYPE_STRUCT_C:
        case MOFA_TYPE_UNION:
            element.m_Type = MOFA_RTTI_STRUCT;
            element.m_TypeDesc = offsets_[part.m_TypeDesc];
            break;
        default: fail(errors::invalidData, "Corrupted file - invalid RTTI data type");
        }
        return element;
    }

    static WORD fitting(uint64_t number, const TypeDescription& type) {
        if (number > 0xFFFF)
            fail(errors::invalidData, "type '%s' is too big for a run-time type record (65535 bytes max)", type.name);
        return WORD(number);
    }

    Model& model_;
    ReadOnlyPool pool_;
    std::vector<WORD> offsets_; // of the records in RDATA, by type
};

}

void writeTypeRecords(Model& model) { TypeRecords(model).write(); }

}
