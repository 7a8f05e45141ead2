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
    const std::string_view bytes = text::withoutByteOrderMark(content.c_str());
    const std::u16string wide = text::widen(bytes);
    if (QStringView(wide).isValidUtf16()) return wide;
    return QString::fromLatin1(bytes.data(), qsizetype(bytes.size())).toStdU16String();
}
