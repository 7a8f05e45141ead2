#include "vexa/assistant/answers/replies.h"

#include "common/look/qt_text.h"
#include "vexa/assistant/answers/foreign_html.h"
#include "vexa/assistant/answers/json_reader.h"

namespace vexa {
namespace {

QString textOf(const JsonValue& object, std::string_view key) {
    return toQt(object.Member(key).text());
}

ActionLink linkOf(const JsonValue& entry) { return {ActionLink::url, textOf(entry, "title"), textOf(entry, "link")}; }

ChatText RenderPromotions(const JsonValue& promotions) {
    ChatText text;
    for (const JsonValue* promotion : promotions.elements()) {
        if (!text.html().isEmpty()) text << "<br>";
        text << linkOf(*promotion) << "<br>";
        for (const JsonValue* line : promotion->Member("bodyLines").elements())
            text << textOf(*line, "title").toHtmlEscaped();
    }
    return text;
}

// A block begins a line by itself.
ChatText RenderItems(const JsonValue& items) {
    ChatText text;
    for (const JsonValue* item : items.elements()) {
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
        results << "<i>Could not understand</i> <b>" << line.toHtmlEscaped() << "</b>";
        if (const JsonValue* spelling = reply.Find("spelling"); spelling && answers.empty())
            results << ".<br><i>Did you mean </i>" << RenderCorrectedQuery(*spelling) << "<i>?</i>";
    }
    answers.push_back(std::move(results));
    return answers;
}

}
