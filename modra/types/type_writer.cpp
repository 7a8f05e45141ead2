#include "modra/storage/references.h"
#include "modra/types/type_codes.h"
#include "modra/types/type_records.h"

namespace modra {

namespace {

// The linker joins the types of all files by name. It must leave alone what is private or has no body here.
bool isFilesOwn(const CKvTypeRoot& type) {
    if (type.signature().empty()) return true;
    if (auto* pointer = type.as<CKvPointerType>()) return isFilesOwn(pointer->base);
    if (auto* array = type.as<CKvArrayType>()) return isFilesOwn(array->base);
    auto* structure = type.as<CKvStructType>();
    return structure && !structure->isComplete && structure->members.empty();
}

std::u16string savedName(const CKvTypeRoot& type) {
    auto* named = type.as<CKvNamedTypeRoot>();
    if (!named) return std::u16string(isFilesOwn(type) ? u"" : type.signature().view());
    const std::u16string name(named->name.view());
    return isFilesOwn(type) && !name.empty() && !name.starts_with(u'!') ? u'!' + name : name;
}

// The places in the code that want the address of the type's run-time record.
const FixupList* recordUsesOf(const CKvTypeRoot& type) {
    if (auto* array = type.as<CKvArrayType>()) return &array->fixups;
    auto* structure = type.as<CKvStructType>();
    return structure ? &structure->fixups : nullptr;
}

// The linker knows bit fields over plain integers only.
EKvType storageOf(const CKvBitFieldType& field) {
    auto* enumeration = field.base.as<CKvEnumType>();
    const EKvType kind = enumeration ? enumeration->base->kind : field.base.kind;
    return kind == EKvType_Bool ? EKvType_UInt8 : kind;
}

}

TypeWriter::TypeWriter(const CKvTypeMgr& types, SectionWriter& file) : file_(file) {
    for (const CKvTypeRoot* type : types.listedTypes())
        if (hasRecord(type->kind)) numberOf(*type);
    writeNewRecords();
}

MOFA_DATA_TYPE TypeWriter::WriteDataType(const CKvTypeRoot& type) {
    const MOFA_DATA_TYPE description = describe(type);
    writeNewRecords();
    return description;
}

DWORD TypeWriter::numberOf(const CKvTypeRoot& type) {
    const auto [entry, isNew] = numbers_.try_emplace(&type, DWORD(numbered_.size()));
    if (isNew) numbered_.push_back(&type);
    return entry->second;
}

MOFA_DATA_TYPE TypeWriter::describe(const CKvTypeRoot& type) {
    MOFA_DATA_TYPE description{.m_Type = GetFileTypeCode(type.kind), .m_TypeDesc = 0};
    if (auto* string = type.as<CKvStringType>())
        description.m_String.m_MaxLength = BYTE(string->maxLength);
    else if (auto* field = type.as<CKvBitFieldType>())
        description.m_BitField = {.m_BaseType = GetFileTypeCode(storageOf(*field)),
                                  .m_BitOffsetCount = BYTE((field->bitOffset & 15) | (field->bitCount - 1) << 4)};
    else if (!isSimple(type.kind))
        description.m_TypeDesc = hasRecord(type.kind) ? numberOf(type) : KV_NONE;
    return description;
}

void TypeWriter::writeNewRecords() {
    while (written_ < numbered_.size()) {
        const CKvTypeRoot& type = *numbered_[written_++];
        if (auto* pointer = type.as<CKvPointerType>()) {
            writeHead(type, 1);
            file_.append(MOFA_SECTION_TYPES, describe(pointer->base));
        } else if (auto* array = type.as<CKvArrayType>()) {
            writeHead(type, array->elementCount);
            file_.append(MOFA_SECTION_TYPES, describe(array->base));
        } else if (auto* enumeration = type.as<CKvEnumType>()) {
            write(*enumeration);
        } else {
            write(*type.as<CKvStructType>());
        }
        if (const FixupList* uses = recordUsesOf(type)) WriteFixups(*uses, file_.bytes(MOFA_SECTION_TYPES));
    }
}

void TypeWriter::writeHead(const CKvTypeRoot& type, DWORD elementCount) {
    const FixupList* uses = recordUsesOf(type);
    file_.append(MOFA_SECTION_TYPES, MOFA_TYPE_ENTRY{.m_Type = GetFileTypeCode(type.kind),
                                                     .m_dwName = file_.symbol(savedName(type)),
                                                     .m_dwSize = type.size,
                                                     .m_nElementCount = elementCount,
                                                     .m_nRefCount = uses ? uses->size() : 0});
}

void TypeWriter::write(const CKvEnumType& type) {
    writeHead(type, type.members.size());
    file_.append(MOFA_SECTION_TYPES, GetFileTypeCode(type.base->kind));
    for (const CKvEnumMember* member : type.members)
        file_.append(MOFA_SECTION_TYPES,
                     MOFA_ENUM_MEMBER_ENTRY{.m_dwName = file_.symbol(member->name), .m_dwValue = DWORD(member->value)});
}

void TypeWriter::write(const CKvStructType& type) {
    writeHead(type, type.members.size());
    for (const CKvStructMember* member : type.members)
        file_.append(MOFA_SECTION_TYPES, MOFA_STRUCT_MEMBER_ENTRY{.m_dwName = file_.symbol(member->name),
                                                                  .m_Type = describe(required(member->type)),
                                                                  .m_dwOffset = member->offset});
}

}
