#pragma once
// The conversation: bubbles that grow from the bottom, and below them the dots that say that an answer is on its way.

#include <QScrollArea>
#include <QTimer>

class QLabel;
class QVBoxLayout;

namespace vexa {

class MessageLog : public QScrollArea {
public:
    MessageLog();

    void addSent(const QString& line);
    // With a value to copy it has a button for that. Gives the label, whose links are the caller's to follow.
    QLabel& addReceived(const QString& name, const QString& html, const QString& copyValue);
    void clear();
    void showTyping(bool isTyping);

private:
    void add(QLayout* message);

    QVBoxLayout* const messages_;
    QLabel* const dots_;
    QTimer dotsTimer_;
    bool staysAtEnd_ = true;
};

}
