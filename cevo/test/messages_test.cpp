#include "cevo/errors.h"
#include "cevo/test/workbench.h"

namespace {

class Messages : public Workbench {
protected:
    struct Refusal {
        std::string source;
        std::string message; // behind "error C"
        int line = 1;
    };
    void expectAll(const std::vector<Refusal>& cases, const std::vector<std::string>& options = {}) {
        for (const auto& [source, message, line] : cases)
            EXPECT_EQ(compile(source, options), text::format("-2 t.kc(%d) : error C%s\n", line, message))
                << source.substr(0, 200);
    }
    // Each as the body of a function, behind some globals.
    void expectAllInBody(std::vector<Refusal> cases) {
        for (Refusal& each : cases)
            each.source = "int a, *p, t[2]; struct S { int m; } s; typedef int T; void v(); int two(int a, int b = 1); "
                          "void f() { " +
                          each.source + " }";
        expectAll(cases, {"-pp.kph"});
    }
};

std::string repeated(std::string_view piece, int count) {
    std::string text;
    while (count--)
        text += piece;
    return text;
}

}

TEST_F(Messages, Declarations) {
    expectAll({
        {"int a;\nint a;", "1282: 'a' is already defined", 2},
        {"int x\n", "1002: expected ';' before 'EOF'", 2},
        {"int größe;", "1002: expected ';' before 'character beyond ASCII'", 1},
        {"}", "1262: syntax error: '}'"},
        {"x;", "1283: 'declaration specifier(s)' expected"},
        {"int *;", "1251: invalid declaration"},
        {"static extern int a;", "1266: more than one storage class specified"},
        {"long int a;", "1267: more than one type specifier used"},
        {"const int a;", "1283: 'declaration specifier(s)' expected"},
        {"struct S { int a; }\nint x;", "1002: expected ';' before 'int'", 2},
        {"struct S { int a; }\nstatic void f() {}", "1002: expected ';' before 'static'", 2},
        {"typedef int T; enum { A }\nT x;", "1002: expected ';' before 'identifier'", 2},
        {"string<256> s;", "1326: string capacity must not exceed 255"},
        {"string<-1> s;", "1326: string capacity must not exceed 255"},
        {"typedef int T; typedef int T;\ntypedef long T;", "1277: 'T': identifier redefinition", 2},
        {"int f(int); int f(int);\nint f(char);", "1277: 'f': identifier redefinition", 2},
        {"struct S { int a; }; int S;", "1277: 'S': identifier redefinition"},
        {"struct S; struct S s;", "1327: incomplete type 'struct S'"},
        {"struct S f();", "1327: incomplete type 'struct S'"},
        {"void a;", "1206: type 'void' cannot be used here"},
        {"int a; object a;", "1277: 'a': identifier redefinition"},
        {"int p; property p { int get(); }", "1277: 'p': identifier redefinition"},
        {"property p { }", "1301: invalid property declatation"},
        {"property p { void set(int v); }", "1301: invalid property declatation"},
        {"property p { int Get(); }", "1301: invalid property declatation"},
        {"property p { string get(); void set(string s); } void f() { p[0] = 65; }", "1328: not an l-value"},
        {"property p { int get; }", "1275: term does not evaluate to a function"},
        {"int a;\n#error stop\n", "1101:  stop", 2},
        {std::string("int a;\n\0", 8), "1001: unrecognized token", 2},
        {"int a;\n/* int b;\nint c;\n", "1117: matching '*/' not found", 2},
        {"int a;\n#if 1\nint b;\n#else\n", "1107: matching '#endif' not found", 5},
        {"#if 1\n#else\n#else\n#endif\n", "1103: unexpected '#else' / '#elif'", 3},
    });
    expectAll({{"int len; int val;", "1277: 'val': identifier redefinition"},
               {"void start(int a) { }", "1277: 'start': identifier redefinition"}},
              {"-pp.kph"});
}

