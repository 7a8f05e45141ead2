#pragma once
// Fixups as an object file has them: references, which follow the record of an address, a datum or a type.

#include "modra/items/fixups.h"
#include "system/bytes.h"

namespace modra {

void WriteFixups(const FixupList& fixups, std::vector<BYTE>& section);
// Fails the reader when there are fewer.
void ReadFixups(Arena& memory, FixupList& fixups, ByteReader& reader, DWORD count);

}
