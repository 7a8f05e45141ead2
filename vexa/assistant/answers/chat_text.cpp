#include "vexa/assistant/answers/chat_text.h"

namespace vexa {

static QString hrefOf(size_t number) { return "action:" + QString::number(number); }

ChatText& ChatText::operator<<(const QString& html) {
    html_ += html;
    return *this;
}

ChatText& ChatText::operator<<(ActionLink link) {
    html_ += QString("<a href=\"%1\">%2</a>").arg(hrefOf(links_.size()), link.text.toHtmlEscaped());
    links_.push_back(std::move(link));
    return *this;
}

const ActionLink* ChatText::findLink(const QString& href) const {
    for (size_t number = 0; number < links_.size(); ++number)
        if (href == hrefOf(number)) return &links_[number];
    return nullptr;
}

}
