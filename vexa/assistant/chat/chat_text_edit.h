#pragma once
// Where the user writes to the assistant. Enter sends; Up and Down bring earlier lines back.

#include "vexa/assistant/chat/chat_history.h"

#include <QPlainTextEdit>

namespace vexa {

class CChatTextEdit : public QPlainTextEdit {
public:
    // A line that `answer` refuses stays in the box.
    explicit CChatTextEdit(std::function<bool(const QString&)> answer);
    ~CChatTextEdit() override;

    void send();

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void insertFromMimeData(const QMimeData* data) override;

private:
    void showLine(const std::string& line);

    const std::function<bool(const QString&)> answer_;
    ChatHistory history_;
};

}
