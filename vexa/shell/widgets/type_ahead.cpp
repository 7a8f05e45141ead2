#include "vexa/shell/widgets/type_ahead.h"

#include <QApplication>
#include <QScopedValueRollback>
#include <QTimer>

namespace vexa {

constexpr int pauseOfTyping = 400; // ms

static bool isForTheText(const QKeyEvent& key) {
    return key.key() != Qt::Key_Escape && (key.key() < Qt::Key_F1 || key.key() > Qt::Key_F35) &&
           !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
}

TypeAhead::TypeAhead() : writer_(QApplication::focusWidget()), dialogBefore_(QApplication::activeModalWidget()) {
    sinceLastKey_.start();
    qApp->installEventFilter(this);
}

void TypeAhead::awaitPause(const std::function<bool()>& isSettled) {
    const QScopedValueRollback awaiting(isAwaiting_, true);
    QTimer waking;
    waking.start(20);
    while (!isSettled() && sinceLastKey_.elapsed() < pauseOfTyping)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    sinceLastKey_.start(); // nobody has seen the question yet
}

void TypeAhead::giveBack() {
    for (Kept& key : keys_)
        if (key.receiver) QCoreApplication::postEvent(key.receiver, key.event.release());
    keys_.clear();
}

// Another dialog that opens meanwhile gets its keys and clicks.
bool TypeAhead::eventFilter(QObject* watched, QEvent* event) {
    const QWidget* dialog = QApplication::activeModalWidget();
    const bool isBlocking = isAwaiting_ && dialog == dialogBefore_;
    switch (event->type()) {
    case QEvent::KeyPress: {
        if (!watched->isWindowType()) return false; // on its way to the widget, or back from a page
        const auto& key = *static_cast<QKeyEvent*>(event);
        const bool isKept = isForTheText(key) && (isBlocking || dialog) && sinceLastKey_.restart() < pauseOfTyping;
        if (isKept) keys_.push_back({writer_.get(), std::unique_ptr<QEvent>(key.clone())});
        return isKept || isBlocking;
    }
    case QEvent::Shortcut:
        if (isBlocking) keys_.push_back({watched, std::unique_ptr<QEvent>(event->clone())});
        return isBlocking;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::Wheel:
    case QEvent::Close: return isBlocking;
    default: return false;
    }
}

}
