#include "wevo/test/host.h"

#include <QDialog>

using Scripts = WithHost;

TEST_F(Scripts, CallsTellResultsFromWhatIsThrown) {
    const Script script(*host, "function Encode(d) {\n  throw 'no'; }\nvar text = 1;");
    Variant result;
    EXPECT_EQ(script.engine->Call(Bstr("Encode"), Variant(), &result), SCRIPT_E_REPORTED);
    EXPECT_EQ(com::get(*script.engine, &IWevoScript::get_ErrorDescription), "Error: no");
    EXPECT_EQ(com::get(*script.engine, &IWevoScript::get_ErrorLine), 1);
    EXPECT_EQ(script.engine->FindFunction(Bstr("Encode")), S_OK);
    for (const char* name : {"Decode", "text", "toString"})
        EXPECT_EQ(script.engine->FindFunction(Bstr(name)), DISP_E_UNKNOWNNAME);
    EXPECT_EQ(script.engine->RunFile(Bstr("/no/such/file")), E_FAIL);
}

TEST_F(Scripts, FailedCallsAreExceptions) {
    const Script script(*host, "");
    const std::pair<const char*, const char*> cases[] = {
        {"external.Fail()", "Error: Fail: No luck."},
        {"try { external.Fail() } catch (e) { e.message }", "Fail: No luck."},
        {"external.Print()", "Error: Print: Invalid number of parameters."},
        {"external.Act('x')", "Error: Act: Type mismatch."},
        {"external.Act({})", "Error: Act: Type mismatch."},
        {"external.Print(external)", "Error: Print: Type mismatch."},
        {"external.Modified", "Error: Modified: Member not found."},
        {"external.Nope = 1", "TypeError: The object has no member Nope"},
        {"typeof external.Nope + ('print' in external)", "undefinedtrue"},
    };
    for (const auto& [expression, expected] : cases)
        EXPECT_EQ(script(expression), expected);
}

TEST_F(Scripts, ValuesCrossUnchanged) {
    const Script one(*host, ""), other(*host, "");
    for (std::string value : {"undefined", "null", "NaN", "-Infinity", "-0", "0.1", "4294967296", "true", "''",
                              "'\\ufeff\\udc80\\0\\u2028\\ud83d\\ude00'", "external"}) {
        one("external.Data = " + value + "; 0");
        EXPECT_EQ(other("Object.is(external.Data, " + value + ")"), "true") << value;
        one("external.Data = [" + value + "]");
        EXPECT_EQ(other("Object.is(external.Data[0], " + value + ")"), "true") << value;
    }
    one("external.Data = new Date(5)");
    EXPECT_EQ(other("external.Data.getTime()"), "5");
}

TEST_F(Scripts, DataIsSharedByReference) {
    const Script one(*host, R"(
        class Row { constructor(n) { this.n = n; } twice() { return 2 * this.n; }
                    get half() { return this.n / 2; } set half(half) { this.n = 2 * half; } }
        var d = {a: 1, b: 2, c: 3, list: [1, 2, 3], row: new Row(4), when: new Date(1), map: new Map(),
                 fixed: Object.freeze({x: 1}), add(n) { this.a += n; return this.list; }, fail() { null.x; }};
        d.self = d;
        external.Data = d;)");
    const Script other(*host, "var d = external.Data");
    const std::tuple<const Script&, const char*, const char*> steps[] = {
        {other, "d.self === d && d.fixed === external.Data.fixed", "true"},
        {other, "d.row.n = 5; d.row.twice()", "10"},
        {other, "d.row.half = 3; [d.row.n, d.row.half, Object.keys(d.row)].join()", "6,3,n"},
        {other, "d.add(10) === d.list && d.a", "11"},
        {other, "try { d.fail() } catch (e) { e.name }", "TypeError"},
        {other, "d.list.shift(); d.list.push({n: 1}); d.when.setTime(9); delete d.c", "true"},
        {one, "JSON.stringify([d.list, +d.when, 'c' in d, d.row instanceof Row])", R"([[2,3,{"n":1}],9,false,true])"},
        {one, "d.list.length = 1; 0", "0"},
        {other, "d.list.join()", "2"},
        {other, "'' + d.map", "TypeError: This object can be used only in the script or page that made it"},
        {other, "d.moved = d.map; 0", "0"},
        {one, "d.moved === d.map", "true"},
        {one, "for (var i = 0; i < 5000; ++i) d.chain = {next: d.chain}; 0", "0"},
        {other, "var n = 0; for (var link = d.chain; link; link = link.next) ++n; n", "5000"},
    };
    for (const auto& [script, expression, expected] : steps)
        EXPECT_EQ(script(expression), expected) << expression;
}

