#include "vexa/shell/widgets/type_ahead.h"

#include <QApplication>
#include <QScopedValueRollback>
#include <QTimer>

namespace vexa {

constexpr int pauseOfTyping = 400; // ms

static bool isTyped(const QKeyEvent& key) {
    return !key.text().isEmpty() && key.key() != Qt::Key_Escape &&
           !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
}

TypeAhead::TypeAhead() : writer_(QApplication::focusWidget()) {
    sinceLastKey_.start();
    qApp->installEventFilter(this);
}

void TypeAhead::awaitPause(const std::function<bool()>& isSettled) {
    const QScopedValueRollback awaiting(isAwaiting_, true);
    QTimer waking;
    waking.start(20);
    while (!isSettled() && sinceLastKey_.elapsed() < pauseOfTyping)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

void TypeAhead::giveBack() {
    for (auto& key : keys_)
        if (writer_) QCoreApplication::postEvent(writer_, key.release());
    keys_.clear();
}

bool TypeAhead::eventFilter(QObject*, QEvent* event) {
    switch (event->type()) {
    case QEvent::KeyPress: {
        const auto& key = *static_cast<QKeyEvent*>(event);
        const bool isKept = isTyped(key) && (isAwaiting_ || QApplication::activeModalWidget()) &&
                            sinceLastKey_.restart() < pauseOfTyping;
        if (isKept) keys_.emplace_back(key.clone());
        return isKept || isAwaiting_;
    }
    case QEvent::Shortcut:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::Wheel:
    case QEvent::Close: return isAwaiting_;
    default: return false;
    }
}

}
