// A file means in the editor what it means to the compiler, whatever was parsed before and wherever a request begins.

#include "sybra/test/browser_fixture.h"
#include "testing/code/opened_project.h"

#include <cctype>

struct Meaning : BrowserTest {
    // What a request at each word of the text gives.
    static std::vector<std::string> answersIn(const Ref<IKvBrowserFile>& file, std::string_view text) {
        std::vector<std::string> answers;
        LONG line = 0, column = 0;
        char previous = ' ';
        for (const char c : text) {
            if (std::isalpha(c) && !std::isalnum(previous)) {
                const Ref<IKvAutoComplete> list = completionAt(*file, {line, column});
                answers.push_back(text::format("%d:%d %s %d", line + 1, column,
                                               shownBy(quickInfoAt(*file, {line, column}).get()),
                                               list ? com::get(*list, &IKvAutoComplete::get_AutoCompleteKind) : -1));
            }
            previous = c == '_' ? 'a' : c;
            c == '\n' ? ++line, column = 0 : ++column;
        }
        return answers;
    }
};

TEST_F(Meaning, OfAHeaderFollowsFromWhatStandsBeforeIt) {
    add("inner.kh", "#ifdef INNER\nvoid inside();\n#endif\n");
    add("inner.kbh", "#define WITHIN\n#ifdef INNER\nDeclare Sub inside()\n#endif\n");
    const std::string slots = "#ifndef SLOTS\n#define SLOTS 2\n#endif\n",
                      log = "#ifdef WITH_LOG\nDeclare Sub log_it()\n#endif\n",
                      unlessC = "#if SLOTS < 8\nint x = nowhere;\n#endif\n",
                      unlessBasic = "#if SLOTS < 8\nConst X = nowhere\n#endif\n";
    const struct {
        std::string header, text, source;
    } cases[] = {
        {"h.kh", slots, "#define SLOTS 8\n#include \"h.kh\"\n" + unlessC},
        {"h.kh", "#undef SLOTS\n", "#define SLOTS 8\n#include \"h.kh\"\n#ifdef SLOTS\nint x = nowhere;\n#endif\n"},
        {"h.kh", "#ifdef WITH_LOG\nvoid log_it();\n#endif\n",
         "#define WITH_LOG\n#include \"h.kh\"\nvoid f() { log_it(); }\n"},
        {"h.kh", "extern U8 level;\n", "typedef unsigned char U8;\n#include \"h.kh\"\nvoid f() { level = 1; }\n"},
        {"h.kh", "#include \"inner.kh\"\n", "#define INNER\n#include \"h.kh\"\nvoid f() { inside(); }\n"},
        {"h.kbh", slots, "#define SLOTS 8\n#includeb \"h.kbh\"\n" + unlessC},
        {"h.kbh", slots + "Declare a(SLOTS) As Word\n", "#define SLOTS 8\n#includepp \"h.kbh\"\n" + unlessC},
        {"h.kbh", log, "#define WITH_LOG\n#includeb \"h.kbh\"\nvoid f() { log_it(); }\n"},
        {"h.kbh", slots, "#define SLOTS 8\nInclude \"h.kbh\"\n" + unlessBasic},
        {"h.kbh", "#undef SLOTS\n", "#define SLOTS 8\nInclude \"h.kbh\"\n#ifdef SLOTS\nConst X = nowhere\n#endif\n"},
        {"h.kbh", log, "#define WITH_LOG\nInclude \"h.kbh\"\nSub f()\nlog_it()\nEnd Sub\n"},
        {"h.kbh", "Declare level As Level\n",
         "Type Level\n x As Word\nEnd Type\nInclude \"h.kbh\"\nSub f()\nlevel.x = 1\nEnd Sub\n"},
        {"h.kh", "#if 1\nint a;\n", "#include \"h.kh\"\n#endif\nint b = a;\n"},
        {"h.kbh", "#if 1\nConst A = 1\n", "Include \"h.kbh\"\n#endif\nConst B = A\n"},
        {"h.kbh", "Include \"inner.kbh\"\n", "#define INNER\nInclude \"h.kbh\"\nSub f()\ninside()\nEnd Sub\n"},
        {"h.kbh", "Include \"inner.kbh\"\n", "#includepp \"h.kbh\"\n#ifdef WITHIN\nint x = nowhere;\n#endif\n"},
        {"h.kbh", "Include \"inner.kbh\"\n", "IncludePp \"h.kbh\"\n#ifdef WITHIN\nConst X = nowhere\n#endif\n"},
    };
    for (const auto& [name, text, source] : cases) {
        const auto header = add(name, text);
        const auto file = add(source.find("Inc") == source.npos ? "a.kc" : "a.kbs", source);
        EXPECT_THAT(markedLines(file), IsEmpty()) << source << "with its header as a text";
        for (const auto& changed : {file, header, file}) {
            settle();
            changed->Invalidate(0);
            EXPECT_THAT(markedLines(file), IsEmpty()) << source << "with its header as it was parsed";
        }
        header->Remove();
        file->Remove();
    }
}

