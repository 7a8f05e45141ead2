// Whoever types into a program that exists finds all of it again, wherever, however and how fast they type.

#include "vexa/editor/control/source_edit_ctrl.h"
#include "vexa/editor/test/assisting.h"

#include <random>

namespace vexa {
namespace {

struct Source {
    const char *name, *text;
    std::vector<std::string> typed; // lines and parts of lines
};

const Source sources[] = {
    {"main.kbs",
     R"(Include "tools.kbh"
Enum mood
	glad
	sad
End Enum
Type spot
	x As Byte
	name As String
End Type
Dim vent As Boolean
Dim m As mood
Dim spots(3) As spot

Function twice(v As Word) As Word
	twice = v + v ' doubled
End Function

Sub on_sys_init()
	Dim n As Word
	lamp.play("-", True)
	If vent = True And n <> 3 Then
		DoEvents
		spots(1).name = "a(b" + str(twice(n))
	End If
	For n = 1 To 3
		m = sad
	Next n
	While n: DoEvents: Wend
	Select Case m
	Case glad:
		vent = False
	Case Else:
		sys.halt()
	End Select
End Sub
)",
     {"vent = True", "vent = T", "lamp.play(\"-\", True)", "lamp.pl", "n = twice(n)", "If vent = True Then", "Sub t()",
      "Function f", "While n", "For n = 1 To 2", "Select Case m", "Do", "Dim z As Byte", "' note", "Enum e", "Type p",
      "m = glad", "spots(0).x = 1", "x = spots(", "#if WIDE", "Include \"to", "(", "\"", "+ n ", ", 3", ".", "vent ",
      "= ", "Not ", "[", "`", "{"}},
    {"main.kc",
     R"(#include "tools.kh"
enum mood { glad, sad };
struct spot {
	int x;
	string name;
} spots[3];
bool vent;
enum mood m;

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
		spots[1].name = "a(b" + str(twice(n));
	}
	for (n = 1; n < 3; n++)
		m = sad;
	while (n) { n--; }
	switch (m) {
	case glad:
		vent = false;
		break;
	default:
		sys.halt();
	}
}
)",
     {"vent = true;", "vent = t", "lamp.play(\"-\", true);", "lamp.pl", "n = twice(n);", "if (vent == true) {",
      "void t()", "struct s", "while (n)", "switch (m)", "enum e", "int z;", "// note", "m = glad;", "spots[0].x = 1;",
      "#if WIDE", "#include \"to", "(", "\"", "+ n ", ", 3", ".", "{", "[", "'", "= "}},
    {"index.html",
     R"(<? Include "tools.kbh" ?>
<html>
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
</body>
</html>
)",
     {"<b>", "<? n = 1 ?>", "<?", "put(str(LIMIT))", "<p class=\"x\">", "<? If LIMIT = 1 Then ?>", "If n Then",
      "For n = 1 To 3", "'", "\"", "(", "lamp.play(\"-\", True)", "lamp.", "text", "?>", "{"}},
    {"tools.kbh",
     R"(Const LIMIT = 3
Const WIDE = 1
Type pair
	first As Word
	second As Word
End Type
Declare Sub put(text As String)
)",
     {"Const A = 1", "Declare Sub x()", "Type t", "Enum e", "z As Byte", "a(", "\"", "As "}},
    {"tools.kh",
     R"(#define LIMIT 3
struct pair {
	int first, second;
};
void put(string text);
)",
     {"#define A 1", "void x();", "struct t", "enum e", "int z;", "a(", "\"", "{"}},
};

std::string withoutBlanks(std::string text) {
    std::erase_if(text, [](char character) { return isspace(uint8_t(character)); });
    return text;
}

class KeptText : public Assisting {
protected:
    static void awaitHelp() {
        VARIANT_BOOL isIdle = VARIANT_FALSE;
        app().browser->Wait(1000, &isIdle);
        QApplication::processEvents();
    }

    template <class List> const auto& oneOf(const List& list) { return list[random() % std::size(list)]; }

    // Before or behind a line's text, or anywhere.
    int place() {
        const int line = int(random() % unsigned(editor().GetLineCount()));
        switch (random() % 4) {
        case 0: return editor().GetLineIndentPosition(line);
        case 1: return editor().GetLineEndPosition(line);
        case 2: return editor().PositionFromLine(line);
        default: return int(random() % unsigned(editor().GetLength() + 1));
        }
    }

    std::minstd_rand random;
};

TEST_F(KeptText, WhereverSomethingIsTyped) {
    std::vector<std::pair<std::string, std::string>> files;
    for (const Source& source : sources)
        files.emplace_back(source.name, source.text);
    open(files);
    const char *wanted = getenv("RANDOM_EDITS"), *seed = getenv("RANDOM_SEED"); // for a longer run
    if (seed) random.seed(unsigned(atoi(seed)));
    const std::string_view ends[] = {"", "\n", "\n", "\n\n", "\t", "\x1B", "\x1B\n", " ", ";", "\x0E\n", "\x0E ", ")", "\""};
    for (int count = wanted ? atoi(wanted) : 60; count > 0; --count) {
        const Source& source = oneOf(sources);
        show(source.name);
        const std::string before = source.text;
        ASSERT_EQ(editor().GetText(), before);
        const int caret = place();
        editor().MoveCaret(caret);
        const bool isSlow = random() % 2;
        const std::string typed = oneOf(source.typed);
        const std::string_view end = oneOf(ends);
        const auto enter = [&](char key) {
            if (key == '\x1B') press(Qt::Key_Escape);
            else if (key == '\x0E') { if (static_cast<CSourceEditCtrl&>(editor()).isCompleting()) press(Qt::Key_Down); }
            else type({&key, 1});
            if (isSlow) awaitHelp();
        };
        if (random() % 4 == 0) enter('\n');
        for (const char key : typed) enter(key);
        if (!isSlow && random() % 2) awaitHelp();
        for (const char key : end) enter(key);
        awaitHelp();

        const std::string after = editor().GetText();
        std::string head = before.substr(0, size_t(caret)), tail = before.substr(size_t(caret));
        head.erase(head.find_last_not_of(" \t\n") + 1);
        tail.erase(0, std::min(tail.find_first_not_of(" \t\n"), tail.size()));
        const bool isKept = after.size() >= head.size() + tail.size() && after.starts_with(head) && after.ends_with(tail);
        const bool isThere = withoutBlanks(after).find(withoutBlanks(typed)) != std::string::npos;
        if (!isKept || (!isThere && getenv("STRICT")))
            ADD_FAILURE() << (isKept ? "typed" : "LOST") << " " << source.name << (isSlow ? " slow" : " fast") << " typed {" << typed << "} end {" << QByteArray(end.data(), int(end.size())).toPercentEncoding().toStdString()
                          << "} in\n" << before.substr(0, size_t(caret)).substr(before.substr(0, size_t(caret)).rfind('\n', size_t(std::max(0, caret - 30))) + 1) << "|" << before.substr(size_t(caret), 40) << "\n-->\n" << after.substr(head.size() > 30 ? head.size() - 30 : 0, 160);
        press(Qt::Key_Escape);
        for (int steps = 0; editor().GetText() != before && steps < 100 && ide.run(Command::undo); ++steps) {
        }
        ASSERT_EQ(editor().GetText(), before) << "after undo";
    }
}

}
}
