#pragma once
// Text to and from Qt. Unlike with Qt's own conversions, bytes that are not valid UTF-8 survive the way there and back.

#include "system/text.h"

#include <QString>

inline QString toQt(std::u16string_view text) { return QStringView(text.data(), qsizetype(text.size())).toString(); }
inline QString toQt(std::string_view text) { return toQt(text::widen(text)); }
inline std::string fromQt(QStringView text) { return text::narrow({text.utf16(), size_t(text.size())}); }
