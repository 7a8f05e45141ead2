#include "vexa/core/version.h"

#include "system/text.h"

namespace vexa {

VersionTriple ParseVersionTriple(std::string_view text, char separator) {
    VersionTriple version{};
    size_t count = 0;
    for (const std::string& part : text::split(text, separator))
        if (!part.empty() && count < version.size()) version[count++] = int(text::leadingNumber(part));
    return version;
}

}
