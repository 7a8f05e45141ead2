#include "vexa/shell/widgets/type_ahead.h"

#include <QApplication>

namespace vexa {

TypeAhead::TypeAhead() : writer_(QApplication::focusWidget()) {
    sinceLastKey_.start();
    qApp->installEventFilter(this);
}

void TypeAhead::giveBack() {
    for (auto& key : keys_)
        if (writer_) QCoreApplication::postEvent(writer_, key.release());
    keys_.clear();
}

static bool isForTheText(const QKeyEvent& key) {
    return key.key() != Qt::Key_Escape && key.key() != Qt::Key_Shift &&
           (key.key() < Qt::Key_F1 || key.key() > Qt::Key_F35) &&
           !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
}

// A window's key comes here once more on its way to the widget.
bool TypeAhead::eventFilter(QObject* watched, QEvent* event) {
    constexpr int pause = 400; // ms
    if (event->type() != QEvent::KeyPress || !watched->isWindowType() || !QApplication::activeModalWidget())
        return false;
    const auto& key = *static_cast<QKeyEvent*>(event);
    if (!isTyping_ || !isForTheText(key)) return false;
    isTyping_ = sinceLastKey_.restart() <= pause;
    if (!isTyping_) return false;
    keys_.emplace_back(key.clone());
    return true;
}

}
