#pragma once
// A small window with a piece of HTML beside what it is about. It never takes the focus.

#include <QTextDocument>
#include <QTimer>
#include <QWidget>

namespace vexa {

// Below the anchor, or above and to the left where the screen ends.
QPoint placeBeside(const QRect& anchor, QSize size, const QRect& screen);
QRect screenAround(QPoint point); // the work area of the nearest

class CHtmlTooltip : public QWidget {
public:
    explicit CHtmlTooltip(QWidget* owner);

    void SetColors(const QColor& top, const QColor& bottom);
    void LayOut(const QString& html);
    void SetAnchorRect(const QRect& onScreen);
    void SetAnchorPoint(QPoint onScreen) { SetAnchorRect({onScreen, QSize(0, 0)}); }

    // Nothing but the timer shows it.
    void RestartTimer(int milliseconds) { timer_.start(milliseconds); }
    void ShowSoon() { RestartTimer(0); }
    void HideNow();

private:
    void Place();
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent*) override {}

    QTextDocument content_;
    QColor top_, bottom_;
    QRect anchor_;
    QTimer timer_;
};

}
