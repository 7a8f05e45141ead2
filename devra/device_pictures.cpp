#include "devra/device_pictures.h"

#include "common/look/look.h"

#include <QIconEngine>
#include <QPainter>

namespace {

using namespace look;

constexpr QRectF box{7.5, 1.5, 27, 13};

void drawTriangle(QPainter& painter, const QRectF& area, const QColor& colour) {
    const QPointF corners[] = {area.topLeft(), {area.right(), area.center().y()}, area.bottomLeft()};
    painter.setPen(Qt::NoPen);
    painter.setBrush(colour);
    painter.drawPolygon(corners, std::size(corners));
}

void drawBox(QPainter& painter, const QColor& fill) {
    painter.setPen(colours::quietText);
    painter.setBrush(fill);
    painter.drawRoundedRect(box, 2, 2);
}

void drawSocket(QPainter& painter) {
    painter.fillRect(QRectF(11, 5, 8, 4), colours::quietText);
    painter.fillRect(QRectF(13, 9, 4, 2), colours::quietText);
}

void drawHatching(QPainter& painter) {
    painter.save();
    painter.setClipRect(box);
    painter.setPen(colours::quietText);
    for (qreal x = box.left() - box.height(); x < box.right(); x += 5)
        painter.drawLine(QPointF(x, box.bottom()), QPointF(x + box.height(), box.top()));
    painter.restore();
}

void drawSign(QPainter& painter, DevicePicture picture) {
    switch (picture) {
    case DevicePicture::running: return drawTriangle(painter, {24, 4, 7, 8}, colours::good);
    case DevicePicture::stopped: return painter.fillRect(QRectF(24, 5, 6, 6), colours::bad);
    case DevicePicture::paused:
        for (qreal x : {24, 28})
            painter.fillRect(QRectF(x, 4, 2, 8), colours::waiting);
        return;
    case DevicePicture::reachableServer:
        for (qreal x : {23, 26, 29})
            painter.fillRect(QRectF(x, 7, 2, 2), colours::quietText);
        return;
    case DevicePicture::unreachableServer: return drawHatching(painter);
    default: return;
    }
}

// Draws at whatever scale the screen has.
class PictureEngine : public QIconEngine {
public:
    PictureEngine(DevicePicture picture, bool isCurrent) : picture_(picture), isCurrent_(isCurrent) {}
    QIconEngine* clone() const override { return new PictureEngine(picture_, isCurrent_); }

    void paint(QPainter* painter, const QRect& area, QIcon::Mode mode, QIcon::State) override {
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        painter->translate(area.topLeft());
        if (mode == QIcon::Disabled) painter->setOpacity(0.5);
        if (isCurrent_) drawTriangle(*painter, {0, 3.5, 5.5, 9}, colours::accent);
        if (picture_ != DevicePicture::none) {
            bool isServer = picture_ == DevicePicture::reachableServer || picture_ == DevicePicture::unreachableServer;
            drawBox(*painter, isServer ? colours::faintLine : colours::paper);
            drawSocket(*painter);
            drawSign(*painter, picture_);
        }
        painter->restore();
    }

private:
    const DevicePicture picture_;
    const bool isCurrent_;
};

}

QIcon iconOf(DevicePicture picture, bool isCurrent) { return QIcon(new PictureEngine(picture, isCurrent)); }

QString descriptionOf(DevicePicture picture, bool isCurrent) {
    constexpr const char* names[] = {"not heard yet", "server", "unreachable server", "no application", "running",
                                     "stopped",       "paused"};
    return names[int(picture)] + QString(isCurrent ? ", current" : "");
}