TEST_F(Scripts, AChangeReachesTheMemberThatItIsMeantFor) {
    const Script one(*host, R"(
        var d = {_port: 80, get port() { return this._port; }, set port(port) { this._port = Math.min(port, 9000); },
                 closed: Object.preventExtensions({x: 1, y: 2, z: 3}),
                 rows: [{n: 1}], get first() { return this.rows[0].n; }, clear() { this.rows = []; }};
        external.Data = d;)");
    const Script other(*host, "var d = external.Data; function state() { return [d._port, d.port, d.first].join(); }");
    const std::tuple<const Script&, const char*, const char*> steps[] = {
        {other, "d.port = 8080; d.closed.x = 5; state()", "80,8080,1"},
        {one, "[d._port, JSON.stringify(d.closed)].join(' ')", R"(8080 {"x":5,"y":2,"z":3})"},
        {other, "state()", "8080,8080,1"},
        {other, "d.port = 9999; d.clear(); state()", "9000,9000,"},
        {other, "d.rows.push({n: 7}); 0", "0"},
        {one, "d._port + ' ' + d.first", "9000 7"},
        {other, "state()", "9000,9000,7"},
    };
    for (const auto& [script, expression, expected] : steps)
        EXPECT_EQ(script(expression), expected) << expression;
}

TEST_F(Scripts, AChangeThatIsRefusedFailsTheNextCallFromOutside) {
    const std::pair<const char*, const char*> cases[] = {
        {"d.port = 10", "RangeError: too large"},
        {"d.port = 10; external.Modified = true; d.port = 9", "9"},
        {"d.fixed.x = 2", "TypeError: The script does not let \"x\" change"},
        {"delete d.fixed.x", "TypeError: The script does not let \"x\" change"},
    };
    for (const auto& [change, outcome] : cases) {
        const Script one(*host, R"(
            var d = {_port: 8, fixed: Object.freeze({x: 1}), get port() { return this._port; },
                     set port(port) { if (port > 9) throw new RangeError('too large'); this._port = port; }};
            external.Data = d;)");
        const Script other(*host, "var d = external.Data");
        other(change);
        EXPECT_EQ(one("d.port"), outcome) << change;
        one("0");
        EXPECT_EQ(other("d.port + d.fixed.x"), one("d.port + d.fixed.x")) << change;
    }
}

TEST_F(Scripts, AValueKeepsItsEngine) {
    Script(*host, "var d = {n: 1, next() { return ++this.n; }}; external.Data = d; d.n = 5;");
    QCoreApplication::processEvents();
    EXPECT_EQ(Script(*host, "")("external.Data.next()"), "6");
}

TEST_F(Scripts, ARunningCallKeepsItsEngine) {
    Script script(*host, "");
    host->act = [&](LONG number) {
        script.engine->Close();
        script.engine = nullptr;
        QCoreApplication::processEvents();
        return number;
    };
    EXPECT_EQ(script("external.Act(1) + (external.Data = 2)"), "3");
}

TEST_F(Scripts, NothingRunsUnwatchedOrEndsTheProgram) {
    const Script script(*host, "var a = []; a.push(a); var e = new Error(); e.message = e;"
                               "for (var deep = [1], i = 0; i < 1e5; ++i) deep = [deep];");
    const std::pair<const char*, const char*> cases[] = {
        {"typeof Promise", "undefined"},
        {"String(a)", "RangeError"},
        {"a.toLocaleString()", "RangeError"},
        {"[a, a].sort()", "RangeError"},
        {"a.flat(Infinity)", "RangeError"},
        {"String(deep)", "RangeError"},
        {"String(e)", "RangeError"},
        {"[1, [2, [3]], null, 'x'].join(';') + [[1, [2, [3]]].flat().length, [1, [2, [3]]].flat(9)]",
         "1;2,3;;x3,1,2,3"},
        {"var names = []; for (var name in [7]) names.push(name); String(names)", "0"},
    };
    for (const auto& [expression, expected] : cases)
        EXPECT_THAT(script(expression), testing::StartsWith(expected)) << expression;
}

