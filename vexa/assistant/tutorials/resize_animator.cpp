#include "vexa/assistant/tutorials/resize_animator.h"

#include <QWidget>

namespace vexa {

constexpr int tickLength = 10; // milliseconds

static std::array<int, 4> edgesOf(const QRect& area) { return {area.left(), area.top(), area.right(), area.bottom()}; }

CResizeAnimator::CResizeAnimator(QWidget& widget, int millisecondsPerLeg)
    : widget_(widget), ticksPerLeg_(std::max(millisecondsPerLeg / tickLength, 1)) {
    timer_.callOnTimeout([this] { tick(); });
}

void CResizeAnimator::Animate(const QRect& goal, Motion motion, std::function<void()> arrived) {
    current_ = widget_.geometry();
    arrived_ = std::move(arrived);
    legs_.clear();
    if (motion == Motion::pulse) {
        const int widest = std::max(std::min(goal.width(), goal.height()) * 15 / 100, 1);
        for (int swing = widest; swing > 0; swing -= std::max(widest / 3, 1)) {
            legs_.push_back(goal.adjusted(-swing, -swing, swing, swing));
            legs_.push_back(goal.adjusted(swing, swing, -swing, -swing));
        }
    }
    legs_.push_back(goal);
    startLeg();
    timer_.start(tickLength);
}

void CResizeAnimator::jumpTo(const QRect& goal) {
    widget_.setGeometry(goal);
    arrive();
}

void CResizeAnimator::startLeg() {
    const auto from = edgesOf(current_), to = edgesOf(legs_.front());
    for (size_t edge = 0; edge < steps_.size(); ++edge)
        steps_[edge] = std::max(std::abs(to[edge] - from[edge]) / ticksPerLeg_, 1);
}

void CResizeAnimator::tick() {
    const auto from = edgesOf(current_), to = edgesOf(legs_.front());
    const auto moved = [&](size_t edge) {
        return std::clamp(to[edge], from[edge] - steps_[edge], from[edge] + steps_[edge]);
    };
    current_.setCoords(moved(0), moved(1), moved(2), moved(3));
    widget_.setGeometry(current_);
    if (current_ != legs_.front()) return;
    legs_.pop_front();
    if (legs_.empty())
        arrive();
    else
        startLeg();
}

void CResizeAnimator::arrive() {
    timer_.stop();
    if (const auto arrived = std::exchange(arrived_, {})) arrived();
}

}
