#include "vexa/editor/component/fonts.h"

#include "common/look/qt_text.h"
#include "vexa/shell/application.h"

#include <QFontDatabase>

namespace vexa {

QFont fixedFont(const QString& family, int points) {
    QFont font(QFontDatabase::hasFamily(family) ? family : "DejaVu Sans Mono", std::clamp(points, 2, 500));
    font.setStyleHint(QFont::Monospace);
    return font;
}

QFont editorFont() {
    const CEditorFontSettings& settings = app().preferences.font;
    return fixedFont(toQt(settings.EditorFont), settings.EditorFontSize);
}

QFont fontOf(const StoredFont& stored) {
    QFont font;
    if (*stored.face) font.setFamily(toQt(std::string_view(stored.face, strnlen(stored.face, sizeof stored.face))));
    if (stored.height) font.setPointSizeF(std::abs(double(stored.height)) * 72 / 96);
    if (stored.weight) font.setWeight(QFont::Weight(std::clamp(stored.weight, 1, 1000)));
    font.setItalic(stored.isItalic);
    font.setUnderline(stored.isUnderlined);
    font.setStrikeOut(stored.isStruckOut);
    return font;
}

}