TEST_F(Scripts, ListsAreSortedWhateverHasLeftThem) {
    const Script script(*host,
                        "var String = 0, names = ['Name', 'Zoe', 'Anna', 'Bert', 10, 9]; names.shift();"
                        "var rows = Array.from({length: 99}, (_, n) => ({n, third: n % 3})); rows.splice(0, 3);");
    const std::pair<const char*, const char*> cases[] = {
        {"names.sort().join()", "10,9,Anna,Bert,Zoe"},
        {"names.splice(2, 3); names.sort((a, b) => a - b).join()", "9,10"},
        {"rows.sort((a, b) => a.third - b.third).every((row, i) => !i || row.third > rows[i - 1].third ||"
         "row.n > rows[i - 1].n)",
         "true"},
        {"var some = [3, , undefined, 1]; some.sort(); JSON.stringify(some) + (2 in some) + (3 in some)",
         "[1,3,null,null]truefalse"},
        {"[2, 1].sort('n')", "TypeError: This can't compare elements"},
    };
    for (const auto& [expression, expected] : cases)
        EXPECT_EQ(script(expression), expected) << expression;
}

TEST_F(Scripts, DataThatCannotBeReadFailTheCall) {
    const auto limit = shortTimeLimit();
    const Script script(*host, "function Decode() { return {get n() { for (;;); }}; }");
    Variant result;
    EXPECT_EQ(script.engine->Call(Bstr("Decode"), Variant(), &result), SCRIPT_E_REPORTED);
    EXPECT_EQ(com::get(*script.engine, &IWevoScript::get_ErrorDescription), "Error: The script has run for too long");
    EXPECT_EQ(com::get(*script.engine, &IWevoScript::get_ErrorLine), -1);
}

TEST_F(Scripts, DataWithTooManyObjectsFailTheCall) {
    const QScopedValueRollback limit(Watchdog::limit, std::chrono::milliseconds(100'000)); // for a busy computer
    const Script script(*host, "function Decode(count) { var d = {}; while (--count) d = {d}; return d; }");
    Variant result;
    EXPECT_EQ(script.engine->Call(Bstr("Decode"), Variant(LONG(200'000)), &result), SCRIPT_E_REPORTED);
    EXPECT_EQ(com::get(*script.engine, &IWevoScript::get_ErrorDescription),
              "RangeError: These data have too many objects");
    EXPECT_EQ(script.engine->Call(Bstr("Decode"), Variant(LONG(1000)), &result), S_OK);
}

TEST_F(Scripts, FunctionsAreBoundToEvents) {
    const Script declared(*host, "function external :: OnChanged(x) { external.Print('declared ' + x); nope; }");
    const Script assigned(*host, "external.onchanged = function (x) { external.Print('assigned ' + x); }");
    host->fireChanged(u"a");
    assigned("external.OnChanged = null");
    host->fireChanged(LONG(2));
    declared.engine->Close();
    host->fireChanged(u"c");
    EXPECT_EQ(host->printed, "declared a;assigned a;declared 2;");
}

TEST_F(Scripts, OnlyWaitingForTheUserIsNotRunning) {
    const auto limit = shortTimeLimit();
    host->act = [](LONG milliseconds) {
        QDialog dialog;
        QTimer::singleShot(milliseconds, &dialog, &QDialog::reject);
        return dialog.exec();
    };
    EXPECT_EQ(Script(*host, "")("external.Act(500); for (var i = 0; i < 10; ++i) external.Data = i; i"), "10");

    host->act = [](LONG milliseconds) { return QTest::qWait(milliseconds), 0; }; // as for a page
    EXPECT_EQ(Script(*host, "")("for (var i = 0; i < 20; ++i) external.Act(100)"),
              "Error: The script has run for too long");
}
