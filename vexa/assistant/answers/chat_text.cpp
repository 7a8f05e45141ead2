#include "vexa/assistant/answers/chat_text.h"

#include <QRegularExpression>

namespace vexa {

// A label cuts off a word that is wider than itself.
QString plainToHtml(QString text) {
    static const QRegularExpression longWord(R"((\S{20})(?=\S{4}))");
    return text.replace(longWord, "\\1\u200B").toHtmlEscaped();
}

static QString hrefOf(size_t number) { return "action:" + QString::number(number); }

ChatText& ChatText::operator<<(const QString& html) {
    html_ += html;
    return *this;
}

ChatText& ChatText::operator<<(ActionLink link) {
    html_ += QString("<a href=\"%1\">%2</a>").arg(hrefOf(links_.size()), plainToHtml(link.text));
    links_.push_back(std::move(link));
    return *this;
}

const ActionLink* ChatText::findLink(const QString& href) const {
    for (size_t number = 0; number < links_.size(); ++number)
        if (href == hrefOf(number)) return &links_[number];
    return nullptr;
}

}
