// A record may name any other, also a later one. So the named types are made first, structures without their members;
// then pointers and arrays, each after its base; then the members.

#include "modra/storage/references.h"
#include "modra/types/type_codes.h"
#include "modra/types/type_records.h"

namespace modra {

TypeReader::TypeReader(CKvTypeMgr& types, SectionReader& file) : types_(types), file_(file) {
    types.clear();
    file.forEach<MOFA_TYPE_ENTRY>(MOFA_SECTION_TYPES, "a type",
                                  [&](const MOFA_TYPE_ENTRY& head, ByteReader& rest) { readRecord(head, rest); });
    for (Record& record : records_)
        types.enterLoaded(typeOf(record, 0));
    fillStructures();
}

CKvTypeRoot& TypeReader::ReadDataType(const MOFA_DATA_TYPE& description) { return typeOf(description, 0); }

// "!L" is the type L of one function alone, and "!unnamed_struct" has no name.
static TextView shownName(TextView tag) {
    return tag.starts_with(u'!') && !tag.starts_with(u"!unnamed") ? tag.substr(1) : tag;
}

void TypeReader::readRecord(const MOFA_TYPE_ENTRY& head, ByteReader& rest) {
    const EKvType kind = kindOfCode(head.m_Type);
    if (!hasRecord(kind)) refuseFile(text::format("invalid type record code %d", head.m_Type));

    Record& record = records_.emplace_back(Record{head});
    if (kind == EKvType_Enum) {
        record.type = &readEnumeration(head, rest);
    } else if (CKvStructType::covers(kind)) {
        const TextView name = file_.name(head.m_dwName);
        record.type = &types_.create(kind, shownName(name), name);
        record.type->size = head.m_dwSize;
        record.members = container::readList<MOFA_STRUCT_MEMBER_ENTRY>(rest, head.m_nElementCount);
    } else {
        record.base = rest.read<MOFA_DATA_TYPE>();
    }
    if (CKvStructType::covers(kind) || CKvArrayType::covers(kind))
        record.references = rest.readBytes(uint64_t(head.m_nRefCount) * sizeof(MOFA_REFERENCE_ENTRY));
}

CKvEnumType& TypeReader::readEnumeration(const MOFA_TYPE_ENTRY& head, ByteReader& rest) {
    const TextView name = file_.name(head.m_dwName);
    CKvEnumType& type = *types_.create(EKvType_Enum, shownName(name), name).as<CKvEnumType>();
    const auto code = rest.read<BYTE>();
    if (!rest.failed()) type.base = &baseType(code);
    type.size = type.base->size;
    type.isComplete = true;
    for (const auto& member : container::readList<MOFA_ENUM_MEMBER_ENTRY>(rest, head.m_nElementCount))
        type.restoreMember(file_.name(member.m_dwName), int32_t(member.m_dwValue));
    return type;
}

CKvTypeRoot& TypeReader::typeOf(Record& record, uint32_t depth) {
    if (record.type) return *record.type;
    if (depth == deepestNesting) refuseFile("a chain of pointer and array types is circular or too long");

    const EKvType kind = kindOfCode(record.head.m_Type);
    const bool isArray = CKvArrayType::covers(kind);
    record.type = &types_.create({kind, &typeOf(record.base, depth + 1), isArray ? record.head.m_nElementCount : 0});
    if (isArray) {
        record.type->size = record.head.m_dwSize;
        record.readFixups(types_.memory(), record.type->as<CKvArrayType>()->fixups);
    }
    return *record.type;
}

CKvTypeRoot& TypeReader::typeOf(const MOFA_DATA_TYPE& description, uint32_t depth) {
    const EKvType kind = kindOfCode(description.m_Type);
    if (isSimple(kind)) return types_.simple(kind);
    if (kind == EKvType_String) return types_.stringType(description.m_String.m_MaxLength);
    if (kind == EKvType_BitField) {
        const MOFA_BITFIELD_DESC field = description.m_BitField;
        return types_.bitFieldType(baseType(field.m_BaseType), field.m_BitOffsetCount & 15,
                                   (field.m_BitOffsetCount >> 4) + 1);
    }
    if (!hasRecord(kind)) refuseFile(text::format("invalid data type code %d", description.m_Type), E_INVALIDARG);
    const DWORD number = description.m_TypeDesc;
    if (number >= records_.size()) refuseFile(text::format("type %u has no record", number), E_INVALIDARG);
    return typeOf(records_[number], depth);
}

CKvTypeRoot& TypeReader::baseType(BYTE code) const {
    if (!isSimple(kindOfCode(code))) refuseFile(text::format("base type code %d is not that of a simple type", code));
    return types_.simple(kindOfCode(code));
}

void TypeReader::Record::readFixups(Arena& memory, FixupList& fixups) const {
    ByteReader reader(references);
    ReadFixups(memory, fixups, reader, head.m_nRefCount);
}

// The structure that a member is, or is an array of; else null.
TypeReader::Record* TypeReader::structureIn(MOFA_DATA_TYPE description) {
    while (ReadDataType(description).as<CKvArrayType>())
        description = records_[description.m_TypeDesc].base;
    return ReadDataType(description).as<CKvStructType>() ? &records_[description.m_TypeDesc] : nullptr;
}

// Each after those that it holds. What is left over at the end holds itself.
void TypeReader::fillStructures() {
    struct Waiting {
        size_t unfilledMembers = 0;
        std::vector<const Record*> holders;
    };
    std::unordered_map<const Record*, Waiting> waiting;
    std::vector<const Record*> ready;
    for (const Record& record : records_) {
        if (!record.type->as<CKvStructType>()) continue;
        for (const MOFA_STRUCT_MEMBER_ENTRY& member : record.members) {
            if (const Record* held = structureIn(member.m_Type)) {
                waiting[held].holders.push_back(&record);
                ++waiting[&record].unfilledMembers;
            }
        }
        if (waiting[&record].unfilledMembers == 0) ready.push_back(&record);
    }

    for (size_t next = 0; next < ready.size(); ++next) {
        fill(*ready[next]);
        for (const Record* holder : waiting[ready[next]].holders)
            if (--waiting[holder].unfilledMembers == 0) ready.push_back(holder);
    }
    if (ready.size() < waiting.size()) refuseFile("a structure holds itself");
}

void TypeReader::fill(const Record& record) {
    CKvStructType& structure = *record.type->as<CKvStructType>();
    for (const MOFA_STRUCT_MEMBER_ENTRY& member : record.members) {
        CKvTypeRoot& type = ReadDataType(member.m_Type);
        const DWORD offset = member.m_dwOffset;
        // Only what takes no room can begin at the very end: `char data[];`
        if (offset > structure.size || (offset == structure.size && type.size > 0))
            refuseFile(text::format("a member of '%S' lies outside its structure", structure.name.view()));
        structure.restoreMember(file_.name(member.m_dwName), &type, offset);
    }
    structure.isComplete = !record.members.empty() || !structure.signature().empty();
    record.readFixups(types_.memory(), structure.fixups);
}

}
