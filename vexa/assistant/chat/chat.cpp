#include "vexa/assistant/chat/chat.h"

#include "common/look/look.h"
#include "common/look/qt_text.h"
#include "vexa/assistant/answers/calculator.h"
#include "vexa/assistant/answers/web_search.h"
#include "vexa/assistant/chat/browser_dialog.h"
#include "vexa/assistant/chat/chat_text_edit.h"
#include "vexa/assistant/chat/message_log.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

#include <QBoxLayout>
#include <QLabel>
#include <QMimeData>
#include <QToolButton>

namespace vexa {
namespace {

constexpr const char* ownName = "VEXA";

CVexaDockablePane& chatPane() { return app().frame().pane(Command::chatPane); }

QWidget* newSendButton(CChatTextEdit& input) {
    auto* button = new QToolButton;
    button->setText("Send");
    button->setIcon(look::icon("document-send", look::colours::accent));
    button->setIconSize({22, 22});
    button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    button->setMinimumSize(60, input.height());
    QObject::connect(button, &QToolButton::clicked, &input, &CChatTextEdit::send);
    return button;
}

// An ordinary link, which only a page of the documentation has.
void showPage(const QString& href) {
    const QString sampleEnd = "ex.htm";
    if (href.endsWith(sampleEnd) && href.indexOf(sampleEnd) == href.size() - sampleEnd.size())
        showDocumentation("Code Sample", siteAddress(documentationFolder, href), PageKind::codeSample);
    else
        showDocumentation({}, siteAddress(searchResultsFolder, href));
}

}

CChat& assistant() { return *static_cast<CChat*>(chatPane().content()); }

void ShowAssistantPane(bool activate) { chatPane().ShowPane(true, activate); }

CChat::CChat() : log_(new MessageLog), input_(new CChatTextEdit(std::bind_front(&CChat::AnswerChatLine, this))) {
    setAcceptDrops(true);
    setFocusProxy(input_);
    auto* row = new QHBoxLayout;
    row->setContentsMargins(8, 8, 8, 8);
    row->setSpacing(6);
    row->addWidget(input_);
    row->addWidget(newSendButton(*input_));
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(log_);
    column->addLayout(row);

    queueTimer_.setInterval(1000);
    queueTimer_.callOnTimeout([this] { showQueuedMessage(); });
    app().commands.on(this, Command::clearMessages, [this] { log_->clear(); });
    app().updateChecked.listen(listening_, [this](bool isNewer) {
        if (isNewer) ShowUpdateNotice();
    });
}

bool CChat::AnswerChatLine(const QString& line) {
    if (line.isEmpty() || isBusy()) return false;
    log_->addSent(line);
    if (const QString result = toQt(ChatCalculator::Evaluate(fromQt(line))); !result.isEmpty()) {
        AppendReceivedMessage("Calculator", result, result);
        return true;
    }
    searchTheWeb(line, *this, [this](const std::vector<ChatText>& answers) {
        isSearching_ = false;
        log_->showTyping(isBusy());
        for (const ChatText& answer : answers)
            AppendReceivedMessage(ownName, answer);
    });
    isSearching_ = true;
    log_->showTyping(true);
    return true;
}

void CChat::AppendReceivedMessage(const QString& name, const ChatText& text, const QString& copyValue) {
    const QLabel& label = log_->addReceived(name, text.html(), copyValue);
    connect(&label, &QLabel::linkActivated, this, [this, text](const QString& href) {
        const ActionLink* link = text.findLink(href);
        app().attempt([&] { link ? follow(*link) : showPage(href); });
    });
    CVexaMenuBar& menus = app().frame().menus();
    if (!chatPane().IsVisible()) menus.SetChatBadge(menus.chatBadge() + 1);
}

void CChat::queueMessage(ChatText text) {
    if (queue_.empty()) queueTimer_.start();
    queue_.push_back(std::move(text));
    log_->showTyping(true);
}

void CChat::showQueuedMessage() {
    AppendReceivedMessage(ownName, queue_.front());
    queue_.pop_front();
    if (queue_.empty()) queueTimer_.stop();
    log_->showTyping(isBusy());
}

void CChat::ShowUpdateNotice() {
    AppendReceivedMessage(ownName, ChatText("A new ")
                                       << ActionLink{ActionLink::update, "version"} << " of VEXA is available!");
}

void CChat::follow(const ActionLink& link) {
    switch (link.type) {
    case ActionLink::url: showDocumentation(link.text, link.value); break;
    case ActionLink::update: app().commands.post(Command::checkForUpdates); break;
    case ActionLink::query: AnswerChatLine(link.value); break;
    case ActionLink::custom: link.run(); break;
    }
}

void CChat::contextMenuEvent(QContextMenuEvent* event) {
    app().commands.showContextMenu(this, {Command::clearMessages}, event->globalPos());
}

void CChat::dragEnterEvent(QDragEnterEvent* event) {
    event->setDropAction(Qt::CopyAction);
    event->setAccepted(event->mimeData()->hasFormat("text/plain"));
}

void CChat::dropEvent(QDropEvent* event) {
    event->setDropAction(Qt::CopyAction); // an editor keeps what was dragged from it
    event->accept();
    input_->setPlainText(event->mimeData()->text());
    input_->setFocus();
    input_->selectAll();
}

}
