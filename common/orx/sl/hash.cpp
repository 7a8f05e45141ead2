#include "common/orx/sl/hash.h"

namespace orx::sl {

int CompareStringIgnoreCase(std::string_view a, std::string_view b) {
    for (size_t i = 0; i < a.size() && i < b.size(); ++i) {
        const auto left = int8_t(text::lowerLetter(a[i])), right = int8_t(text::lowerLetter(b[i]));
        if (left != right) return left < right ? -1 : 1;
    }
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

}
