#include "colra/testing/document.h"
#include "system/text.h"

#include <benchmark/benchmark.h>

using namespace colra;

// Each is ten lines.
static const char basicSample[] = "' Adds up what is due for slot %d.\n"
                                  "Function Sum%d(first As Word, count As Byte) As Word\n"
                                  "  Dim i As Word\n"
                                  "  For i = first To first + count\n"
                                  "    If i Mod 3 = 0 And sys.timer < LIMIT * 100 Then\n"
                                  "      sys.debugprint(\"due: \" + str(i * 2) + \"\\r\\n\")\n"
                                  "    End If\n"
                                  "  Next\n"
                                  "  Sum = total\n"
                                  "End Function\n";
static const char cSample[] = "// Adds up what is due for slot %d.\n"
                              "unsigned sum%d(unsigned first, unsigned char count) {\n"
                              "  unsigned i;\n"
                              "  for (i = first; i <= first + count; i++) {\n"
                              "    if (i & 3 == 0 && sys.timer < LIMIT * 100) {\n"
                              "      sys.debugprint(\"due: \" + str(i * 2) + \"\\r\\n\");\n"
                              "    }\n"
                              "  }\n"
                              "  return total;\n"
                              "}\n";
static const char pageSample[] = "<!-- What is due for slot %d. -->\n"
                                 "<div class=\"slot\" id=\"slot%d\">\n"
                                 "  <p>Due &amp; not yet paid: <a href=\"due.html\">details</a><br></p>\n"
                                 "  <? if (sys.timer < LIMIT * 100) total = total + 1\n"
                                 "     sock.setdata(\"due: \" + str(total)) ?>\n"
                                 "  <script>\n"
                                 "    function show(id) { var node = document.getElementById(id); }\n"
                                 "    show('slot'); // at once\n"
                                 "  </script>\n"
                                 "</div>\n";

// The languages' own words, and in every list more than a platform has.
static std::string words(int list) {
    std::string words = "function as word byte dim for to if mod and then end next unsigned char return div p a br "
                        "script class id href var";
    if (list > 4) words = "sys.timer sys.debugprint sock.setdata str";
    for (int index = 0; index < 500; ++index)
        words += text::format(" object%d.member%d", list, index);
    return words;
}

static void colour(benchmark::State& state, const char* name, const char* sample) {
    const Lexer lexer = createLexer(name);
    for (int list = 0; list < 12; ++list)
        lexer->WordListSet(list, words(list).c_str());
    std::string source;
    for (int index = 0; index < 1000; ++index)
        source += text::format(sample, index, index);
    Document document(source);
    for (auto _ : state)
        document.colour(*lexer);
    state.counters["lines"] = benchmark::Counter(10'000, benchmark::Counter::kIsIterationInvariantRate);
}
BENCHMARK_CAPTURE(colour, basic, "kavor_basic", basicSample)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(colour, c, "kavor_c", cSample)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(colour, pageWithBasic, "kavor_html", pageSample)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(colour, pageWithC, "kavor_htmlc", pageSample)->Unit(benchmark::kMillisecond);
