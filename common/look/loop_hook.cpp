#include "common/look/loop_hook.h"

#include "common/look/message_boxes.h"
#include "system/message_loop.h"

#include <QApplication>
#include <QSocketNotifier>

namespace look {

void hookMessageLoop() {
    const QString name = "kavorMessageLoop";
    if (qApp->findChild<QSocketNotifier*>(name, Qt::FindDirectChildrenOnly)) return;
    auto* hook = new QSocketNotifier(loop::MessageLoop::current().descriptor(), QSocketNotifier::Read, qApp);
    hook->setObjectName(name);
    QObject::connect(hook, &QSocketNotifier::activated, hook,
                     [] { attempt([] { loop::MessageLoop::current().dispatchWaiting(); }); });
}

}
