#include "vexa/assistant/answers/calculator.h"
#include "vexa/assistant/answers/foreign_html.h"
#include "vexa/assistant/answers/json_reader.h"
#include "vexa/assistant/answers/replies.h"

#include <QTextDocumentFragment>
#include <gmock/gmock.h>

using namespace vexa;
using testing::ElementsAre;

namespace {

std::vector<std::string> shown(const std::string& json, const QString& line = "x") {
    std::vector<std::string> texts;
    for (const ChatText& text : renderReply(json, line))
        texts.push_back(QTextDocumentFragment::fromHtml(text.html()).toPlainText().toStdString());
    return texts;
}

std::string nested(size_t depth) { return std::string(depth, '[') + std::string(depth, ']'); }

}

TEST(TextScanner, CountsLinesAndConsumesNothingWhenATestFails) {
    TextScanner scanner("a\n\n bc ", true);
    EXPECT_TRUE(scanner.Test('a'));
    EXPECT_FALSE(scanner.Test("c"));
    EXPECT_EQ(std::pair(scanner.line(), scanner.column()), std::pair(0, 1));
    EXPECT_TRUE(scanner.Test("bc"));
    EXPECT_EQ(std::pair(scanner.line(), scanner.column()), std::pair(2, 3));
    EXPECT_FALSE(scanner.Test('d'));
    EXPECT_EQ(scanner.lastToken(), "bc");
    EXPECT_FALSE(scanner.isAtEnd());
    EXPECT_FALSE(TextScanner(" a", false).Test('a'));
}

TEST(Calculator, Answers) {
    const std::pair<const char*, const char*> cases[] = {
        {"2+2", "4"},
        {"2 * (3 + 4)", "14"},
        {"10-2-3", "5"},
        {"2-9", "-7"},
        {"7/2", "3"},
        {"2/4", "0.5"},
        {"1/3", "0.3"},
        {"1.25*2", "2.50"},
        {"(0-1)*0.0", "0.0"},
        {"15/11*11", "15"},
        {"101 bin + 12 hex", "23"},
        {"0x1F+X1F+&h1F+1F+&b101", "129"},
        {"0x10 bin + 0", "16"},
        {"0xFFFFFFFF*0x200000", "9007199252643840"},
        {"0x123 to decimal", "291"},
        {"0x123 to bin", "0001 0010 0011"},
        {"0 to binary", "0000"},
        {"255 in hex", "FF"},
        {"0x10=dec", "16"},
        {"0xFFFFFFFF to dec", "4294967295"},
        {"4294967295 to hexadecimal", "FFFFFFFF"},
    };
    for (const auto& [line, result] : cases)
        EXPECT_EQ(ChatCalculator::Evaluate(line), result) << line;
}

