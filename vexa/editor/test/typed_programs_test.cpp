// Programs that are typed key by key must be what was typed, however fast the keys come.

#include "vexa/editor/control/source_edit_ctrl.h"
#include "vexa/editor/test/assisting.h"

#include <cctype>

namespace vexa {
namespace {

// Types as somebody does who looks at the screen: steps over what the editor has inserted, indents by Tab, and closes a
// list before Enter.
class Typist {
public:
    Typist(CSourceEditCtrlBase& editor, std::function<void()> pause) : editor_(editor), pause_(std::move(pause)) {}

    void write(const std::string& program) {
        for (const std::string& line : text::split(program, '\n'))
            if (const std::string wanted(text::trim(line)); !wanted.empty())
                writeLine(wanted, int(std::ranges::count(line.substr(0, line.find(wanted)), '\t')));
    }

private:
    void writeLine(const std::string& wanted, int depth) {
        size_t written = stepOver(wanted);
        if (!written && !isBlankBeforeCaret()) {
            beginLine();
            written = stepOver(wanted);
        }
        if (!written) indentTo(depth);
        typeText(wanted.substr(written));
    }

    void indentTo(int depth) {
        int missing = depth - editor_.GetLineIndentation(editor_.GetCurrentLine()) / editor_.GetTabWidth();
        for (; missing > 0; --missing)
            press(Qt::Key_Tab);
        for (; missing < 0; ++missing)
            press(Qt::Key_Backspace);
    }

    // Whoever wants something else in the new block than the caret stands in goes back to its head.
    void beginLine() {
        for (int round = 0; round < 2; ++round) {
            const int end = editor_.GetCurrentPos();
            press(Qt::Key_Escape);
            press(Qt::Key_Return);
            if (isBlank(editor_.GetText({end, editor_.GetCurrentPos()}))) return;
            editor_.MoveCaret(end);
        }
    }

    // Gives how much of the wanted text stands behind the caret already. What hinders is deleted: a "Case Else" before
    // the wanted "End Select".
    size_t stepOver(const std::string& wanted) {
        const int caret = editor_.GetCurrentPos();
        const auto next = [&](int from) {
            while (from < editor_.GetLength() && isspace(uint8_t(editor_.GetCharAt(from))))
                ++from;
            return TextRange{from, editor_.GetLineEndPosition(editor_.LineFromPosition(from))};
        };
        TextRange found = next(caret);
        if (const TextRange second = next(found.end);
            found.length() && text::sameName(editor_.GetText(second), wanted) &&
            !text::sameName(editor_.GetText(found), wanted.substr(0, size_t(found.length())))) {
            editor_.SetSel(found.start, second.start);
            press(Qt::Key_Delete);
            found = next(editor_.GetCurrentPos());
        }
        const std::string text = editor_.GetText(found);
        if (text.empty() || !text::sameName(text, std::string_view(wanted).substr(0, text.size()))) return 0;
        editor_.MoveCaret(found.end);
        return text.size();
    }

    void typeText(std::string_view text) {
        for (const char character : text) {
            QTest::keyClick(&editor_, character);
            pause_();
        }
    }
    void press(Qt::Key key) {
        QTest::keyClick(&editor_, key);
        pause_();
    }
    static bool isBlank(std::string_view text) {
        return std::ranges::all_of(text, [](char character) { return isspace(uint8_t(character)); });
    }
    bool isBlankBeforeCaret() const {
        return isBlank(editor_.GetText({editor_.PositionFromLine(editor_.GetCurrentLine()), editor_.GetCurrentPos()}));
    }

    CSourceEditCtrlBase& editor_;
    const std::function<void()> pause_;
};

// Without white space; the end of a block that the editor inserts has keywords in small letters.
std::string essenceOf(const std::string& program, const std::string& extension) {
    std::string essence = extension == ".kc" ? program : text::lower(program);
    std::erase_if(essence, [](char character) { return isspace(uint8_t(character)); });
    return essence;
}

class Programs : public Assisting {
protected:
    void typeAndCompare(const std::string& path, const std::function<void()>& pause) {
        const std::string program = files::readText(path), extension(path::extensionOf(path));
        show(path);
        set("|");
        Typist(editor(), pause).write(program);
        EXPECT_EQ(essenceOf(editor().GetText(), extension), essenceOf(program, extension)) << path;
        editor().load(program); // the other files need it
    }
};

TEST_F(Programs, AreWhatWasTypedWithoutAPaintBetweenTheKeys) {
    for (const std::string& name : files::list(sourcePath("samples"))) {
        if (!name.ends_with('/')) continue;
        const std::string sample = name.substr(0, name.size() - 1);
        ASSERT_TRUE(ide.open(ide.copyOf("samples/" + sample)));
        for (const Ref<IPlixItem>& item : app().project->items())
            if (const std::string path = com::get(*item, &IPlixItem::get_FullPath);
                languageOfType(typeOf(*item)) && path.starts_with(ide.home / ""))
                typeAndCompare(path, [] {});
    }
}

// Then every list has opened before the next key.
TEST_F(Programs, AreWhatWasTypedWithAllTheHelpOfTheEditor) {
    const auto awaitHelp = [] {
        VARIANT_BOOL isIdle = VARIANT_FALSE;
        app().browser->Wait(1000, &isIdle);
        QApplication::processEvents();
    };
    for (const std::string file : {"lamps/main.kbs", "page/index.html", "stopwatch/main.kc"}) {
        ASSERT_TRUE(ide.open(ide.copyOf("samples/" + file.substr(0, file.find('/')))));
        typeAndCompare(ide.home / file, awaitHelp);
    }
}

}
}
