// The rows without their view, over a reader that answers late, out of order or not at all.

#include "testing/code/watches.h"
#include "vexa/debugger/test/programs.h"
#include "vexa/debugger/variables/contexts.h"
#include "vexa/debugger/variables/expressions.h"
#include "vexa/debugger/variables/local_rows.h"
#include "vexa/debugger/variables/watch_rows.h"
#include "vexa/project/room.h"
#include "vexa/testing/shown_list.h"

#include <QAbstractItemModelTester>
#include <gmock/gmock.h>

using namespace vexa;
using namespace testing;

namespace {

struct Rows : Test {
    void build(const std::string& name, const char* source) {
        Ide::open(ide.newProject({{name, source}}));
        Ide::run(Command::build);
        Ide::waitFor(State::built);
        file = fullPathOf(*app().project->FindItem(name));
        language = &app().languages[name.ends_with(".kc") ? EKvLang_C : EKvLang_Basic];
    }
    uint32_t addressOf(int line) const { return app().database.lineFrom(file, line - 1).value().address; }
    void stopOn(int line) {
        locals.Fill(addressOf(line), *language);
        watches.Refresh(addressOf(line), *language);
    }
    void answer(const std::vector<BYTE>& bytes, HRESULT result = S_OK) { reader->answer(bytes, result); }

    static CVariableContext& open(VariableRows& rows, const QString& path) {
        CVariableContext& row = rows.contextAt(rowAt(rows, path));
        row.setExpanded(true);
        return row;
    }
    static std::string value(const VariableRows& rows, const QString& path) {
        return rowText(rowAt(rows, path), VariableRows::value);
    }

    Ide ide{{installProject}};
    std::string file;
    const LanguageDefinition* language = nullptr;
    const ::Ref<LateReader> reader = com::make<LateReader>();
    LocalRows locals{app(), *reader};
    WatchRows watches{app(), *reader};
    QAbstractItemModelTester localsTester{&locals, QAbstractItemModelTester::FailureReportingMode::Fatal},
        watchesTester{&watches, QAbstractItemModelTester::FailureReportingMode::Fatal};
};

}

TEST_F(Rows, OnlyTheLastReadOfARowCounts) {
    build("main.kbs", basicProgram);
    stopOn(18);
    stopOn(19);
    std::ranges::reverse(reader->pending);
    answer({1, 10, 'a'});
    answer({42, 0});
    answer({1, 10, 'z'});
    answer({21, 0});
    EXPECT_EQ(value(locals, "count") + value(locals, "name"), "42 (&h002a)1: a");
    EXPECT_THAT(reader->cancelled, ElementsAre(1, 2));

    stopOn(19);
    EXPECT_FALSE(open(locals, "count").isCurrent());
    answer({}, HRESULT_FROM_WIN32(errors::cancelled));
    EXPECT_EQ(value(locals, "count"), "42 (&h002a)");
    locals.Clear();
    answer({1, 10, 'b'});
}

TEST_F(Rows, AStringEndsWithItsTypeAndItsBytes) {
    build("main.kbs", basicProgram);
    const auto stringAfter = [&](const std::vector<BYTE>& bytes) {
        stopOn(16);
        answer({0, 0});
        answer(bytes);
        return value(locals, "name") + text::format(" %d", open(locals, "name").children().size());
    };
    EXPECT_EQ(stringAfter(std::vector<BYTE>(122, 'x')), "10: xxxxxxxxxx 10");
    EXPECT_EQ(stringAfter({200, 10, 'x', 'y'}), "2: xy red 2");
    EXPECT_EQ(value(locals, "name/name(0)") + value(locals, "name/name(1)"), "'x' 120 (&h78)'y' 121 (&h79) red");
    EXPECT_EQ(stringAfter({200}), " 0");
}