TEST(Calculator, LeavesTheRestToTheSearch) {
    for (const char* line : {"", "0x123", "-5+3", "5/0", "2+", "2+2 ", "(2+2", "0X1F to dec", "1+1 to hex", "5 to oct",
                             "12 bin + 1", "1F dec + 1", "&b102+1", "0x100000000 to dec", "4294967296+0",
                             "0xFFFFFFFF*0xFFFFFFFF", "0x8000000*0x4000000+1", "how to add"})
        EXPECT_EQ(ChatCalculator::Evaluate(line), "") << line;
    EXPECT_EQ(ChatCalculator::Evaluate(std::string(100'000, '(') + "1+1"), "");
}

TEST(JsonReader, ReadsEveryKind) {
    JsonReader reader(R"( {"a": [1e5, -.5, +2, true, false, null, {}, [ ]], "k\u0065y": [1],
                          "key": "\"\\\/\n\u00e9\u2019\ud83d\ude00"})");
    ASSERT_TRUE(reader.Parse());
    const JsonValue& list = reader.root().Member("a");
    ASSERT_EQ(list.Count(), 8u);
    EXPECT_THAT((std::array{list.Element(0).number(), list.Element(1).number(), list.Element(2).number()}),
                ElementsAre(1e5, -0.5, 2));
    EXPECT_TRUE(list.Element(3).isTrue() && !list.Element(4).isTrue() && list.Element(5).isNull());
    EXPECT_EQ(reader.root().Member("key").text(), "\"\\/\né’😀");
    EXPECT_EQ(reader.root().Member("key").Count(), 0u);
    EXPECT_EQ(list.Element(8).Member("none").text(), "");
    EXPECT_TRUE(JsonReader(nested(200)).Parse());
}

TEST(JsonReader, RefusesWhatIsNoJson) {
    for (const char* text :
         {"", "1", "[1,]", "[1 2]", "[1.]", "[1e]", "{1:2}", R"({"a"})", R"(["a)", R"(["a\)", R"(["\x"])",
          R"(["\u12"])", R"(["\u-123"])", R"(["\ud83d"])", R"(["\ude00\ude00"])", R"({"\q":1})"})
        EXPECT_FALSE(JsonReader(text).Parse()) << text;
    EXPECT_FALSE(JsonReader(nested(201)).Parse());
    EXPECT_FALSE(JsonReader(std::string(100'000, '[')).Parse());
}

TEST(Replies, KeepOnlyBoldLettersOfASnippet) {
    const std::pair<const char*, const char*> cases[] = {
        {"p <b>q</b> <i>r</i><br>\n s &amp;", "p <b>q</b> r s &amp;"},
        {"<a href=\"action:0\">x</a><!-- y --><b style=\"z\">", "x"},
        {"a < b > c <", "a &lt; b > c &lt;"},
        {"<<i>a href=x>", "&lt;a href=x>"},
        {"<img <b>src=x", "&lt;img <b>src=x"},
    };
    for (const auto& [snippet, clean] : cases)
        EXPECT_EQ(cleanSnippet(snippet).toStdString(), clean);
}

TEST(Pages, NameNoFileToTheLabel) {
    const std::pair<const char*, const char*> cases[] = {
        {"<H1>a</H1><img src=/dev/zero><!-- b -->", "<h1>a</h1>"},
        {"<td background=x style=\"background-image:url(y)\">", "<td>"},
        {"<link rel=stylesheet type=text/css href=x>", "<link>"},
        {"<a style=x HREF = 'a?b&amp;c'>d</a><a href=e.htm><a name=f>",
         "<a href=\"a?b&amp;c\">d</a><a href=\"e.htm\"><a>"},
        {"<a href='\" style=\"x'>", "<a href=\"'\">"},
        {"< img src=x>", "&lt; img src=x>"},
    };
    for (const auto& [page, clean] : cases)
        EXPECT_EQ(cleanPage(page).toStdString(), clean);
    const QString styled = cleanPage("<STYLE>@import url(x);</STYLE>text");
    EXPECT_FALSE(styled.contains("<style", Qt::CaseInsensitive));
    EXPECT_EQ(QTextDocumentFragment::fromHtml(styled).toPlainText(), "text");
}

TEST(Replies, BecomeMessages) {
    EXPECT_THAT(shown(R"({"items":[{"title":"<i>\"T\"","htmlSnippet":"one"},{"title":"U","htmlSnippet":"two"}]})"),
                ElementsAre("<i>\"T\"\none\nU\ntwo"));
    EXPECT_THAT(shown(R"({"items":[]})", "a<b"), ElementsAre("Could not understand a<b"));
    EXPECT_THAT(shown(R"({"spelling":{"correctedQuery":"y<z"}})"),
                ElementsAre("Could not understand x.\nDid you mean y<z?"));
    EXPECT_THAT(
        shown(
            R"({"spelling":{},"promotions":[{"title":"P","bodyLines":[{"title":"<1>"},{"title":"2"}]},{"title":"Q"}]})"),
        ElementsAre("P\n<1>2\nQ\n", "Could not understand x"));
}

TEST(Replies, StaySmallWhateverTheServerSends) {
    const std::string words(5000, 'w');
    std::string items;
    for (int item = 0; item < 100; ++item)
        items += R"({"title":")" + words + R"(","link":")" + words + R"(","htmlSnippet":")" + words + "\"},";
    const ChatText answer = renderReply(R"({"items":[)" + items + "{}]}", "x").at(0);
    EXPECT_LT(answer.html().size(), 10'000);
    EXPECT_EQ(answer.findLink("action:0")->value.size(), 5000);
    EXPECT_LT(cleanPage(QString(1'000'000, 'w')).size(), 100'000);
}

TEST(Replies, AreReadOrRefusedWhereverTheyAreCutOrChanged) {
    const std::string whole = R"({"promotions":[{"title":"P","bodyLines":[{}]}],"n":[-1.5e3,true,null],)"
                              R"("items":[{"title":"\ud83d\ude00\n","link":"h","htmlSnippet":"<b>q</b>\u003cbr>"}]})";
    for (size_t at = 0; at < whole.size(); ++at) {
        EXPECT_FALSE(JsonReader(whole.substr(0, at)).Parse());
        for (int byte = 0; byte < 256; ++byte)
            ASSERT_FALSE(renderReply(std::string(whole).replace(at, 1, 1, char(byte)), "x").empty());
    }
}
