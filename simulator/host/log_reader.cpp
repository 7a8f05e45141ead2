#include "simulator/host/log_reader.h"

#include <fstream>
#include <iterator>

std::vector<std::string> LogReader::newLines() {
    std::ifstream file(path_, std::ios::binary | std::ios::ate);
    if (!file) return {};
    auto size = uint64_t(file.tellg());
    if (size < position_) position_ = 0; // cleared meanwhile
    if (size == position_) return {};
    file.seekg(std::streamoff(position_));
    std::string text(std::istreambuf_iterator<char>(file), {});

    std::vector<std::string> lines;
    size_t start = 0;
    for (size_t end; (end = text.find('\n', start)) != text.npos; start = end + 1)
        lines.push_back(text.substr(start, end - start));
    position_ += start; // a line that is still being written comes next time
    return lines;
}
