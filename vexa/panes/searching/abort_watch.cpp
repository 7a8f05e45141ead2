#include "vexa/panes/searching/abort_watch.h"

#include "vexa/shell/application.h"

#include <QApplication>
#include <QKeyEvent>

namespace vexa {

static constexpr std::chrono::milliseconds interval{50};

AbortWatch::AbortWatch() : nextLook_(interval) {
    qApp->installEventFilter(this);
    app().projectEvents.closing.listen(listening_, [this] { isAborted_ = true; });
}

bool AbortWatch::CheckUserAbort() {
    if (!isAborted_ && nextLook_.hasExpired()) {
        QApplication::processEvents();
        nextLook_.setRemainingTime(interval);
    }
    return isAborted_;
}

static bool isAbortKey(const QKeyEvent& key) {
    return key.key() == Qt::Key_Escape || key.key() == Qt::Key_Cancel ||
           (key.key() == Qt::Key_Pause && key.modifiers() & Qt::ControlModifier);
}

// Releases pass, or a key that was down at the beginning would stay so.
bool AbortWatch::eventFilter(QObject*, QEvent* event) {
    if (QApplication::activeModalWidget()) return false; // a question that came up meanwhile needs its answer
    switch (event->type()) {
    case QEvent::KeyPress: isAborted_ |= isAbortKey(*static_cast<QKeyEvent*>(event)); return true;
    case QEvent::ShortcutOverride: event->accept(); return true; // so it comes as a key, and runs no command
    case QEvent::Shortcut:
    case QEvent::InputMethod:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::Wheel:
    case QEvent::ContextMenu:
    case QEvent::Drop: return true;
    default: return false;
    }
}

}
