#include "vexa/assistant/answers/replies.h"

#include "vexa/assistant/answers/json_reader.h"

namespace vexa {
namespace {

QString textOf(const JsonValue& object, std::string_view key) {
    return QString::fromStdString(object.Member(key).text);
}

ActionLink linkOf(const JsonValue& entry) { return {ActionLink::url, textOf(entry, "title"), textOf(entry, "link")}; }

ChatText RenderPromotions(const JsonValue& promotions) {
    ChatText text;
    for (const JsonValue& promotion : promotions.elements) {
        if (!text.html().isEmpty()) text << "<br>";
        text << linkOf(promotion) << "<br>";
        for (const JsonValue& line : promotion.Member("bodyLines").elements)
            text << textOf(line, "title").toHtmlEscaped();
    }
    return text;
}

// A block begins a line by itself.
ChatText RenderItems(const JsonValue& items) {
    ChatText text;
    for (const JsonValue& item : items.elements) {
        text << (text.html().isEmpty() ? "<div>" : "<div style=\"margin-top:8px\">") << linkOf(item) << "</div>";
        text << "<div style=\"color:#A6A6A6; white-space:nowrap\">" << cleanSnippet(textOf(item, "htmlSnippet"))
             << "</div>";
    }
    return text;
}

ActionLink RenderCorrectedQuery(const JsonValue& spelling) {
    const QString query = textOf(spelling, "correctedQuery");
    return {ActionLink::query, query, query};
}

// The whole tag with which the text begins: "<i>", "</font>", "<!-- -->". Empty for "<", "< b >" and "<a <b>".
QStringView leadingTag(QStringView text) {
    if (text.size() < 3 || text[0] != '<' || !(text[1].isLetter() || text[1] == '/' || text[1] == '!')) return {};
    const auto end = std::find_if(text.begin() + 1, text.end(), [](QChar c) { return c == '<' || c == '>'; });
    return end != text.end() && *end == '>' ? QStringView(text.begin(), end + 1) : QStringView();
}

}

QString cleanSnippet(QString html) {
    html.remove('\n');
    QString clean;
    for (qsizetype at = 0; at < html.size();) {
        const QStringView tag = leadingTag(QStringView(html).sliced(at));
        if (tag == u"<b>" || tag == u"</b>")
            clean += tag;
        else if (tag.isEmpty())
            clean += html[at] == '<' ? QStringView(u"&lt;") : QStringView(html).sliced(at, 1);
        at += std::max<qsizetype>(tag.size(), 1);
    }
    return clean;
}

std::vector<ChatText> renderReply(std::string json, const QString& line) {
    JsonReader reader(std::move(json));
    if (!reader.Parse()) return {"<i>Something is wrong with Kavor's reply.<br>Please try again later.</i>"};
    const JsonValue& reply = reader.root();

    std::vector<ChatText> answers;
    if (const JsonValue& promotions = reply.Member("promotions"); promotions.Count())
        answers.push_back(RenderPromotions(promotions));
    ChatText results = RenderItems(reply.Member("items"));
    if (results.html().isEmpty()) {
        results << "<i>Could not understand</i> <b>" << line.toHtmlEscaped() << "</b>";
        if (const JsonValue* spelling = reply.Find("spelling"); spelling && answers.empty())
            results << ".<br><i>Did you mean </i>" << RenderCorrectedQuery(*spelling) << "<i>?</i>";
    }
    answers.push_back(std::move(results));
    return answers;
}

}
