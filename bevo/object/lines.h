#pragma once
// Which source line each stretch of code belongs to, for the debugger.

#include "bevo/source/token.h"
#include "interfaces/mofa.h"

#include <cstdint>
#include <string_view>
#include <vector>

class LineTable {
public:
    struct File {
        std::string_view path;
        std::vector<MOFA_LINE_INFO_ENTRY> lines;
    };

    // The code from this offset on belongs to the line; a line without code in between loses its entry.
    void record(const SourcePosition& position, uint32_t codeOffset);
    // At the end: a last line without code.
    void dropEmptyLine(uint32_t codeSize);

    // A file comes up again when the code returns to it from an included file.
    const std::vector<File>& files() const { return files_; }

private:
    std::vector<File> files_;
};