TEST_F(Messages, Declarators) {
    expectAll({
        {"__basic __basic int x;", "1264: '__basic' type qualifier used more than once"},
        {"__basic int __basic x;\nint __basic __basic y;", "1264: '__basic' type qualifier used more than once", 2},
        {"int __pcall __syscall f();", "1268: more than one calling convention modifier used"},
        {"int __syscall f();", "1257: missing syscall index"},
        {"int __syscall(65536) f();", "1003: integer constant is too big"},
        {"void __event(-2) f();", "1003: integer constant is too big"},
        {"void __syscall(1) f() { }", "1281: function 'f' already has a body"},
        {"void __syscall(0) f(), __syscall(0) f(),\n__syscall(1) f();", "1277: 'f': identifier redefinition", 2},
        {"void __event(3) f(), __event(3) f(), f(),\n__event(4) f();", "1277: 'f': identifier redefinition", 2},
        {"int f(int, ...);", "1261: var-arg list not supported yet"},
        {"int f(int a = 1, int b);", "1288: missing default value for argument 2"},
        {"int n; int f(int a = n);", "1276: constant expression expected"},
        {"struct S; int f(struct S s);", "1327: incomplete type 'struct S'"},
        {"int a[2][];", "1295: missing subscript"},
        {"int a[-1];", "1296: negative subscript"},
        {"int a[0];", "1297: cannot allocate an array of constant size 0"},
        {"int a[];", "1298: 'a': unknown size"},
        {"int n; int a[n + 1];", "1276: constant expression expected"},
        {"int a[1.5];", "1276: constant expression expected"},
        {"int a[0x40000000];", "1003: integer constant is too big"},
        {"char a[4000000000];", "1003: integer constant is too big"},
        {"struct S a[2];", "1327: incomplete type 'struct S'"},
        {"string s[8000000];", "1003: integer constant is too big"},
        {"struct S { string<1> s[200][300]; }; void f(struct S s);", "1003: integer constant is too big"},
        {"int (*f)(int);", "1321: function pointers are not supported"},
        {"void g(int (*f)(int));", "1321: function pointers are not supported"},
        {"void g(int f(int));", "1321: function pointers are not supported"},
        {"struct { void (*f)(); } s;", "1321: function pointers are not supported"},
        {"int a, &r = a;", "1261: reference variables not supported yet"},
        {"int& r;", "1261: reference variables not supported yet"},
        {"struct { int& r; } s;", "1261: reference variables not supported yet"},
        {"int& f();", "1261: reference variables not supported yet"},
        {"void f(int& * p);", "1261: reference variables not supported yet"},
        {"void f(int& & r);", "1252: reference to reference is illegal"},
    });
}

TEST_F(Messages, StructuresAndEnumerations) {
    expectAll({
        {"struct 1;", "1262: syntax error: 'invalid struct/union specifier'"},
        {"enum;", "1262: syntax error: 'invalid enum specifier'"},
        {"struct S; struct S { };\nstruct S { int b; };", "1277: 'S': identifier redefinition", 2},
        {"struct __basic B { };\nstruct __basic B { };", "1277: 'B': identifier redefinition", 2},
        {"struct S { struct S { int a; } b; };", "1277: 'S': identifier redefinition"},
        {"struct S { int a; }; union S u;", "1277: 'S': identifier redefinition"},
        {"enum E { A }; enum E { B };", "1277: 'E': identifier redefinition"},
        {"enum { A = 0xFFFFFFFF, B };", "1003: integer constant is too big"},
        {"struct S { struct S s; };", "1327: incomplete type 'struct S'"},
        {"struct S { int a[]; };", "1298: 'a': unknown size"},
        {"struct S { char a[0x7FFFFFFF], b; };", "1003: integer constant is too big"},
        {"struct S { int : 3; };", "1311: unnamed bit field"},
        {"struct S { float f : 2; };", "1284: 'S::f': bit field must have integer type"},
        {"struct S { long x : 4; };", "1285: 'S::x': 32-bit bit fields are not supported"},
        {"union U { char x : 9; };", "1286: 'U::x': type of bit field too small for number of bits"},
        {"struct S { int x : 0; };", "1247: invalid bit field"},
        {"struct S { int x : -1; };", "1247: invalid bit field"},
        {"union U { string s; };", "1203: invalid union member type: 'string' is not a POD-type"},
        {"__basic union U { int a; };", "1319: type modifier '__basic' cannot be applied"},
        {"union __basic U { int a; };", "1319: type modifier '__basic' cannot be applied"},
        {"struct __basic B { int* p; };", "1206: type 'int*' cannot be used here"},
        {"struct S { int* p[2]; }; struct S __basic a[2];", "1206: type 'int*' cannot be used here"},
        {"union U { char c; long l; }; struct __basic B { U u; string s; };",
         "1206: type 'union U' cannot be used here"},
        {"#pragma pack(4)\nstruct S { char c; long l; }; S __basic a[2];", "1206: type 'struct S' cannot be used here",
         2},
        {"struct __basic B { int x : 3; };", "1206: type 'int:3' cannot be used here"},
        {"union U { int __basic a[2]; };", "1203: invalid union member type: '__basic int[2]' is not a POD-type"},
    });
}

