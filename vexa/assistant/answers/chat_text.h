#pragma once
// What the assistant says. In the HTML an action link is only a number in the text's own table, so a page from outside,
// which has no table, can't bring one.

#include <QString>
#include <functional>
#include <vector>

namespace vexa {

QString plainToHtml(QString text); // escaped, and with places where a line may break in a long word

struct ActionLink {
    enum Type { url, update, query, custom };
    Type type;
    QString text;                   // plain
    QString value = {};             // the address, or the line to answer
    std::function<void()> run = {}; // of a custom one
};

class ChatText {
public:
    ChatText(QString html = {}) : html_(std::move(html)) {}
    ChatText(const char* html) : html_(html) {}

    ChatText& operator<<(const QString& html);
    ChatText& operator<<(ActionLink link);

    const QString& html() const { return html_; }
    const ActionLink* findLink(const QString& href) const; // null for an ordinary link

private:
    QString html_;
    std::vector<ActionLink> links_;
};

}
