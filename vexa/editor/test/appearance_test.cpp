#include "vexa/editor/test/editing.h"
#include "vexa/editor/views/markers.h"
#include "vexa/shell/preferences/colours_page.h"

#include <QAccessible>
#include <QScrollBar>
#include <random>

using namespace vexa;
using testing::ElementsAre;

class Appearance : public Editing {
protected:
    // Of the last character of the text's first occurrence.
    static QString colourOf(std::string_view text, Editor& in = editor()) {
        const int position = int(in.GetText().find(text) + text.size()) - 1;
        in.styleUpTo(position + 1);
        const long colour = in.send(Editor::SCI_STYLEGETFORE, in.GetStyleAt(position));
        return QColor(colour & 0xFF, colour >> 8 & 0xFF, colour >> 16 & 0xFF).name();
    }
    static std::string stylesOf(Editor& editor) {
        editor.styleUpTo(editor.GetLength());
        std::string styles;
        for (int position = 0; position < editor.GetLength(); ++position)
            styles += char(editor.GetStyleAt(position));
        return styles;
    }
};

TEST_F(Appearance, TheSamplesHaveTheirColours) {
    ASSERT_TRUE(ide.open(ide.copyOf("samples/counter")));
    const std::pair<const char*, const char*> colours[] = {
        {"Dim", "#0000ff"},  {"' Counts", "#008000"},         {"\"Press", "#800080"},      {"320", "#800080"},
        {"stri", "#008080"}, {"display.printbox", "#008080"}, {"display.color", "#800000"}};
    for (const auto& [text, colour] : colours)
        EXPECT_EQ(colourOf(text), colour) << text;

    ASSERT_TRUE(ide.open(ide.copyOf("samples/page")));
    show("index.html");
    EXPECT_EQ(colourOf("<head"), "#0000ff");
    EXPECT_EQ(colourOf("<?"), "#808080");
    show("style.css");
    EXPECT_EQ(colourOf("body"), "#000000");
}

TEST_F(Appearance, CHasItsColoursAlsoInAPage) {
    open({{"main.kc", ""}});
    const std::string code = "while (12) /* note */ display.printbox(\"text\", display.color);";
    for (const EKvLang language : {EKvLang_C, EKvLang_HtmlC}) {
        Editor shown(&app().languages[language]);
        shown.load(language == EKvLang_C ? code : "<body><? " + code + " ?>");
        const std::pair<const char*, const char*> colours[] = {{"while", "#0000ff"},    {"12", "#800080"},
                                                               {"note", "#008000"},     {"text", "#800080"},
                                                               {"printbox", "#008080"}, {"color", "#800000"}};
        for (const auto& [text, colour] : colours)
            EXPECT_EQ(colourOf(text, shown), colour) << text << " in " << language;
    }
}

TEST_F(Appearance, ColoursAfterEditsAreThoseOfAFreshLoad) {
    open({{"main.kbs", ""}});
    const std::vector<std::string> pieces{"/*", "*/", "<?", "?>", "\n",  "\r\n", "\"",       "'",         "//",  "<p ",
                                          ">",  "if", " ",  "12", "dim", "<!--", "<script>", "</script>", "-->", "\\"};
    std::minstd_rand random(3);
    for (const EKvLang language : {EKvLang_Basic, EKvLang_C, EKvLang_Html, EKvLang_HtmlC}) {
        Editor edited(&app().languages[language]), fresh(&app().languages[language]);
        for (int round = 0; round < 300; ++round) {
            const int position = int(random() % unsigned(edited.GetLength() + 1));
            edited.ReplaceRange({position, std::min(position + int(random() % 2), edited.GetLength())},
                                pieces[random() % pieces.size()]);
            edited.styleUpTo(position + 1);
            fresh.load(edited.GetText());
            ASSERT_EQ(stylesOf(edited), stylesOf(fresh)) << language << ": " << edited.GetText();
        }
    }
}

TEST_F(Appearance, MarginAndScrollBarFitTheText) {
    open({{"notes.txt", lines(9998) + "\t" + std::string(500, 'x')}});
    QApplication::processEvents();
    const auto marginWidth = [] { return editor().send(Editor::SCI_GETMARGINWIDTHN, margin::lineNumbers); };
    editor().horizontalScrollBar()->setValue(INT_MAX);
    EXPECT_LT(editor().PointFromPosition(editor().GetLength()).x(), editor().viewport()->width());
    const long before = marginWidth();
    type("\n");
    EXPECT_GT(marginWidth(), before);
}