TEST_F(Messages, Duplicates) {
    expectAll({
        {"enum Motor { OFF, ON };\nenum Led { ON,\n OFF };", "1277: 'ON': identifier redefinition", 2},
        {"int count = 5; enum { count };", "1277: 'count': identifier redefinition"},
        {"typedef int T; enum { T };", "1277: 'T': identifier redefinition"},
        {"enum { A,\nA };", "1277: 'A': identifier redefinition", 2},
        {"void f(int a) { enum { a }; }", "1277: 'a': identifier redefinition"},
        {"struct S { int a; long a; };", "1250: duplicate member 'a'"},
        {"struct S { int a : 3, a : 2; };", "1250: duplicate member 'a'"},
        {"struct S { int a; union { int b; char a; }; };", "1250: duplicate member 'a'"},
        {"struct S { union { int b; char a; }; int a; };", "1250: duplicate member 'a'"},
        {"int f(int a,\n int a) { return a; }", "1282: 'a' is already defined", 2},
        {"property p { int get(); long get(); }", "1277: 'get': identifier redefinition"},
    });
    EXPECT_EQ(
        compile("enum Motor { OFF, ON }; enum Led { ON = 1, OFF = 0 }; enum Side { write, val }; enum { Side = 5 };"
                "struct S { int; int; struct { int a; } x, y; }; void f(int, int); void g() { enum { ON = 7 }; }",
                {"-pp.kph"}),
        "0 ");
}

TEST_F(Messages, Initialisers) {
    expectAll(
        {
            {"int t[] = {};", "1297: cannot allocate an array of constant size 0"},
            {"int t[] = 5;", "1002: expected '{' before 'integer'"},
            {"int v[2] = {1, 2, 3};", "1328: too many initializers"},
            {"int m[2][2] = {1, 2, 3, 4};", "1229: cannot cast from 'char' to 'int[2]'"},
            {"int t[] = {\"a\"};", "1328: cannot cast values"},
            {"char t[1][2] = {\"abc\"};", "1229: cannot cast from 'char[4]' to 'char[2]'"},
            {"int n, v[2] = {n, 1};", "1261: non-const indexed initializers not supported yet"},
            {"int n = {1};", "1328: invalid operator for the operand type(s)"},
            {"int* p = {1, 2, 3};", "1299: invalid initializer"},
            {"char big[65536] = {1};", "1003: integer constant is too big"},
            {"char big[][40000] = {{1}, {2}};", "1003: integer constant is too big"},
            {"int* p = 5;", "1229: cannot cast from 'char' to 'int*'"},
            {"char* c; int* p = c;", "2202: no implicit cast from 'char*' to 'int*'"},
            {"void f() {\n}\nchar* p = \"x\";\nvoid g() {\n}", "1328: invalid pointer assignment", 3},
        },
        {"-pp.kph"});
}

TEST_F(Messages, Functions) {
    expectAll({
        {"int g() { }", "1255: 'g': must return a value"},
        {"int h(int a) { if (a) return 1; }", "1256: 'h': not all control paths return a value"},
        {"int h(int a) { return; }", "1238: invalid return"},
        {"void f() { }\nvoid f() { }", "1281: function 'f' already has a body", 2},
        {"void f() { void g() { } }", "1279: 'g': local function definitions are illegal"},
        {"void f() { x: ; } void g() {\ngoto x;\ngoto x; }\n\n", "1324: undefined label 'x'", 2},
        {"void f(int a) { int a; }", "1282: 'a' is already defined"},
        {"void f() { extern int a; int a; }", "1277: 'a': identifier redefinition"},
        {"void f() {\n", "1263: unexpected end of file", 2},
        {"float x; void f() {\nx = 1;\nx += x;\nx = 2;\n}", "1328: std function '!fadd' not found", 3},
        {"void f(int a) { switch (a) { } }", "1328: std function '!jmptbl' not found"},
    });
    EXPECT_EQ(compile("void g() { } void f() { g; }", {"-w"}),
              "0 t.kc(1) : warning C1325: function or method call operator () missing\n");
}

