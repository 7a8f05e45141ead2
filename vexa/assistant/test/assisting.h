#pragma once
// The IDE with the assistant, and the chat as a user sees it.

#include "vexa/assistant/chat/chat.h"
#include "vexa/assistant/room.h"
#include "vexa/editor/room.h"
#include "vexa/panes/room.h"
#include "vexa/project/room.h"
#include "vexa/testing/ide.h"

#include <QTextDocumentFragment>
#include <gmock/gmock.h>

namespace vexa {

inline const StartOptions advanced = parseStartOptions(std::vector<std::string>{"-advanced"});

struct AssistedIde : Ide {
    explicit AssistedIde(StartOptions options = {})
        : Ide({installProject, installEditor, installPanes, installAssistant}, std::move(options)) {}
    void restart() {
        quit();
        start();
    }
};

inline QList<QLabel*> bubbles() {
    QList<QLabel*> labels = assistant().findChildren<QLabel*>();
    labels.removeIf([](const QLabel* label) { return !label->wordWrap(); });
    return labels;
}

// "2+2", "Calculator: 4"
inline std::vector<std::string> messages() {
    std::vector<std::string> texts;
    for (const QLabel* bubble : bubbles()) {
        const QString sender = bubble->accessibleDescription();
        const QString text = QTextDocumentFragment::fromHtml(bubble->text()).toPlainText();
        texts.push_back((sender.isEmpty() ? text : sender + ": " + text).toStdString());
    }
    return texts;
}

// The last message, once the assistant has no more to say.
inline std::string lastWord() {
    EXPECT_TRUE(eventually([] { return !assistant().isBusy(); }));
    return messages().empty() ? "" : messages().back();
}

// The first of the last message.
inline void followLink() {
    QLabel& bubble = *bubbles().back();
    Q_EMIT bubble.linkActivated(bubble.text().section("href=\"", 1).section('"', 0, 0));
}

inline bool isChatShown() { return app().frame().pane(Command::chatPane).IsVisible(); }

}
