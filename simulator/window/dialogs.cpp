#include "simulator/window/dialogs.h"

#include "common/look/opening.h"
#include "common/look/qt_text.h"
#include "system/files.h"
#include "system/path.h"

#include <QGuiApplication>
#include <QUrl>
#include <cstdio>

void showMessage(look::Sign sign, const QString& text, const QString& caption) {
    if (QGuiApplication::platformName() == "offscreen")
        std::fprintf(stderr, "%s\n", qPrintable(text));
    else
        look::tell(sign, caption, text);
}

void openManual(std::string_view page) {
    const std::string file = path::full(text::format("%s../docs/%s.htm", files::programFolder(), page));
    if (!files::isFile(file) || !look::openOutside(QUrl::fromLocalFile(toQt(file))))
        showMessage(look::Sign::warning, "Unable to open " + toQt(file));
}
