#include "vexa/editor/views/markers.h"

#include "common/look/look.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/control/view_settings.h"
#include "vexa/shell/application.h"

#include <QPainter>
#include <QPainterPath>

namespace vexa {

using Editor = CSourceEditCtrlBase;

namespace {

// Shapes on a grid of 16 by 16. A bookmark shows behind a breakpoint, and that behind the arrow.
class MarkerImageStrip {
public:
    explicit MarkerImageStrip(const Editor& editor)
        : size_(std::clamp(editor.TextHeight(), 8, 16)), ratio_(editor.devicePixelRatioF()) {}
    explicit MarkerImageStrip(int size) : size_(size), ratio_(1) {}

    QImage bookmark() const {
        return frame(polygon({{2.5, 1.5}, {13.5, 1.5}, {13.5, 14.5}, {8, 10.5}, {2.5, 14.5}}), {96, 160, 232});
    }
    QImage breakpoint() const {
        QPainterPath disc;
        disc.addEllipse(QPointF(8, 8), 5.5, 5.5);
        return frame(disc, {229, 57, 53});
    }
    QImage arrow() const {
        return frame(polygon({{2.5, 5.5}, {7.5, 5.5}, {7.5, 2.5}, {13.5, 8}, {7.5, 13.5}, {7.5, 10.5}, {2.5, 10.5}}),
                     {255, 221, 0}, 200);
    }

private:
    static QPainterPath polygon(const QList<QPointF>& corners) {
        QPainterPath path;
        path.addPolygon(corners);
        path.closeSubpath();
        return path;
    }
    QImage frame(const QPainterPath& shape, const QColor& colour, int outlineDarkness = 125) const {
        QImage image(QSize(size_, size_) * ratio_, QImage::Format_ARGB32_Premultiplied);
        image.setDevicePixelRatio(ratio_);
        image.fill(Qt::transparent);
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.scale(size_ / 16.0, size_ / 16.0);
        painter.setPen(colour.darker(outlineDarkness));
        painter.setBrush(colour);
        painter.drawPath(shape);
        return image;
    }

    const int size_;
    const qreal ratio_;
};

// Never destroyed: pictures can't outlive the application.
const QIcon& newIcon(QImage (MarkerImageStrip::*picture)() const) {
    auto& icon = *new QIcon;
    for (const int size : {16, 32, 48})
        icon.addPixmap(QPixmap::fromImage((MarkerImageStrip(size).*picture)()));
    return icon;
}

}

QIcon breakpointIcon() {
    static const QIcon& icon = newIcon(&MarkerImageStrip::breakpoint);
    return icon;
}

QIcon executionArrowIcon() {
    static const QIcon& icon = newIcon(&MarkerImageStrip::arrow);
    return icon;
}

void defineMarkers(Editor& editor) {
    const auto define = [&](int which, int symbol, const QColor& colour) {
        editor.send(Editor::SCI_MARKERDEFINE, which, symbol);
        editor.send(Editor::SCI_MARKERSETBACK, which, colour);
    };
    const auto& colours = GetSourceViewSettings().Colors;
    define(marker::currentLine, Editor::SC_MARK_BACKGROUND, colours[CSourceViewSettings::currentLine]);
    define(marker::flash, Editor::SC_MARK_BACKGROUND, colours[CSourceViewSettings::currentLineAnimation]);
    if (!editor.language()) return;

    define(marker::executionLine, Editor::SC_MARK_BACKGROUND, {255, 255, 0});
    define(marker::callerLine, Editor::SC_MARK_BACKGROUND, {153, 204, 255});
    define(marker::jumpTarget, Editor::SC_MARK_MINUS, {100, 100, 100});
    editor.send(Editor::SCI_MARKERSETFORE, marker::jumpTarget, QColor(128, 128, 128));
    define(marker::delimiter, Editor::SC_MARK_UNDERLINE, look::colours::faintLine);
    define(marker::excludedCode, Editor::SC_MARK_BACKGROUND, editor.paper()); // a veil over the text
    editor.send(Editor::SCI_MARKERSETALPHA, marker::excludedCode,
                std::clamp(app().preferences.font.ExcludedCodeTransparency, 0, 100) * 255 / 100);

    const MarkerImageStrip images(editor);
    editor.DefineMarkerImage(marker::bookmark, images.bookmark());
    editor.DefineMarkerImage(marker::breakpoint, images.breakpoint());
    editor.DefineMarkerImage(marker::executionArrow, images.arrow());
}

}
