#pragma once

#include <QString>

// Whether a key's text is to be typed. A character beyond U+FFFF comes in two halves.
inline bool isPrintable(const QString& text) {
    return !text.isEmpty() && (text.front().isPrint() || text.front().isSurrogate());
}
