#include "mofa/model/model.h"

#include "mofa/model/failure.h"
#include "system/bytes.h"

namespace mofa {

DWORD Model::sizeOf(const MOFA_DATA_TYPE& type) const {
    if (isSimpleType(type.m_Type)) return simpleTypes[type.m_Type].size;
    if (type.m_Type == MOFA_TYPE_STRING) return type.m_String.m_MaxLength + 2u;
    if (type.m_Type == MOFA_TYPE_BITFIELD) return simpleTypes[type.m_BitField.m_BaseType].size;
    if (hasDescription(type.m_Type)) return types[type.m_TypeDesc].size;
    return 0;
}

DWORD Model::storageOf(const Variable& variable) const {
    return variable.flags & MOFA_VAR_BYREF ? dataWidth() : sizeOf(variable.type);
}

std::span<const uint8_t> Model::bytesAt(MOFA_SECTIONS section, DWORD offset, DWORD size) const {
    const std::vector<uint8_t>& bytes = file->bytes(section);
    if (!rangeInside(offset, size, bytes.size())) fail(E_INVALIDARG, "section %d has lost its data", section);
    return std::span(bytes).subspan(offset, size);
}

Name Model::keep(std::string text) {
    nameTexts.push_back(std::make_shared<const std::string>(std::move(text)));
    return *nameTexts.back();
}

Index Model::sourceFile(Name name) {
    auto [entry, isNew] = sourceFileIndex_.try_emplace(name, Index(sourceFiles.size()));
    if (isNew) sourceFiles.push_back(name);
    return entry->second;
}

bool Model::sameSourceFile(Index a, Index b) const { return a == b || text::sameName(sourceFiles[a], sourceFiles[b]); }

}
