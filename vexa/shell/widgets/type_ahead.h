#pragma once
// Whoever is typing does not see at once that a question has come: "o" would press OK, and the rest would be lost. So
// it comes with the first pause, and what has been typed till then, and what is typed on without one, is kept.
//   TypeAhead keys;
//   keys.awaitPause([] { return !isBuilding(); });
//   if (user.ask("Stop the build?")) keys.giveBack();

#include <QElapsedTimer>
#include <QKeyEvent>
#include <QPointer>
#include <QWidget>

#include <functional>
#include <memory>
#include <vector>

namespace vexa {

class TypeAhead : public QObject {
public:
    TypeAhead();
    // Ends at once when there is nothing to ask any more. The mouse does nothing meanwhile.
    void awaitPause(const std::function<bool()>& isSettled = [] { return false; });
    void giveBack(); // to the widget that had the focus; keys of commands to these

private:
    struct Kept {
        QPointer<QObject> receiver;
        std::unique_ptr<QEvent> event;
    };

    bool eventFilter(QObject* watched, QEvent* event) override;

    const QPointer<QWidget> writer_, dialogBefore_;
    std::vector<Kept> keys_;
    QElapsedTimer sinceLastKey_;
    bool isAwaiting_ = false;
};

}
