#include "wevo/engine/source_file.h"

#include "system/files.h"
#include "system/text.h"

#include <QString>

std::optional<std::u16string> readSourceFile(std::string_view path) {
    std::string content;
    try {
        content = files::readText(path);
    } catch (const errors::SystemError&) {
        return std::nullopt;
    }
    std::string_view bytes = content.c_str();
    if (bytes.starts_with("\xEF\xBB\xBF")) bytes.remove_prefix(3);
    const std::u16string wide = text::widen(bytes);
    if (QStringView(wide).isValidUtf16()) return wide;
    return QString::fromLatin1(bytes.data(), qsizetype(bytes.size())).toStdU16String();
}
