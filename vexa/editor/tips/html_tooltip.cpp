#include "vexa/editor/tips/html_tooltip.h"

#include "common/look/look.h"

#include <QAbstractTextDocumentLayout>
#include <QApplication>
#include <QMenu>
#include <QPainter>
#include <QPainterPath>
#include <QScreen>
#include <QTextFrame>
#include <cmath>

namespace vexa {

namespace {

constexpr int widest = 500;
constexpr int margin = 11; // the border, and the padding inside it
constexpr int cornerRadius = 5;
constexpr QColor borderColour{0x76, 0x76, 0x76};

QString contentStyles() {
    return QString("hr { background-color: #c0c0c0; }"
                   ".const_value { white-space: pre-wrap; }"
                   ".hex_view { font-family: '%1'; font-size: 8pt; background-color: white; }"
                   ".hex_view td { padding: 1px 1px 1px 2px; letter-spacing: -0.5px; white-space: nowrap; }")
        .arg(look::fixedFont("Courier New").family());
}

}

QPoint placeBeside(const QRect& anchor, QSize size, const QRect& screen) {
    QRect place({anchor.x(), anchor.y() + anchor.height()}, size);
    if (place.right() > screen.right()) place.moveRight(std::min(anchor.right(), screen.right()));
    if (place.bottom() > screen.bottom()) place.moveBottom(anchor.top() - 1);
    return {std::max(place.x(), screen.x()), std::max(place.y(), screen.y())};
}

QRect screenAround(QPoint point) {
    const auto distance = [point](const QScreen* screen) {
        const QRect area = screen->geometry();
        const QPoint nearest(std::clamp(point.x(), area.left(), area.right()),
                             std::clamp(point.y(), area.top(), area.bottom()));
        return (nearest - point).manhattanLength();
    };
    return std::ranges::min(QGuiApplication::screens(), {}, distance)->availableGeometry();
}

CHtmlTooltip::CHtmlTooltip(QWidget* owner) : QWidget(owner, Qt::ToolTip | Qt::WindowDoesNotAcceptFocus) {
    setAttribute(Qt::WA_ShowWithoutActivating);
    setAccessibleName("Tip");
    content_.setDefaultFont(QFont("Arial", 9));
    content_.setDefaultStyleSheet(contentStyles());
    content_.setDocumentMargin(0);
    content_.setUndoRedoEnabled(false);
    timer_.setSingleShot(true);
    timer_.callOnTimeout(this, [this] {
        if (!qobject_cast<QMenu*>(QApplication::activePopupWidget())) show(); // it would cover the menu
    });
}

void CHtmlTooltip::SetColors(const QColor& top, const QColor& bottom) {
    top_ = top;
    bottom_ = bottom;
}

void CHtmlTooltip::LayOut(const QString& html) {
    content_.setHtml(html);
    content_.setTextWidth(-1);
    const int width = std::min(int(std::ceil(content_.idealWidth())), widest - 2 * margin);
    content_.setTextWidth(width);
    resize(int(std::ceil(content_.size().width())) + 2 * margin, int(std::ceil(content_.size().height())) + 2 * margin);
    setAccessibleDescription(content_.toPlainText());

    // Corners can be translucent only where a compositor runs.
    QPainterPath outline;
    outline.addRoundedRect(rect(), cornerRadius - 1, cornerRadius - 1);
    setMask(outline.toFillPolygon().toPolygon());
    Place();
    update();
}

void CHtmlTooltip::SetAnchorRect(const QRect& onScreen) {
    anchor_ = onScreen;
    Place();
}

void CHtmlTooltip::Place() { move(placeBeside(anchor_, size(), screenAround(anchor_.bottomLeft()))); }

void CHtmlTooltip::HideNow() {
    timer_.stop();
    hide();
}

void CHtmlTooltip::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    QLinearGradient background(0, 0, 0, height());
    background.setStops({{0, top_}, {1, bottom_}});
    painter.setBrush(background);
    painter.setPen(borderColour);
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), cornerRadius, cornerRadius);

    painter.setRenderHint(QPainter::Antialiasing, false);
    painter.translate(margin, margin);
    QAbstractTextDocumentLayout::PaintContext context;
    context.palette.setColor(QPalette::Text, look::colours::text);
    content_.documentLayout()->draw(&painter, context);

    // A table's own border would go round each of its cells.
    painter.setPen(look::colours::line);
    painter.setBrush(Qt::NoBrush);
    for (QTextFrame* table : content_.rootFrame()->childFrames())
        painter.drawRect(content_.documentLayout()->frameBoundingRect(table).toRect().adjusted(-1, -1, 0, 0));
}

}