TEST_F(Messages, NameTheFileThatLacksItsEnd) {
    write("open.kh", "int g;\nint f()\n");
    write("whole.kh", "int h;\n");
    for (const std::string next : {"int a;", "#include \"whole.kh\"", "/* the end */"})
        EXPECT_THAT(compile("#include \"open.kh\"\n" + next),
                    testing::StartsWith("-2 open.kh(2) : error C1002: expected ';' before '"));
    EXPECT_EQ(compile("int a\n#include \"whole.kh\""), "-2 t.kc(1) : error C1002: expected ';' before 'int'\n");
}

// Nothing behind the "#if" is lost.
TEST_F(Messages, WarnOfAMissingEndif) {
    const std::string missing = ") : warning C1107: matching '#endif' not found\n";
    EXPECT_EQ(compile("int a;\n#if 1\nint b;\n"), "0 t.kc(2" + missing);
    write("open.kh", "#ifndef OPEN\n#define OPEN 5\n");
    EXPECT_EQ(compile("#include \"open.kh\"\n#ifdef OPEN\nint a[OPEN];\n#endif"), "0 open.kh(1" + missing);
    EXPECT_EQ(compile("#includeb \"open.kh\"\nint a[OPEN];"), "0 open.kh(1" + missing);
}

// Its line's end closes it, and so it takes in a comma or a parenthesis.
TEST_F(Messages, WarnOfATextWithoutItsClosingQuote) {
    const std::pair<std::string, std::vector<int>> cases[] = {
        {"string days[] = {\"Mon\",\n\"Tue,\n\"Wed\"};", {2}},
        {"#define GREETING \"hello\nstring a = GREETING, b = GREETING;", {1}},
        {"#define TWICE(x) x x\nstring a = TWICE(\"a\n), b = \"b\n;", {2, 3}},
        {"#define SAME(x) x\nstring a = SAME(\n#include \"empty.kh\"\n\"a\n);", {4}},
        {"#if 0\n\"it isn't\n#elif 0\n\"a\n#else\nstring a = \"b\n;\n#endif", {6}},
        {"string a = \"one \\\n line\", b = \"\\\"\"; char c = '\"'; // \"\n/* \" */", {}},
    };
    write("empty.kh", "");
    for (const auto& [source, lines] : cases) {
        std::string warnings;
        for (const int line : lines)
            warnings += text::format("t.kc(%d) : warning C1320: newline in constant\n", line);
        EXPECT_EQ(compile(source, {"-pp.kph"}), "0 " + warnings) << source;
    }
}

TEST_F(Messages, WarnOfATextThatNoStringHolds) {
    const std::string a = "\"" + repeated("a", 200) + "\"", globals = "struct S { char t[300]; } s; string u;\n";
    const std::pair<std::string, const char*> cases[] = {
        {"write(" + a + a + ");", "255 of these 400"},
        {"u = " + a + " + " + a + ";", "255 of these 400"},
        {"write(s);", "255 of these 300"},
        {"u = u + s.t;", "255 of these 300"},
        {"s = u;", "255 of these 300"},
        {"int t[200]; t = u;", "255 of these 400"},
        {"u += s.t;", "255 of these 300"},
        {"string<5> v = " + a + a + ";", "5 of these 400"},
        {"string t[] = {" + a + a + "};", "255 of these 400"},
        {"u = u[0] ? " + a + a + " : u;", "255 of these 400"},
        {"void g(string v = " + a + a + ");", "255 of these 400"},
    };
    for (const auto& [statement, sizes] : cases)
        EXPECT_EQ(compile(globals + "void f() { " + statement + " }", {"-pp.kph"}),
                  text::format("0 t.kc(2) : warning C1329: a string holds only %s bytes\n", sizes));
    for (const std::string& statement :
         {"write(" + a + ");", "char t[] = " + a + a + ";", "string<5> v = " + a + ";",
          std::string("print(sizeof(u + s.t));"), std::string("s.t = u;"), "u = u + " + a + ";"})
        EXPECT_EQ(compile(globals + "void print(long); void f() { " + statement + " }", {"-pp.kph"}), "0 ")
            << statement;
}

