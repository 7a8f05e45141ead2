#include "vexa/assistant/answers/replies.h"

#include "common/look/qt_text.h"
#include "vexa/assistant/answers/foreign_html.h"
#include "vexa/assistant/answers/json_reader.h"

namespace vexa {
namespace {

// Far more than the service is asked for. Laying out whatever a server sends could take the window's thread for
// minutes.
constexpr size_t maxEntries = 10;
constexpr qsizetype maxTextLength = 300;

std::vector<const JsonValue*> entriesOf(const JsonValue& array) {
    std::vector<const JsonValue*> entries = array.elements();
    entries.resize(std::min(entries.size(), maxEntries));
    return entries;
}

QString textOf(const JsonValue& object, std::string_view key) {
    return shortened(toQt(object.Member(key).text()), maxTextLength);
}

ActionLink linkOf(const JsonValue& entry) {
    return {ActionLink::url, textOf(entry, "title"), toQt(entry.Member("link").text())};
}

ChatText RenderPromotions(const JsonValue& promotions) {
    ChatText text;
    for (const JsonValue* promotion : entriesOf(promotions)) {
        if (!text.html().isEmpty()) text << "<br>";
        text << linkOf(*promotion) << "<br>";
        for (const JsonValue* line : entriesOf(promotion->Member("bodyLines")))
            text << plainToHtml(textOf(*line, "title"));
    }
    return text;
}

// A block begins a line by itself.
ChatText RenderItems(const JsonValue& items) {
    ChatText text;
    for (const JsonValue* item : entriesOf(items)) {
        text << (text.html().isEmpty() ? "<div>" : "<div style=\"margin-top:8px\">") << linkOf(*item) << "</div>";
        text << "<div style=\"color:#A6A6A6; white-space:nowrap\">" << cleanSnippet(textOf(*item, "htmlSnippet"))
             << "</div>";
    }
    return text;
}

ActionLink RenderCorrectedQuery(const JsonValue& spelling) {
    const QString query = textOf(spelling, "correctedQuery");
    return {ActionLink::query, query, query};
}

}

std::vector<ChatText> renderReply(const std::string& json, const QString& line) {
    JsonReader reader(json);
    if (!reader.Parse()) return {"<i>Something is wrong with Kavor's reply.<br>Please try again later.</i>"};
    const JsonValue& reply = reader.root();

    std::vector<ChatText> answers;
    if (const JsonValue& promotions = reply.Member("promotions"); promotions.Count())
        answers.push_back(RenderPromotions(promotions));
    ChatText results = RenderItems(reply.Member("items"));
    if (results.html().isEmpty()) {
        results << "<i>Could not understand</i> <b>" << plainToHtml(line) << "</b>";
        if (const JsonValue* spelling = reply.Find("spelling"); spelling && answers.empty())
            results << ".<br><i>Did you mean </i>" << RenderCorrectedQuery(*spelling) << "<i>?</i>";
    }
    answers.push_back(std::move(results));
    return answers;
}

}
