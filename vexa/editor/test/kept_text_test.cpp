// Whoever types into a program that exists finds all of it again, wherever, whatever and how fast they type.

#include "vexa/editor/control/source_edit_ctrl.h"
#include "vexa/editor/test/assisting.h"

#include <random>

namespace vexa {
namespace {

struct Source {
    const char *name, *text;
    std::vector<std::string> typed; // lines, their beginnings, and parts of them
};

const Source sources[] = {
    {"main.kbs",
     R"(Include "tools.kbh"
Enum mood
	glad
	sad
End Enum
Dim vent As Boolean
Dim m As mood
Dim pairs(3) As pair

Function twice(v As Word) As Word
	twice = v + v ' doubled
End Function

Sub on_sys_init()
	Dim n As Word
	lamp.play("-", True)
	If vent = True And n <> 3 Then
		DoEvents
		pairs(1).name = "a(b" + str(twice(n))
	End If
	For n = 1 To 3
		m = sad
	Next n
	While n: DoEvents: Wend
	Select Case m
	Case glad:
		vent = False
	End Select
End Sub
)",
     {"vent = True",
      "vent = T",
      "lamp.play(\"-\", True)",
      "lamp.pl",
      "n = twice(n)",
      "If vent = True Then",
      "Sub t()",
      "Function f",
      "While n",
      "For n = 1 To 2",
      "Select Case m",
      "Do",
      "Dim z As Byte",
      "' note",
      "Enum e",
      "pairs(0).first = 1",
      "#if WIDE",
      "Include \"to",
      "(",
      "\"",
      "+ n ",
      ", 3",
      ".",
      "= ",
      "[",
      "`",
      "{"}},
    {"main.kc",
     R"(#include "tools.kh"
enum mood { glad, sad } m;
struct pair pairs[3];
bool vent;

int twice(int v)
{
	return v + v; // doubled
}

void on_sys_init()
{
	int n = 0;
	lamp.play("-", true);
	if (vent == true && n != 3) {
		doevents;
		pairs[1].name = "a(b" + str(twice(n));
	}
	for (n = 1; n < 3; n++)
		m = sad;
	switch (m) {
	case glad:
		vent = false;
	}
}
)",
     {"vent = true;",
      "vent = t",
      "lamp.play(\"-\", true);",
      "lamp.pl",
      "n = twice(n);",
      "if (vent == true) {",
      "void t()",
      "struct s",
      "while (n)",
      "switch (m)",
      "int z;",
      "// note",
      "pairs[0].first = 1;",
      "#if WIDE",
      "#include \"to",
      "(",
      "\"",
      "+ n ",
      ", 3",
      ".",
      "{",
      "[",
      "'",
      "= "}},
    {"index.html",
     R"(<? Include "tools.kbh" ?>
<body class="page">
<p title="don't">Hello (you)
<? If LIMIT > 1 Then ?>
<b id="<? put("x") ?>"><? put(str(LIMIT)) ?></b>
<? End If
Dim n As Byte
For n = 1 To 3
	put("<li>")
Next n
?>
<script>go('(', "a");</script>
)",
     {"<b>", "<? n = 1 ?>", "<?", "put(str(LIMIT))", "<p class=\"x\">", "<? If LIMIT = 1 Then ?>", "If n Then",
      "For n = 1 To 3", "'", "\"", "(", "lamp.play(\"-\", True)", "lamp.", "text", "?>", "{"}},
    {"tools.kbh",
     R"(Const LIMIT = 3
Type pair
	first As Word
	name As String
End Type
Declare Sub put(text As String)
)",
     {"Const A = 1", "Declare Sub x()", "Type t", "Enum e", "z As Byte", "a(", "\"", "As "}},
    {"tools.kh",
     R"(#define LIMIT 3
struct pair {
	int first;
	string name;
};
void put(string text);
)",
     {"#define A 1", "void x();", "struct t", "enum e", "int z;", "a(", "\"", "{"}},
};

class KeptText : public Assisting {
protected:
    struct Edit {
        int caret;
        std::string keys; // "\x1B" is Escape, "\x0E" Down while there is a list
        bool isSlow;      // enough for every list to open
    };

    template <class List> const auto& oneOf(const List& list) { return list[random_() % std::size(list)]; }

    Edit randomEdit(const Source& source) {
        const std::string_view starts[] = {"", "", "", "\n"};
        const std::string_view ends[] = {"",       "\n", "\n", "\n\n", "\t",     "\x1B",
                                         "\x1B\n", " ",  ";",  ")",    "\x0E\n", "\x0E "};
        return {randomPlace(), text::format("%s%s%s", oneOf(starts), oneOf(source.typed), oneOf(ends)),
                random_() % 2 == 0};
    }

    // Before or behind a line, or anywhere.
    int randomPlace() {
        const int line = int(random_() % unsigned(editor().GetLineCount()));
        switch (random_() % 3) {
        case 0: return editor().GetLineIndentPosition(line);
        case 1: return editor().GetLineEndPosition(line);
        default: return int(random_() % unsigned(editor().GetLength() + 1));
        }
    }

    static void make(const Edit& edit) {
        editor().MoveCaret(edit.caret);
        for (const char key : edit.keys) {
            if (key == '\x1B')
                press(Qt::Key_Escape);
            else if (key != '\x0E')
                type({&key, 1});
            else if (static_cast<CSourceEditCtrl&>(editor()).isCompleting())
                press(Qt::Key_Down);
            if (edit.isSlow) awaitHelp();
        }
        awaitHelp();
    }

    static void awaitHelp() {
        VARIANT_BOOL isIdle = VARIANT_FALSE;
        app().browser->Wait(1000, &isIdle);
        QApplication::processEvents();
    }

    // Only the blanks at the caret may change, for a new line is indented.
    static bool isKeptAround(int caret, std::string_view before, std::string_view after) {
        constexpr std::string_view blanks = " \t\n";
        std::string_view head = before.substr(0, size_t(caret)), tail = before.substr(size_t(caret));
        head = head.substr(0, head.find_last_not_of(blanks) + 1);
        tail = tail.substr(std::min(tail.find_first_not_of(blanks), tail.size()));
        return after.size() >= head.size() + tail.size() && after.starts_with(head) && after.ends_with(tail);
    }

    std::minstd_rand random_;
};

TEST_F(KeptText, WhateverIsTypedAnywhere) {
    std::vector<std::pair<std::string, std::string>> files;
    for (const Source& source : sources)
        files.emplace_back(source.name, source.text);
    open(files);
    const char *wanted = getenv("RANDOM_EDITS"), *seed = getenv("RANDOM_SEED"); // for a longer run
    random_.seed(seed ? unsigned(atoi(seed)) : 1);
    for (int count = wanted ? atoi(wanted) : 60; count > 0; --count) {
        const Source& source = oneOf(sources);
        show(source.name);
        const Edit edit = randomEdit(source);
        make(edit);
        EXPECT_TRUE(isKeptAround(edit.caret, source.text, editor().GetText()))
            << source.name << ", " << (edit.isSlow ? "slowly" : "fast") << " at " << edit.caret << ": " << edit.keys
            << "\n"
            << editor().GetText();
        press(Qt::Key_Escape);
        while (editor().GetText() != source.text && ide.run(Command::undo)) {
        }
        ASSERT_EQ(editor().GetText(), source.text);
    }
}

}
}
