#include "vexa/assistant/answers/foreign_html.h"

#include <QRegularExpression>

namespace vexa {
namespace {

constexpr qsizetype maxPageLength = 50'000; // that a label lays out without a pause

// The whole tag with which the text begins: "<i>", "</font>", "<!-- -->". Empty for "<", "< b >" and "<a <b>".
QStringView leadingTag(QStringView text) {
    if (text.size() < 3 || text[0] != '<' || !(text[1].isLetter() || text[1] == '/' || text[1] == '!')) return {};
    const auto end = std::find_if(text.begin() + 1, text.end(), [](QChar c) { return c == '<' || c == '>'; });
    return end != text.end() && *end == '>' ? QStringView(text.begin(), end + 1) : QStringView();
}

// A "<" that begins no tag is text.
QString withTagsReplaced(QStringView html, QString (*replacementOf)(const QString& tag)) {
    QString clean;
    for (qsizetype at = 0; at < html.size();) {
        const QStringView tag = leadingTag(html.sliced(at));
        if (tag.isEmpty())
            clean += html[at] == '<' ? QStringView(u"&lt;") : html.sliced(at, 1);
        else
            clean += replacementOf(tag.toString());
        at += std::max<qsizetype>(tag.size(), 1);
    }
    return clean;
}

// <TD background="x"> is <td>, and <a class=c href='x'> is <a href="x">.
QString bareTag(const QString& tag) {
    static const QRegularExpression namePattern(R"(^<(/?)(\w+))"),
        targetPattern(R"re(\shref\s*=\s*(?|"([^"]*)"|'([^'"]*)'|([^\s>"]+)))re",
                      QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = namePattern.match(tag);
    const QString slash = match.captured(1), name = match.captured(2).toLower();
    if (name.isEmpty() || name == "img") return {};
    if (name == "style") return "<" + slash + "script>"; // whose content is neither shown nor heeded
    if (name == "a" && slash.isEmpty())
        if (const auto target = targetPattern.match(tag); target.hasMatch())
            return "<a href=\"" + target.captured(1) + "\">";
    return "<" + slash + name + ">";
}

}

QString shortened(const QString& text, qsizetype length) {
    return text.size() > length ? text.first(length - text[length].isLowSurrogate()) + "…" : text;
}

QString cleanSnippet(QString html) {
    return withTagsReplaced(html.remove('\n'),
                            [](const QString& tag) { return tag == "<b>" || tag == "</b>" ? tag : QString(); });
}

QString cleanPage(const QString& html) { return withTagsReplaced(shortened(html, maxPageLength), bareTag); }

}
