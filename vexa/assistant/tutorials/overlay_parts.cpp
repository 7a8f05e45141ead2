#include "vexa/assistant/tutorials/overlay_parts.h"

#include "common/look/look.h"

#include <QEvent>
#include <QPainter>

namespace vexa {

constexpr int frameWidth = 4;
constexpr QMargins frameMargins(frameWidth, frameWidth, frameWidth, frameWidth);

CChatOverlayBox::CChatOverlayBox(QWidget& control) : QWidget(control.window()), control_(&control) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    hide();
}

QRect CChatOverlayBox::aroundControl() const {
    const QWidget* window = control_->window();
    return (QRect(control_->mapTo(window, QPoint()), control_->size()) + frameMargins) & window->rect();
}

void CChatOverlayBox::grow() {
    followControl();
    setGeometry({goal_.center(), QSize(0, 0)});
    animator_.Animate(goal_, CResizeAnimator::Motion::pulse);
}

void CChatOverlayBox::followControl() {
    if (parentWidget() != control_->window()) setParent(control_->window());
    if (const QRect goal = aroundControl(); goal != goal_) animator_.jumpTo(goal_ = goal);
    show();
    raise();
}

void CChatOverlayBox::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setClipRegion(QRegion(rect()) - (rect() - frameMargins));
    painter.fillRect(rect(), QColor(242, 166, 15));
}

CChatOverlayCloseButton::CChatOverlayCloseButton(QWidget* overlay) : QAbstractButton(overlay) {
    setText("Close the spotlight");
    setToolTip(text() + " (Esc)");
    setFocusPolicy(Qt::NoFocus);
    setCursor(Qt::PointingHandCursor);
    setFixedSize(30, 30);
    hide();
    timer_.callOnTimeout([this] {
        alpha_ = std::clamp(goal_, alpha_ - 10, alpha_ + 10);
        if (alpha_ == goal_) timer_.stop();
        update();
    });
}

bool CChatOverlayCloseButton::event(QEvent* event) {
    if (event->type() == QEvent::Enter || event->type() == QEvent::Leave) {
        goal_ = event->type() == QEvent::Enter ? bright : dim;
        timer_.start(10);
    }
    return QAbstractButton::event(event);
}

void CChatOverlayCloseButton::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(alpha_ / 255.0);
    painter.setPen(Qt::NoPen);
    painter.setBrush(look::colours::paper);
    painter.drawEllipse(rect());
    painter.setPen(QPen(look::colours::text, 2, Qt::SolidLine, Qt::RoundCap));
    const QRectF cross = QRectF(rect()).adjusted(10, 10, -10, -10);
    painter.drawLine(cross.topLeft(), cross.bottomRight());
    painter.drawLine(cross.topRight(), cross.bottomLeft());
}

}
