#pragma once
// For long work on the window's thread. While this lives the windows get no input, and Esc or Ctrl+Break ask for the
// end of the work; so does the closing of the project.

#include "vexa/core/notification.h"

#include <QDeadlineTimer>
#include <QObject>

namespace vexa {

class AbortWatch : public QObject {
public:
    AbortWatch();

    // Every now and then this handles events, after which anything may have changed.
    bool CheckUserAbort();

private:
    bool eventFilter(QObject*, QEvent* event) override;

    QDeadlineTimer nextLook_;
    bool isAborted_ = false;
    Listening listening_;
};

}
