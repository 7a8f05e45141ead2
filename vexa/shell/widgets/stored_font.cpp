#include "vexa/shell/widgets/stored_font.h"

#include <QGuiApplication>

namespace vexa {

static constexpr double pixelsPerPoint = 96.0 / 72;

QFont toQFont(const StoredFont& stored) {
    QFont font = QGuiApplication::font();
    if (!stored.face[0]) return font;
    font.setFamily(QString::fromUtf8(stored.face, qsizetype(strnlen(stored.face, sizeof stored.face))));
    font.setPointSize(std::max(1, qRound(std::abs(stored.height / pixelsPerPoint))));
    font.setWeight(QFont::Weight(std::clamp(stored.weight, 100, 900)));
    font.setItalic(stored.isItalic);
    font.setUnderline(stored.isUnderlined);
    font.setStrikeOut(stored.isStruckOut);
    return font;
}

StoredFont toStoredFont(const QFont& font) {
    StoredFont stored{.height = -qRound(font.pointSizeF() * pixelsPerPoint),
                      .weight = font.weight(),
                      .isItalic = font.italic(),
                      .isUnderlined = font.underline(),
                      .isStruckOut = font.strikeOut()};
    font.family().toStdString().copy(stored.face, sizeof stored.face);
    return stored;
}

}
