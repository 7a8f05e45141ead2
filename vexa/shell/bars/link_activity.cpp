#include "vexa/shell/bars/link_activity.h"

#include "common/look/look.h"
#include "system/host.h"
#include "vexa/shell/application.h"

#include <QPainter>

namespace vexa {

static constexpr int dotCount = 7;

static int64_t now() { return Host::current().steadyTime() / 1'000'000; }

LinkActivity::LinkActivity() {
    setAccessibleName("Link");
    timer_.callOnTimeout([this] { judge(); });
    app().session.sessionChanged.listen(listening_, [this](bool isActive) { SetDebugSessionActive(isActive); });
    app().target.keepAlive.listen(listening_, [this] { OnTargetKeepAlive(); });
}

void LinkActivity::SetDebugSessionActive(bool isActive) {
    lastAnswer_ = now();
    lastInterval_ = step_ = 0;
    if (isActive)
        timer_.start(200);
    else
        timer_.stop();
    judge();
}

void LinkActivity::OnTargetKeepAlive() {
    lastInterval_ = now() - lastAnswer_;
    lastAnswer_ += lastInterval_;
    step_ = (step_ + 1) % (2 * dotCount - 2);
    judge();
    update();
}

void LinkActivity::judge() {
    const int64_t age = now() - lastAnswer_ + lastInterval_;
    const Health health = !timer_.isActive() ? Health::none
                          : age > 12'000     ? Health::silent
                          : age > 6'000      ? Health::slow
                                             : Health::good;
    if (std::exchange(health_, health) == health) return;
    constexpr const char* tips[] = {"", "The target answers", "The target is slow to answer",
                                    "The target does not answer"};
    setToolTip(tips[int(health)]);
    update();
}

void LinkActivity::paintEvent(QPaintEvent*) {
    if (health_ == Health::none) return;
    const QColor colour = health_ == Health::good   ? look::colours::good
                          : health_ == Health::slow ? look::colours::waiting
                                                    : look::colours::bad;
    const int lit = step_ < dotCount ? step_ : 2 * dotCount - 2 - step_;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    for (int dot = 0; dot < dotCount; ++dot) {
        const qreal radius = dot == lit ? 4 : 2;
        painter.setBrush(dot == lit || health_ != Health::good ? colour : look::colours::line);
        painter.drawEllipse(QPointF(width() * (dot + 0.5) / dotCount, height() / 2.0), radius, radius);
    }
}

}
