#pragma once
// What the spotlight shows besides its dimming.

#include "vexa/assistant/tutorials/resize_animator.h"

#include <QAbstractButton>
#include <QPointer>

namespace vexa {

// The orange frame around a control. It lies in the control's own window, which may be a floating tool bar, and lets
// the mouse through.
class CChatOverlayBox : public QWidget {
public:
    explicit CChatOverlayBox(QWidget& control);

    QWidget* control() const { return control_; }
    void grow(); // from the control's centre
    void followControl();

private:
    QRect aroundControl() const;
    void paintEvent(QPaintEvent* event) override;

    const QPointer<QWidget> control_;
    QRect goal_;
    CResizeAnimator animator_{*this, 100};
};

// It brightens under the mouse.
class CChatOverlayCloseButton : public QAbstractButton {
public:
    explicit CChatOverlayCloseButton(QWidget* overlay);

private:
    static constexpr int dim = 170, bright = 255;

    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

    int alpha_ = dim, goal_ = dim;
    QTimer timer_;
};

}
