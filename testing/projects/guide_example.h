#pragma once

#include "system/files.h"
#include "testing/files/locations.h"

#include <stdexcept>

// The first example under a heading of the user guide: guideExample("device", "Timers"), or the first whose marks begin
// like that: "html".
inline std::string guideExample(const std::string& page, const std::string& heading, const std::string& marks = "") {
    const std::string markdown = files::readText(sourcePath("docs/" + page + ".md"));
    const size_t fence = markdown.find("\n```" + marks, markdown.find("# " + heading + "\n"));
    if (fence == markdown.npos) throw std::runtime_error("no example under " + heading);
    const size_t start = markdown.find('\n', fence + 1) + 1;
    return markdown.substr(start, markdown.find("```", start) - start);
}
