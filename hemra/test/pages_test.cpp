// Pages in the code browser, with the real parsers of their code.

#include "testing/code/browsed_project.h"

#include <gmock/gmock.h>

struct Pages : testing::Test, BrowsedProject {
    Pages() {
        includeFolders()->Add(Bstr(sourcePath("platforms/src/1.0")));
        usePlatform();
    }

    // Before the page has a module, and after.
    void expectAssistance(const Ref<IKvBrowserFile>& page, const std::string& text) {
        for (int round = 0; round < 2; ++round, settle()) {
            for (const std::string name : {"minute", "day"}) {
                const Caret caret(text, "_text(" + name + ")", 6);
                const Ref<IKvQuickInfo> info = quickInfoAt(*page, {caret.line, caret.column + 1});
                ASSERT_EQ(shownBy(info.get()), name);
                EXPECT_EQ(com::get(*com::get(*info, &IKvQuickInfo::get_SrcItem), &IKvSrcItem::get_Kind),
                          EKvSrcItem_Variable);
                const Ref<IKvSrcPos> start = com::get(*info, &IKvCodeAssist::get_SrcPos);
                EXPECT_EQ(com::get(*start, &IKvSrcPos::get_Line), caret.line);
                EXPECT_EQ(com::get(*start, &IKvSrcPos::get_Col), caret.column);
            }
            const Ref<IKvAutoComplete> members = completionAt(*page, {text, "clock.", 6});
            ASSERT_TRUE(members);
            const Ref<IKvObject> object = com::get(*members, &IKvAutoComplete::get_Object);
            ASSERT_TRUE(object);
            EXPECT_EQ(com::get(*object, &IKvObject::get_Name), "clock");
        }
    }
};

TEST_F(Pages, WithBasicAreAssistedInEachBlock) {
    const std::string path = sourcePath("samples/page/index.html");
    expectAssistance(add(path), files::readText(path));
}

TEST_F(Pages, WithCAreAssistedInEachBlock) {
    write("texts.kh", "void put(string text);\nstring time_text(unsigned int n);\nstring date_text(unsigned int n);\n");
    const std::string text =
        "<?\n#include \"texts.kh\"\nunsigned int day, minute;\nunsigned char second;\n"
        "clock.now(day, minute, second);\n?>\n"
        "<p>Here it is <input value=\"<? put(time_text(minute)); ?>\"> on <? put(date_text(day)); ?>.</p>\n";
    expectAssistance(add("index.htmlc", text), text);
}

TEST_F(Pages, HaveDelimitersAndNoMarks) {
    const auto page = add("wrong.html", "<p>\n<? nonsense(\n?>\n");
    EXPECT_THAT(itemsOf(com::get(*page, &IKvBrowserFile::get_DelimiterList)), testing::ElementsAre(1, 2));
    EXPECT_FALSE(com::get(*page, &IKvBrowserFile::get_ErrorList));
}