TEST_F(Appearance, WhatFollowsHebrewStandsBehindIt) {
    open({{"index.html", "<b>שלום a</b>\n<b>a שלום</b>"}});
    const auto endOfText = [](int line) {
        return editor().PointFromPosition(editor().PositionFromLine(line) + int(strlen("<b>שלום a"))).x();
    };
    EXPECT_EQ(endOfText(0), endOfText(1));
}

TEST_F(Appearance, TheLineOfAJumpFlashesAndKeepsItsMarker) {
    open({{"main.kbs", lines(9)}, {"other.kbs", lines(9)}});
    const Editor& first = editor();
    app().documents.ShowSourceLine("main.kbs", 3, {true, true, true});
    EXPECT_THAT(first.markedLines(marker::flash), ElementsAre(3));
    EXPECT_TRUE(eventually([&] { return first.markedLines(marker::flash).empty(); }));
    EXPECT_THAT(first.markedLines(marker::currentLine), ElementsAre(3));
    EXPECT_THAT(first.markedLines(marker::jumpTarget), ElementsAre(3));
    app().documents.ShowSourceLine("other.kbs", 3, {.mark = true});
    EXPECT_THAT(first.markedLines(marker::jumpTarget), ElementsAre());
}

TEST_F(Appearance, NumbersThatWereSpoiltByHandDontKeepAFileFromOpening) {
    open({{"main.kbs", "Sub Main()\n\tDim a As Byte\nEnd Sub\n"}});
    const int height = editor().TextHeight();
    for (const int wrong : {-1000, INT_MAX}) {
        ide.quit();
        for (const std::string& name : settingsKey("Preferences").values())
            if (settingsKey("Preferences").number(name)) settingsKey("Preferences").set(name, int32_t(wrong));
        ide.start();
        ASSERT_TRUE(ide.open(pathOf("demo.kpr")));
        editor().viewport()->repaint();
        EXPECT_EQ(editor().GetTabWidth(), 4);
        EXPECT_EQ(editor().TextHeight(), height);
    }
}

TEST_F(Appearance, PreferencesActOnOpenViewsAndAreKept) {
    open({{"main.kbs", "' a\n"}});
    const int height = editor().TextHeight();
    {
        const std::unique_ptr<CPreferencesPageBase> page(app().preferencePages.at(PreferencesPage::editor)());
        widgetNamed<QLineEdit>(*page, "Tab Size:").setText("101");
        EXPECT_FALSE(page->apply());
        EXPECT_THAT(ide.user.heard, ElementsAre("Tab width has to be between 1 and 100"));
        widgetNamed<QLineEdit>(*page, "Tab Size:").setText("100");
        widgetNamed<QLineEdit>(*page, "Line Spacing:").setText("3");
        widgetNamed(*page, "Display line numbers").setChecked(false);
        widgetNamed(*page, "Highlight the current line").setChecked(false);
        EXPECT_TRUE(page->apply());

        const std::unique_ptr<CPreferencesPageBase> colours(app().preferencePages.at(PreferencesPage::editorColours)());
        static_cast<CPreferencesPageColors&>(*colours).pick({1, 2, 3});
        colours->apply();
    }
    const auto expectPreferred = [&] {
        editor().viewport()->repaint();
        EXPECT_EQ(editor().GetTabWidth(), 100);
        EXPECT_EQ(editor().TextHeight(), height + 6);
        EXPECT_EQ(editor().send(Editor::SCI_GETMARGINWIDTHN, margin::lineNumbers), 0);
        EXPECT_THAT(editor().markedLines(marker::currentLine), ElementsAre());
        EXPECT_EQ(editor().send(Editor::SCI_STYLEGETBACK, Editor::STYLE_BRACELIGHT), 0x030201);
    };
    expectPreferred();
    ide.quit();
    ide.start();
    ASSERT_TRUE(ide.open(pathOf("demo.kpr")));
    expectPreferred();
    EXPECT_EQ(settingsKey("Preferences").child("Colors").number("Current line"), 0x030201);
}

TEST_F(Appearance, AScreenReaderFindsEveryCharacterAndTheEnd) {
    open({{"main.kbs", "a😀\tb"}});
    const QAccessibleTextInterface& text = *QAccessible::queryAccessibleInterface(&editor())->textInterface();
    EXPECT_EQ(text.text(1, 2), "😀");
    for (int character = 0; character < text.characterCount(); ++character)
        EXPECT_EQ(text.characterRect(character).right() + 1, text.characterRect(character + 1).x()) << character;
    int start = 0, end = 0;
    EXPECT_EQ(text.textAtOffset(-1, QAccessible::WordBoundary, &start, &end), "b"); // -1 is the end
}
