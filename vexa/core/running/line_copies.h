#pragma once
// A static function of a header is in the program once for each source that includes it, and one that waits in a
// doevents once for each page that calls it.

#include <cstdint>
#include <optional>
#include <vector>

namespace vexa {

class Core;
struct CodeLine;

// The addresses of the breakpoints, with those of the same lines in the other copies, as far as the device has room.
// The copies of the line to which the program runs come first.
std::vector<uint32_t> breakpointAddresses(const Core& core, std::optional<uint32_t> cursor);

// Where the line begins: in the copy in which the program stands, if that has it.
uint32_t addressInThisCopy(const Core& core, const CodeLine& line);

}
