#include "vexa/assistant/tutorials/overlay.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>

namespace vexa {

constexpr int fullAlpha = 120;

static bool canBePointedAt(const CChatOverlayBox* box) { return box && box->control() && box->control()->isVisible(); }

CChatOverlay::CChatOverlay(QWidget& window) : QWidget(&window) {
    setAccessibleName("Spotlight");
    setAttribute(Qt::WA_NoMousePropagation);
    setContextMenuPolicy(Qt::PreventContextMenu);
    hide();
    connect(closeButton_, &QAbstractButton::clicked, this, &CChatOverlay::Hide);
    fadeTimer_.callOnTimeout([this] { fadeIn(); });
    boxTimer_.callOnTimeout([this] { showNextBox(); });
    repositionTimer_.setSingleShot(true);
    repositionTimer_.callOnTimeout([this] { Reposition(); });
}

CChatOverlay::~CChatOverlay() {
    qApp->removeEventFilter(this);
    ClearBoxes();
}

void CChatOverlay::PointAtWindow(QWidget& control) { boxes_.emplace_back(new CChatOverlayBox(control)); }

void CChatOverlay::Show() {
    if (std::exchange(isActive_, true)) return;
    SetVisible(true);
}

void CChatOverlay::PointAt(std::vector<QWidget*> controls) {
    Show();
    setGeometry({goal_.center(), QSize(0, 0)});
    animator_.Animate(goal_, CResizeAnimator::Motion::straight, [this, controls] {
        for (QWidget* control : controls)
            PointAtWindow(*control);
        if (alpha_ == fullAlpha) ShowBoxes();
    });
}

void CChatOverlay::Hide() {
    SetVisible(false);
    isActive_ = false;
    ClearBoxes();
}

void CChatOverlay::SetVisible(bool isShown) {
    if (!isActive_ || isShown == !isHidden()) return;
    alpha_ = 0;
    shownBoxes_ = 0;
    animator_.jumpTo(goal_ = parentWidget()->rect());
    setVisible(isShown);
    if (isShown) {
        qApp->installEventFilter(this);
        Reposition();
        fadeTimer_.start(20);
        return;
    }
    qApp->removeEventFilter(this);
    for (QTimer* timer : {&fadeTimer_, &boxTimer_, &repositionTimer_})
        timer->stop();
    closeButton_->hide();
    for (CChatOverlayBox* box : boxes_)
        if (box) box->hide();
}

void CChatOverlay::fadeIn() {
    alpha_ += 10;
    update();
    if (alpha_ < fullAlpha) return;
    fadeTimer_.stop();
    closeButton_->show();
    ShowBoxes();
}

void CChatOverlay::ShowBoxes() {
    shownBoxes_ = 0;
    boxTimer_.start(200);
    showNextBox();
}

void CChatOverlay::showNextBox() {
    if (shownBoxes_ == boxes_.size()) return boxTimer_.stop();
    CChatOverlayBox* box = boxes_[shownBoxes_++];
    if (canBePointedAt(box))
        box->grow();
    else
        Hide();
}

void CChatOverlay::ClearBoxes() {
    shownBoxes_ = 0;
    for (CChatOverlayBox* box : std::exchange(boxes_, {}))
        delete box;
}

// Sees all events of the program while the window is dim.
bool CChatOverlay::eventFilter(QObject* watched, QEvent* event) {
    const auto* widget = qobject_cast<QWidget*>(watched);
    if (!widget) return false;
    switch (event->type()) {
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress: return takeEscape(*widget, *event);
    case QEvent::Move:
    case QEvent::Resize:
    case QEvent::Show:
    case QEvent::Hide:
        if (std::find(boxes_.begin(), boxes_.end(), widget) != boxes_.end())
            cutHoles();
        else if (widget == parentWidget() || widget->parentWidget() == parentWidget() || movesAControl(*widget))
            repositionTimer_.start(); // when the layouts have done their work
        return false;
    default: return false;
    }
}

// A list or a dialog in front has the first right to the key.
bool CChatOverlay::takeEscape(const QWidget& receiver, QEvent& event) {
    const QWidget* modal = QApplication::activeModalWidget();
    if (static_cast<QKeyEvent&>(event).key() != Qt::Key_Escape || receiver.window()->windowType() == Qt::Popup ||
        (modal && modal != parentWidget()))
        return false;
    event.accept();
    if (event.type() == QEvent::KeyPress) Hide();
    return true;
}

bool CChatOverlay::movesAControl(const QWidget& widget) const {
    return std::ranges::any_of(boxes_, [&](const CChatOverlayBox* box) {
        return box && box->control() && widget.isAncestorOf(box->control());
    });
}

void CChatOverlay::Reposition() {
    if (goal_ != parentWidget()->rect()) animator_.jumpTo(goal_ = parentWidget()->rect());
    raise();
    for (size_t index = 0; index < shownBoxes_; ++index) {
        if (!canBePointedAt(boxes_[index])) return Hide();
        boxes_[index]->followControl();
    }
    cutHoles();
}

void CChatOverlay::cutHoles() {
    QRegion dimmed = rect();
    for (const CChatOverlayBox* box : boxes_)
        if (box && box->parentWidget() == parentWidget() && !box->isHidden())
            dimmed -= box->geometry().translated(-pos());
    setMask(dimmed);

    // The close button gives way to a hole.
    constexpr int margin = 15;
    const QRect usual({width() - margin - closeButton_->width(), margin}, closeButton_->size());
    const bool isFree = (QRegion(usual) - dimmed).isEmpty();
    closeButton_->move(isFree ? usual.topLeft() : QPoint(margin, height() - margin - usual.height()));
}

void CChatOverlay::paintEvent(QPaintEvent*) { QPainter(this).fillRect(rect(), QColor(0, 0, 0, alpha_)); }

void CChatOverlay::resizeEvent(QResizeEvent*) { cutHoles(); }

}
