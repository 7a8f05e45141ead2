#include "bevo/object/lines.h"

#include "system/text.h"

void LineTable::record(const SourcePosition& position, uint32_t codeOffset) {
    const std::string_view path = position.path();
    const bool isSameFile =
        !files_.empty() && (files_.back().path.data() == path.data() || text::sameName(files_.back().path, path));
    if (!isSameFile) {
        dropEmptyLine(codeOffset);
        files_.push_back({path, {}});
    }
    std::vector<MOFA_LINE_INFO_ENTRY>& lines = files_.back().lines;
    const DWORD line = DWORD(position.line);
    if (!lines.empty() && lines.back().m_dwLine == line) return;
    if (!lines.empty() && lines.back().m_dwAddress == codeOffset)
        lines.back().m_dwLine = line;
    else
        lines.push_back({line, codeOffset});
}

void LineTable::dropEmptyLine(uint32_t codeSize) {
    if (files_.empty()) return;
    std::vector<MOFA_LINE_INFO_ENTRY>& lines = files_.back().lines;
    if (!lines.empty() && lines.back().m_dwAddress == codeSize) lines.pop_back();
}
