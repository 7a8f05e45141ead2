#pragma once
// The main menu. Help turns red while an update is known, and in advanced mode a button at the right opens the chat.

#include "vexa/core/commands.h"
#include "vexa/core/notification.h"

#include <QMenuBar>

namespace vexa {

class CVexaMenuBar : public QMenuBar {
public:
    CVexaMenuBar();

    int chatBadge() const { return chatBadge_; }
    void SetChatBadge(int count); // of messages that were not seen

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    int chatBadge_ = 0;
    bool isUpdateKnown_ = false;
    Listening listening_;
};

}