TEST_F(Meaning, OfAPlaceIsTheSameForARequestThatBeginsBelowTheTop) {
    browser->put_ProjectDefines(Bstr(text::format("/dPUMPS=1 -p%s -f%s", folder / "board.kbh", folder / "types.kh")));
    write("board.kbh", "#define LAMPS 4\nDeclare lamp As Word\n");
    write("types.kh", "typedef unsigned char U8;\n");
    write("p.kph", "#define PORTS 4\n");
    usePlatform(folder / "p.kph");
    add("x.kh", "int fromHeader;\n");
    add("x.kbh", "Declare from_header As Word\n");
    const std::pair<std::string, std::string> texts[] = {
        {"guard.kh", "#include \"x.kh\"\n#ifndef GUARD\n#define GUARD\nint a;\nvoid f() { a = fromHeader; }\n#endif\n"},
        {"below.kh", "int first;\n#ifndef BELOW\n#define BELOW\nint a;\nvoid f() { a = first; }\n#endif\n"},
        {"remark.kh", "// What it is for.\n#ifndef REMARK\n#define REMARK\nint a;\nvoid f() { a = 1; }\n#endif\n"},
        {"short.kc", "int z;\n#define N 2\nint a[N];\n#undef N\nint b;\nvoid f() { a[1] = b; }\n"},
        {"two.kc", "int y, z;\n#define N y\nvoid f() { N = 1; }\n#undef N\n#define N z\nvoid g() { N = 1; }\n"},
        {"outer.kc",
         "int y;\n#undef PORTS\n#undef PUMPS\n#define PUMPS y\nint a;\nvoid f() {\n#ifndef PORTS\nPUMPS = a;\n"
         "#endif\n}\n"},
        {"guard.kbh", "Include \"x.kbh\"\n#ifndef GUARD\n#define GUARD\nDim a As Word\nSub f()\n a = from_header\n"
                      "End Sub\n#endif\n"},
        {"board.kc", "U8 z;\nint a;\nvoid f() {\n U8 b;\n b = lamp;\n#if LAMPS == 4\n a = z;\n#endif\n}\n"},
        {"board.kbs", "Dim z As Word\nDim a As Word\nSub f()\n a = lamp\n#if LAMPS = 4\n a = z\n#endif\nEnd Sub\n"},
        {"short.kbs",
         "Dim z As Word\n#define N 2\nDim a(N) As Word\n#undef N\nDim b As Word\nSub f()\n a(N) = b\nEnd Sub\n"},
        {"outer.kbs",
         "Dim y As Word\n#undef PORTS\n#undef PUMPS\n#define PUMPS y\nDim a As Word\nSub f()\n#ifndef PORTS\n"
         "PUMPS = a\n#endif\nEnd Sub\n"},
    };
    for (const auto& [name, body] : texts) {
        const std::string text = "\n" + body; // the first line is always the top
        const auto file = add(name, text);
        const std::vector<std::string> fromTheTop = answersIn(file, text);
        settle();
        EXPECT_EQ(answersIn(file, text), fromTheTop) << name;
    }
}

TEST_F(Meaning, OfAProjectIsTheSameBeforeAndAfterItsFirstParse) {
    const std::vector<Ref<IKvBrowserFile>> files = openProject(*this, sourcePath("tests/many_files/many_files.kpr"));
    std::vector<std::vector<std::string>> before;
    const auto answers = [](const Ref<IKvBrowserFile>& file) {
        return answersIn(file, files::readText(com::get(*file, &IKvBrowserFile::get_FilePath)));
    };
    const std::span sources = std::span(files).subspan(1);
    std::ranges::transform(sources, std::back_inserter(before), answers);
    settle();
    for (size_t i = 0; i < sources.size(); ++i)
        EXPECT_EQ(answers(sources[i]), before[i]) << com::get(*sources[i], &IKvBrowserFile::get_FilePath);
}
