#pragma once
// Whoever is typing does not see at once that a question has come: "o" would press OK, and the rest would be lost.
// Until a pause the keys answer nothing, and are kept for the text.
//   TypeAhead keys;
//   if (user.ask("Stop the build?")) keys.giveBack();

#include <QElapsedTimer>
#include <QKeyEvent>
#include <QPointer>
#include <QWidget>

#include <memory>
#include <vector>

namespace vexa {

class TypeAhead : public QObject {
public:
    TypeAhead();
    void giveBack(); // to the widget that had the focus

private:
    bool eventFilter(QObject* watched, QEvent* event) override;

    const QPointer<QWidget> writer_;
    std::vector<std::unique_ptr<QKeyEvent>> keys_;
    QElapsedTimer sinceLastKey_;
    bool isTyping_ = true; // behind a pause all keys are the question's
};

}
