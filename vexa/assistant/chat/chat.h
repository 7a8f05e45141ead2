#pragma once
// The assistant. It answers a line by the calculator, else by the search service, and speaks for the tutorials.

#include "vexa/assistant/answers/chat_text.h"
#include "vexa/core/notification.h"

#include <QTimer>
#include <QWidget>
#include <deque>

namespace vexa {

class CChatTextEdit;
class MessageLog;

class CChat : public QWidget {
public:
    CChat();

    bool AnswerChatLine(const QString& line); // false for an empty one, and while it is busy
    void AppendReceivedMessage(const QString& name, const ChatText& text, const QString& copyValue = {});
    void queueMessage(ChatText text); // each comes a second after the one before
    bool isBusy() const { return isSearching_ || !queue_.empty(); }

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void showQueuedMessage();
    void ShowUpdateNotice();
    void follow(const ActionLink& link);

    MessageLog* const log_;
    CChatTextEdit* const input_;
    bool isSearching_ = false;
    std::deque<ChatText> queue_;
    QTimer queueTimer_;
    Listening listening_;
};

CChat& assistant();
void ShowAssistantPane(bool activate); // `activate` also gives it the focus

}
