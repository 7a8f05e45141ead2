#pragma once
// During a debug session a dot wanders to and fro with every answer of the device. It turns orange and then red when
// the answers fail to come.

#include "vexa/core/notification.h"

#include <QTimer>
#include <QWidget>

namespace vexa {

class LinkActivity : public QWidget {
public:
    enum class Health { none, good, slow, silent };

    LinkActivity();
    Health health() const { return health_; }

protected:
    void paintEvent(QPaintEvent*) override;

private:
    void SetDebugSessionActive(bool isActive);
    void OnTargetKeepAlive();
    void judge();

    Health health_ = Health::none;
    int64_t lastAnswer_ = 0, lastInterval_ = 0; // in milliseconds
    int step_ = 0;
    QTimer timer_;
    Listening listening_;
};

}
