#pragma once
// Moves and resizes a widget smoothly.

#include <QRect>
#include <QTimer>
#include <deque>

class QWidget;

namespace vexa {

class CResizeAnimator {
public:
    enum class Motion { straight, pulse }; // a pulse swings around the goal a few times

    CResizeAnimator(QWidget& widget, int millisecondsPerLeg);

    // From wherever the widget is; in place of an animation that is under way.
    void Animate(const QRect& goal, Motion motion, std::function<void()> arrived = {});
    void jumpTo(const QRect& goal); // which also ends an animation, as if it had arrived

private:
    void startLeg();
    void tick();
    void arrive();

    QWidget& widget_;
    const int ticksPerLeg_;
    QRect current_;
    std::deque<QRect> legs_;     // the first is under way
    std::array<int, 4> steps_{}; // of the left, top, right and bottom edge, without sign
    std::function<void()> arrived_;
    QTimer timer_;
};

}