TEST_F(Messages, Statements) {
    expectAllInBody({
        {"return 1;", "1238: invalid return"},
        {"break;", "1289: illegal break"},
        {"switch (a) { case 1: continue; }", "1290: illegal continue"},
        {"switch (a) { { case 1: ; } }", "1291: illegal case"},
        {"default: ;", "1292: illegal default"},
        {"switch (a) { default: default: }", "1293: more than one default"},
        {"switch (a) { int i; case 1: }", "1294: local variables at switch scope are not allowed"},
        {"switch (a) { case 1: case 65537: }", "1254: case value '65537' already used"},
        {"switch (a) { case a: }", "1276: constant expression expected"},
        {"switch (1.5) { }", "1322: switch expression value is not an integer type"},
        {"switch (1L) { }", "1323: switch expression values above 2 bytes are not supported"},
        {"switch (a) a = 1;", "1002: expected '{' before 'identifier'"},
        {"x: x: ;", "1277: 'x': identifier redefinition"},
        {"do a++; until (a);", "1002: expected 'while' before 'identifier'"},
        {"static a = 1;", "1283: 'declaration specifier(s)' expected"},
    });
}

TEST_F(Messages, Expressions) {
    expectAllInBody({
        {"a = x;", "1270: 'x': undeclared identifier"},
        {"a = ;", "1002: expected 'expression' before ';'"},
        {"a = 1.5f;", "1002: expected ';' before 'identifier'"},
        {"a = 4294967296;", "1003: integer constant is too big"},
        {"a = 30000 * 30000 * 30000;", "1328: integer overflow"},
        {"a();", "1275: term does not evaluate to a function"},
        {"two();", "1287: function takes 2 argument(s); passed 0 argument(s)"},
        {"two(1, 2, 3);", "1287: function takes 2 argument(s); passed 3 argument(s)"},
        {"two(s);", "1229: cannot cast from 'struct S' to 'int'"},
        {"a = v();", "1229: cannot cast from 'void' to 'int'"},
        {"*(void*)p = v();", "1229: cannot cast from 'void' to 'void&'"},
        {"a = p;", "2202: no implicit cast from 'int*' to 'int'"},
        {"1 = a;", "1328: not an l-value"},
        {"if (a + 1 = a);", "1328: not an l-value"},
        {"(a ? a : s.m) += 2;", "1328: not an l-value"},
        {"(1 ? a : s.m) = 7;", "1328: not an l-value"},
        {"(a + 0) = 7;", "1328: not an l-value"},
        {"(s.m * 1)++;", "1328: not an l-value"},
        {"+a = 7;", "1328: not an l-value"},
        {"string u = \"Port: \" + 80;", "1328: invalid operator for these types"},
        {"two(1)++;", "1328: not an l-value"},
        {"struct S g(); g().m = 5;", "1328: not an l-value"},
        {"struct { int t[2]; } g(); g().t[a]++;", "1328: not an l-value"},
        {"string u; (u + u)[0] = 65;", "1328: not an l-value"},
        {"a = s.x;", "1328: member 'x' not found"},
        {"a = *t;", "1328: invalid operator for this type"},
        {"a = p - t;", "1328: invalid operator for these types"},
        {"void* q; q += 2;", "1328: invalid operator for these types"},
        {"void* q; q++;", "1328: invalid operator for these types"},
        {"struct Unknown* q; q = q - 1;", "1328: invalid operator for these types"},
        {"struct Unknown* q; &q[1];", "1328: invalid operator for these types"},
        {"struct Unknown *q, *r; *q = *r;", "1327: incomplete type 'struct Unknown'"},
        {"void *q, *r; *q = *r;", "1206: type 'void' cannot be used here"},
        {"struct Unknown* q; string u = *q;", "1327: incomplete type 'struct Unknown'"},
        {"struct Unknown* q; two(1, a ? *q : *q);", "1327: incomplete type 'struct Unknown'"},
        {"struct { int b : 4; } u; p = &u.b;", "1328: cannot take an address of a bit field"},
        {"struct B { enum { A } b : 4; } *q; &q->b;", "1328: cannot take an address of a bit field"},
        {"unsigned char u[4]; string v = \"a\" + u;", "1328: invalid operator for these types"},
        {"void row(unsigned char __basic (&r)[4]); unsigned char u[4]; row(u);",
         "1229: cannot cast from 'unsigned char[4]' to '__basic unsigned char[4]&'"},
        {"a = 1 + T;", "1273: 'T': illegal use of this type as an expression"},
        {"a = sizeof(struct Unknown);", "1327: incomplete type 'struct Unknown'"},
        {"(int&)a;", "1261: reference variables not supported yet"},
        {"a ? v : v;", "1321: function pointers are not supported"},
    });
    for (const char* use : {"lamp;", "a = lamp;", "lamp = 1;", "lamp + 1;", "if (lamp);", "!lamp;", "a && lamp;",
                            "two(lamp);", "lamp++;", "--lamp;", "sizeof lamp;", "a ? lamp : 1;", "switch (lamp) { }"})
        expectAllInBody({{use, "1249: must be r-value"}});
}

