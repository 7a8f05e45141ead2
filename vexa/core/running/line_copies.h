#pragma once
// A static function of a header is in the program once for each source that includes it, one that waits in a doevents
// once for each page that calls it, and what pages include once in each of them.

#include "interfaces/modra.h"

#include <cstdint>
#include <vector>

namespace vexa {

class Core;
class ProgramDatabase;
struct CodeLine;

struct LineCopy {
    uint32_t address;
    Ref<IKvFunction> function; // none for code that no source has
};

// Where the line that begins at the address does so in each function that has it. Any other address is its only copy.
std::vector<LineCopy> copiesOf(const ProgramDatabase& database, uint32_t address);

// Where the line begins: in the copy in which the program stands, if that has it.
uint32_t addressInThisCopy(const Core& core, const CodeLine& line);

// The outermost function around the code.
Ref<IKvFunction> functionAt(const ProgramDatabase& database, uint32_t address);

}