TEST_F(Rows, AReferenceKeepsItsBytesUntilItLeadsElsewhere) {
    build("main.kbs", basicProgram);
    const auto valueThrough = [&](BYTE address, BYTE value) {
        stopOn(9);
        reader->pending.pop_back(); // the function's result
        answer({address, 0, 1, 0});
        EXPECT_EQ(reader->pending.at(0).address, 0x10000 + address);
        answer({value, 0});
        return Rows::value(locals, "n");
    };
    EXPECT_EQ(valueThrough(4, 1), "1 (&h0001)");
    EXPECT_EQ(valueThrough(4, 2), "2 (&h0002) red");
    EXPECT_EQ(valueThrough(6, 3), "3 (&h0003)");
    EXPECT_EQ(open(locals, "n").target().address, 0x10006);
}

TEST_F(Rows, WhatAPointerLedToIsForgottenWhenItChanges) {
    build("main.kc", cProgram);
    watches.AddExpression("p");
    const auto pointTo = [&](BYTE address) {
        watches.Refresh(addressOf(16), *language);
        EXPECT_EQ(value(watches, "p"), "<Reading value...>");
        answer({address, 0, 1, 0});
    };
    pointTo(0);
    open(watches, "p");
    open(watches, "p/*p");
    answer({7, 0, 0, 0, 0, 0});
    pointTo(0);
    answer({8, 0, 0, 0, 0, 0});
    EXPECT_EQ(value(watches, "p/*p/value") + value(watches, "p/*p/next"), "8 (&h0008) red&h00000000");
    EXPECT_EQ(open(watches, "p/*p/next").target().address, 0x10002);
    reader->pending.clear();

    pointTo(6);
    EXPECT_EQ(value(watches, "p/*p") + value(watches, "p/*p/value"), "<Reading value...><?>");
    answer({9, 0, 0, 0, 0, 0});
    EXPECT_EQ(value(watches, "p/*p/value"), "9 (&h0009)");
    reader->pending.clear();

    reader->refusal = E_FAIL;
    watches.Refresh(addressOf(16), *language);
    EXPECT_EQ(value(watches, "p/*p/value"), "<?>");
}

// Each change of the list numbers all of it, and a project may come with very many.
TEST_F(Rows, WatchesThatComeTogetherChangeTheListOnce) {
    int changes = 0;
    QObject::connect(&watches, &QAbstractItemModel::rowsInserted, [&] { ++changes; });
    watches.AddExpression("a, b, c");
    EXPECT_EQ(changes, 1);
    watches.editExpression(1, "b, d, e");
    EXPECT_EQ(watches.expressions(), "a, b, c, d, e");
    watches.editExpression(0, "f");
    watches.editExpression(0, "");
    EXPECT_EQ(watches.expressions(), "f, b, c, d, e");
}

TEST_F(Rows, AWatchThatComesBackIntoScopeIsOpenAgain) {
    build("main.kc", cProgram);
    watches.AddExpression("either");
    watches.Refresh(addressOf(16), *language);
    open(watches, "either");
    watches.Refresh(addressOf(23), *language);
    answer({1, 0});
    EXPECT_THAT(rowTexts(watches), ElementsAre("either|C|<?>|<identifier 'either' not found>"));
    EXPECT_FALSE(watches.hasChildren(rowAt(watches, "either")));
    watches.Refresh(addressOf(16), *language);
    answer({2, 0});
    EXPECT_EQ(value(watches, "either/word"), "2 (&h0002)");
}

TEST(Expressions, EndAtSeparatorsOutsideBracketsAndQuotes) {
    const std::pair<const char*, std::vector<std::string>> cases[] = {
        {" a,b ;; {1, 2}, ", {"a", "b", "{1, 2}"}},
        {"m(1, n(2, 3)), c[1, 2]", {"m(1, n(2, 3))", "c[1, 2]"}},
        {R"x(s = "a,\",(", ',', `;`, b))x", {R"(s = "a,\",(")", "','", "`;`", "b)"}},
        {"m(1, n(2, 3), b", {"m(1", "n(2, 3)", "b"}},
        {"\"a, b], c[, d(1, 2)", {"\"a", "b]", "c[", "d(1, 2)"}},
    };
    for (const auto& [text, expressions] : cases)
        EXPECT_EQ(splitExpressions(text), expressions) << text;
}
