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

}
