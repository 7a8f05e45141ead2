#include "modra/storage/references.h"

#include "interfaces/mofa.h"

namespace modra {

static_assert(LONG(EKvFixup_Code) == MOFA_REF_CODE && LONG(EKvFixup_Init) == MOFA_REF_INIT &&
              LONG(EKvFixup_Html) == MOFA_REF_HTML);

// What is of no known kind lies in the code.
static EKvFixup knownKind(LONG kind) { return DWORD(kind) < EKvFixup__Count ? EKvFixup(kind) : EKvFixup_Code; }

void WriteFixups(const FixupList& fixups, std::vector<BYTE>& section) {
    for (const Fixup& fixup : fixups)
        appendBytes(section, MOFA_REFERENCE_ENTRY{BYTE(knownKind(fixup.kind)), fixup.offset});
}

void ReadFixups(Arena& memory, FixupList& fixups, ByteReader& reader, DWORD count) {
    ByteReader references(reader.readBytes(uint64_t(count) * sizeof(MOFA_REFERENCE_ENTRY)));
    if (!reader.failed()) fixups.makeRoom(memory, count);
    while (references.left()) {
        const auto reference = references.read<MOFA_REFERENCE_ENTRY>();
        fixups.add(memory, {knownKind(reference.m_Type), reference.m_dwReferencedFrom});
    }
}

}