TEST_F(Messages, NestingHasALimit) {
    const std::pair<const char*, const char*> cases[] = {
        {"int a = ", "("},    {"int a = ", "-"},         {"int a = ", "(int)"},  {"int a = ", "sizeof "},
        {"int a = ", "a = "}, {"int a = ", "a ? 1 : "},  {"int a = ", "++"},     {"int ", "("},
        {"int ", "*"},        {"int a", "[1]"},          {"int f", "(int g"},    {"", "struct {"},
        {"void f() ", "{"},   {"void f() {", "if (1) "}, {"", "string<sizeof("}, {"", "enum { A = sizeof("},
    };
    for (const auto& [head, level] : cases)
        expectAll({{head + repeated(std::string(level) + " ", 3000), "1262: syntax error: 'nesting is too deep'"}});
    EXPECT_EQ(compile("int a = " + repeated("(", 900) + "1" + repeated(")", 900) + ";"), "0 ");
}

TEST_F(Messages, Headers) {
    write("bad.kbh", "Const A = 1\r\nDeclare x As Unheard\r\n");
    write("half.kh", "int a;\nint b");
    expectAll({
        {"\n#includeb \"none.kbh\"\n", "1113: cannot find include file: 'none.kbh'", 2},
        {"#includepp <none.kbh>\n", "1113: cannot find include file: 'none.kbh'"},
        {"#includeb 5\n", "1002: expected 'literal' before 'integer'"},
    });
    EXPECT_EQ(compile("#includeb \"bad.kbh\"\n"), "-2 bad.kbh(2) : error C1262: syntax error: 'Unheard'\n");
    EXPECT_EQ(compile("", {"-pbad.kbh"}), "-2 bad.kbh(2) : error C1262: syntax error: 'Unheard'\n");

    for (const auto& [extension, line] : {std::pair{"kh", "#include \"h%d.kh\"\n"}, {"kbh", "Include \"h%d.kbh\"\n"}})
        for (int header = 0; header <= 40; ++header) {
            const std::string next = header < 40 ? text::format(line, header + 1) : "";
            write(text::format("h%d.%s", header, extension), next + next + std::string(100'000, '\n'));
        }
    EXPECT_THAT(compile("#include \"h0.kh\"\n"), testing::EndsWith(": error C1101: files are included without end\n"));
    EXPECT_THAT(compile("#includeb \"h0.kbh\"\n"),
                testing::EndsWith(": error C1328: files are included without end\n"));

    write("outer.kbh", "Include \"sub/middle.kbh\"\nDeclare y As Later\n");
    write("sub/middle.kbh", "\n\nInclude \"inner.kbh\"\n");
    EXPECT_EQ(compile("", {"-pouter.kbh"}), "-2 sub/middle.kbh(3) : error C1262: syntax error: '\"inner.kbh\"'\n");
    write("sub/inner.kbh", "\nConst B = 1 + Unknown\n");
    EXPECT_EQ(compile("", {"-pouter.kbh"}), "-2 sub/inner.kbh(2) : error C1262: syntax error: 'Unknown'\n");
    const std::pair<std::string, std::string> refusals[] = {
        {"\n#error \"no board\"\nConst A = 1\n", "2) : error C1262: syntax error: '#error \"no board\"'"},
        {"Const A = 1\n\nDim = 5\n", "3) : error C1262: syntax error: '='"},
        {"#if 0\nConst A = 1\n", "3) : error C1263: unexpected end of file"},
        {"Type T\n a As Byte\n", "3) : error C1263: unexpected end of file"},
        {"Declare 5 As Word\n", "1) : error C1262: syntax error: '5'"},
        {"Enum E\n 1\nEnd Enum\n", "2) : error C1262: syntax error: '1'"},
        {"Declare a(0x10) As Byte\n", "1) : error C1262: syntax error: '0'"},
        {"Enum E\n A = 1 / 0\nEnd Enum\n", "2) : error C1262: syntax error: 'A'"},
        {"Enum E\n A = 4294967295\n B\nEnd Enum\n", "3) : error C1262: syntax error: 'B'"},
        {"\n#if MAX > 2\n#endif\n", "2) : error C1262: syntax error: 'MAX'"},
        {"\n#if MASK > 2\n#endif\n", "2) : error C1262: syntax error: 'MASK'"},
    };
    for (const auto& [header, message] : refusals) {
        write("refused.kbh", header);
        EXPECT_EQ(compile("#define MAX(a, b) a\n#define MASK (1 << 3)\n#includeb \"refused.kbh\"\nint a;"),
                  "-2 refused.kbh(" + message + "\n");
    }

    // Those with a wrong number only matter where they are used.
    write("numbers.kbh", "Const A = 491234567890\nConst B = 5 And &H100000000\nConst C = 1e39\nConst D = 0x10\n"
                         "Const E = `ABCDE`\nConst F = A + 1\nConst G = 10L\nConst H = 1.5f\n");
    for (const std::string name : {"A", "B", "C", "D", "E", "F"})
        EXPECT_EQ(compile("#includeb \"numbers.kbh\"\nvoid f() { if (" + name + ") return; }"),
                  "-2 t.kc(2) : error C1262: syntax error: '" + name + "'\n");
    EXPECT_EQ(compile("#includeb \"numbers.kbh\"\nint a[G]; float b = H;"), "0 ");

    EXPECT_EQ(compile("", {"-fhalf.kh"}), "-2 half.kh(2) : error C1002: expected ';' before 'EOF'\n");
}

TEST_F(Messages, Pages) {
    write("narrow.kph", "Syscall(1) !gotohtml(place As Word)\nSyscall(2) !finalgotohtml(place As Word)\n");
    expectAll(
        {
            {"a<? goto x; ?>b\n<? int i; ?>", "1324: undefined label 'x'"},
            {"a\n<? if (1) { ?>b", "1263: unexpected end of file", 2},
            {"<? void f() { } ?>", "1279: 'f': local function definitions are illegal"},
            {repeated("x", 65531) + "<? int i; ?>b", "1003: integer constant is too big"},
        },
        {"-h", "-pnarrow.kph"});
    EXPECT_EQ(compile(repeated("x", 65530) + "<? int i; ?>b", {"-h", "-pnarrow.kph"}), "0 ");
}

TEST(ErrorProvider, DescribesAnyRecordOfItsDomain) {
    const auto text = [](int code, const auto&... arguments) {
        cevo::SetCompilerError(cevo::ECompilerError(code), arguments...);
        return std::string(orx::err::GetLastErrorDescription().GetView());
    };
    EXPECT_EQ(text(1233), "C parser error #1233)");
    EXPECT_EQ(text(1306, "A"), "constructor should be declared as 'A::A()'");
    EXPECT_EQ(text(1211, 16, 17, 255), "function address (10:11) is out of module code range (0:ff)");
    EXPECT_EQ(text(1231, 4), "index '4' out of bounds of type ''");
    EXPECT_EQ(text(1287), "function takes  argument(s); passed  argument(s)");
}
