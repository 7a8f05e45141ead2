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

bool TypeAhead::eventFilter(QObject* watched, QEvent* event) {
    constexpr int pause = 500; // ms
    if (event->type() != QEvent::KeyPress || !watched->isWindowType() || !QApplication::activeModalWidget())
        return false;
    const auto& key = *static_cast<QKeyEvent*>(event);
    const bool isTyped = !key.text().isEmpty() && key.key() != Qt::Key_Escape &&
                         !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
    if (!isTyped || sinceLastKey_.restart() > pause) return false;
    keys_.emplace_back(key.clone());
    return true;
}

}
