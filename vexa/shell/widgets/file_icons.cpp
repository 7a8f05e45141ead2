#include "vexa/shell/widgets/file_icons.h"

#include "common/look/look.h"
#include "system/path.h"
#include "system/text.h"
#include "vexa/shell/widgets/small_icons.h"

#include <QPainter>

namespace vexa {

// A letter on a rounded square: filled for a source, outlined for a header.
static QIcon lettered(const char* letter, const QColor& colour, bool isFilled) {
    return paintedIcon([&](QPainter& painter) {
        painter.setPen(colour);
        painter.setBrush(isFilled ? colour : look::colours::paper);
        painter.drawRoundedRect(QRectF(1.5, 1.5, 13, 13), 2, 2);
        QFont font;
        font.setPixelSize(10);
        font.setBold(true);
        painter.setFont(font);
        painter.setPen(isFilled ? look::colours::paper : colour);
        painter.drawText(QRectF(1, 1, 14, 14), Qt::AlignCenter, letter);
    });
}

static QIcon iconOf(const std::string& extension) {
    constexpr QColor basic = look::colours::accent, c{142, 68, 173};
    if (extension == ".kbs") return lettered("B", basic, true);
    if (extension == ".kbh" || extension == ".kph") return lettered("B", basic, false);
    if (extension == ".kc" || extension == ".c") return lettered("C", c, true);
    if (extension == ".kh" || extension == ".h") return lettered("C", c, false);
    if (extension == ".css") return look::icon("text-css", look::colours::waiting); // its own yellow is too pale

    constexpr std::pair<std::string_view, const char*> themed[] = {
        {".kpr.", "project-development"}, {".xtxt.", "configure"},
        {".html.htm.", "text-html"},      {".js.vbs.", "text-x-script"},
        {".txt.cfg.ini.", "text-plain"},  {".bmp.png.jpg.jpeg.gif.ico.", "image-x-generic"},
        {".font.", "font-ttf"},
    };
    for (const auto& [extensions, name] : themed)
        if (!extension.empty() && extensions.find(extension + ".") != extensions.npos) return smallIcon(name);
    return smallIcon("application-octet-stream");
}

QIcon fileIcon(std::string_view path) {
    static auto& icons = *new std::map<std::string, QIcon>; // never destroyed: pictures can't outlive the application
    const std::string extension = text::lower(path::extensionOf(path));
    if (!icons.contains(extension)) icons[extension] = iconOf(extension);
    return icons[extension];
}

}
