#pragma once

#include "system/files.h"
#include "testing/files/locations.h"

#include <stdexcept>

// The first example in a language under a heading of the user guide: guideExample("device", "Timers").
inline std::string guideExample(const std::string& page, const std::string& heading, const std::string& language = "") {
    const std::string markdown = files::readText(sourcePath("docs/" + page + ".md"));
    const size_t fence = markdown.find("\n```" + language, markdown.find("# " + heading + "\n"));
    if (fence == markdown.npos) throw std::runtime_error("no example under " + heading);
    const size_t start = markdown.find('\n', fence + 1) + 1;
    return markdown.substr(start, markdown.find("```", start) - start);
}
