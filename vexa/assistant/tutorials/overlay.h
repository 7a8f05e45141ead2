#pragma once
// The spotlight: it dims a window and takes its mouse, but for holes at the controls that it points at. It follows
// them, and goes off when one can no longer be seen, by its button, and by Esc.

#include "vexa/assistant/tutorials/overlay_parts.h"

namespace vexa {

class CChatOverlay : public QWidget {
public:
    explicit CChatOverlay(QWidget& window);
    ~CChatOverlay() override;

    bool IsActive() const { return isActive_; }
    void PointAtWindow(QWidget& control); // the boxes appear one after the other, once the window is dim
    void Show();
    void PointAt(std::vector<QWidget*> controls); // turns it on: it grows from the window's centre, then points at them
    void Hide();
    void SetVisible(bool isShown); // it stays on, as while another dialog is in front

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void fadeIn();
    void ShowBoxes();
    void showNextBox();
    void ClearBoxes();
    bool takeEscape(const QWidget& receiver, QEvent& event);
    bool movesAControl(const QWidget& widget) const;
    void Reposition();
    void cutHoles();

    bool isActive_ = false;
    int alpha_ = 0;
    std::vector<QPointer<CChatOverlayBox>> boxes_;
    size_t shownBoxes_ = 0;
    CChatOverlayCloseButton* const closeButton_ = new CChatOverlayCloseButton(this);
    CResizeAnimator animator_{*this, 150};
    QRect goal_;
    QTimer fadeTimer_, boxTimer_, repositionTimer_;
};

}
