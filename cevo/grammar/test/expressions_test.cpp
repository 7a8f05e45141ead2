#include "testing/machine/program_machine.h"

#include <gtest/gtest.h>

TEST(Expressions, NumbersInEveryForm) {
    expectAllInC(
        "", {
                {"print(0x1F); print(0b101); print(101b); print(0FFh); print(017); print(09);", "31 5 5 255 15 9"},
                {"print('a'); print('\\n'); print('ab'); print(true + true); print(false);", "97 10 24930 2 0"},
                {"printReal(1.5); printReal(2e3); printReal(1.25e-2);", "1.5 2000 0.0125"},
                {"printUnsigned(4000000000); print(4000000000 > 0); print(4000000000L / 2); print(0xFFFFFFFF > 1);",
                 "4000000000 1 2000000000 1"},
                {"print(sizeof 127); print(sizeof 200); print(sizeof 300); print(sizeof 40000); print(sizeof 70000);",
                 "1 1 2 2 4"},
                {"print(sizeof 1U); print(sizeof 1L); print(sizeof 1UL); print(sizeof(1 < 2)); print(-2147483648);",
                 "1 4 4 1 -2147483648"},
            });
}

TEST(Expressions, Operators) {
    expectAllInC(
        "int a = 17, b = 5, c = -3; long l = 100000; float x = 2.5;",
        {
            {"print(a + b * c); print((a + b) * c); print(a - b - c); print(a / b); print(a % b); print(a / c);",
             "2 -66 15 3 2 -5"},
            {"print(a << 2 + 1); print(a >> 1); print(a & b | 8 ^ 2); print(~b); print(-c); print(+c); print(- -a);",
             "136 8 11 -6 3 -3 17"},
            {"print(a < b); print(a <= 17); print(a > c); print(b >= a); print(a == 17); print(a != 17); print(1 < a "
             "== 1);",
             "0 1 1 0 1 0 1"},
            {"print(l * c); print(l / b); print(l % 7); print(l << 4); print(-l); print(~l); print(l > a);",
             "-300000 20000 5 1600000 -100000 -100001 1"},
            {"printReal(x * a); printReal(a / x); printReal(-x); print(x > 2); print(x * 3); printReal(l + x);",
             "42.5 6.8 -2.5 1 7 100002"},
            {"a += 3; a -= b - c; a *= 4; a /= 5; print(a); a %= 5; a <<= 4; a >>= 1; a |= 7; a &= 0x2E; a ^= 3; "
             "print(a);",
             "9 37"},
            {"print(a++); print(a); print(++a); print(a--); print(--a); x++; printReal(x); print(l++ + 1); print(l);",
             "17 18 19 19 17 3.5 100001 100001"},
            {"a = b = c; print(a); print(b); print((a = 1, b = 2, a + b)); char t[(a, 3)]; print(sizeof t);",
             "-3 -3 3 3"},
            {"print((char)300); print((unsigned char)c); print((int)x); print((unsigned)c); printReal((float)a / 2);",
             "44 253 2 65533 8.5"},
            {"print(sizeof a++); print(a); print(sizeof(long)); print(sizeof(int[3])); print(sizeof(a < b || c));",
             "2 17 4 6 1"},
        });
}

TEST(Expressions, NothingIsPromoted) {
    expectAllInC(
        "unsigned char u = 0; char c = -1; int i = 30000; bool b;",
        {
            {"print((unsigned)(u - 1)); print(c < 200); print(c < 100); print(c < 300); print(sizeof(u << 2L));",
             "65535 0 1 1 4"},
            {"print((int)(i + i)); print(i + 1L * i); print(sizeof(c + c)); print(sizeof -c);", "-5536 60000 2 2"},
            {"b = 2; print(b); b = 256; print(b); b = i > 0; print(b);", "2 1 1"},
        });
}

// The registers of one of the devices have more than an unsigned's 16 bits.
TEST(Expressions, AnUnsignedEqualsTheNegativeNumberThatItHolds) {
    expectAllInC(
        "unsigned find() { return -1; } unsigned head, u = 65535, crc = 0x1234, received = 0xEDCB, *p = &u; int i = "
        "-1; "
        "char c = -1; unsigned char one = 1, two = 2; enum { NONE = -1 }; struct { int s : 12; unsigned w : 16; } f;",
        {
            {"print(find() == -1); print(-1 != find()); print(u == i); print(u == c); print(*p == i); print(i == *p);",
             "1 0 1 1 1 1"},
            {"print(head - 1 == -1); print(~head == -1); print(one - two == i); print(u - 1 == -2); print(u == NONE);",
             "1 1 1 1 1"},
            {"print(~crc == received); print(head - 1 == u); print(u + 1 == head); print((u & 255) == i);", "1 1 1 0"},
            {"print(u < i); print(u <= i); print(u > -2); print(head < -1); print(head >= c);", "0 1 1 1 0"},
            {"f.s = f.w = -1; print(f.s == f.w); print(f.w == -1); switch (find()) { case -1: print(7); }", "1 1 7"},
            {"print(crc + received > 60000); print(u == 65535); print(one - two == 0); print(i == 70000);", "1 1 0 0"},
        });
    // What is calculated there is more or less than others with all its bits.
    EXPECT_EQ(ProgramMachine(24, 32, Language::c)
                  .run("int width = 320, height = 240; unsigned most = 50000;\n"
                       "void start() { if (width * height > most) write(\"large\"); }"),
              "large");
}

TEST(Expressions, ABoolKeepsTheTruthOfWhatIsWider) {
    expectAllInC(
        "int status = 0x100, none, *p = &status; long l = 65536; float x = 0.5; string s = \"512\"; "
        "bool test(int bits) { return status & bits; } int kept(bool b) { return b; } "
        "struct { bool flag : 1; bool other : 1; } f; unsigned char two = 2;",
        {
            {"bool b = status; print(b); b = l; print(b); b = x; print(b); b = -0.0; print(b); b = s; print(b); b = "
             "(bool)p; "
             "print(b);",
             "1 1 1 0 1 1"},
            {"print(test(0x100)); print(test(0xFF)); print(kept(*p)); print(kept(l)); print(kept(x)); "
             "print(kept(none));",
             "1 0 1 1 1 0"},
            {"print((bool)status); print((bool)(status & 0x200)); print((bool)x); print(kept(0x300)); print((bool)0L);",
             "1 0 1 1 0"},
            {"f.flag = status; f.other = two; print(f.flag); print(f.other); f.flag = none; print(f.flag);", "1 1 0"},
            {"lamp.level = 0x400; bool b = lamp.level; print(b); print(kept(lamp.level)); b = two; print(b);", "1 1 2"},
            {"bool b = 1; b++; print(b); b &= 0x200; print(b); b |= 0x200; print(b); bool t[2] = {256, 0}; "
             "print(t[0]);",
             "1 0 1 1"},
        });
}

TEST(Expressions, ConditionsAsValues) {
    expectAllInC(
        "int a = 1, b = 2, c = 3, d = 4, x, t[2] = {7, 8}; int said(int n) { print(n); return n; } "
        "bool less(int p, int q) { if (p) return p < q; return false; }",
        {
            {"print((a < b) + (c < d)); print((a > b) + (c < d) * 2); print((a < b) == (d < c)); print((int)-(a < b));",
             "2 2 0 -1"},
            {"x = c ? a < b : d; print(x); x = !c ? d : a > b; print(x); x = 1 ? a < b : d > c; print(x);", "1 0 1"},
            {"x && said(1); a && said(2); a || said(3); x || said(4); !(x && said(5)); (a || said(6)), said(7);",
             "2 4 7"},
            {"print(a && b && c); print(a && x && c); print(x || x || b); print(a && x || c && d); print((x || a) && "
             "x);",
             "1 0 1 1 0"},
            {"print(!a); print(!!c); print(!!!c); print(!(x || x) && c); print(!(a && x)); print(!0); print(0 || 0.5);",
             "0 1 0 1 1 1 1"},
            {"print(t[a < b]); print(t[a && x]); x += a < b; print(x); print(less(a, b)); print(less(d, c));",
             "8 7 1 1 0"},
            {"print((a && b) + said(5)); print(!a + said(6)); print((a < b, c > d));", "5 6 6 6 0"},
            {"string s = a < b; write(s); float f = a && b; printReal(f); t[x] = a || b; print(t[0]);", "1 1 1"},
            {"for (x = 0; x < 2; x++, x > 1 && said(9)) said(x);", "0 1 9"},
        });
}

TEST(Expressions, Conditionals) {
    expectAllInC(
        "int yes = 1, no, t[3] = {1, 2, 3}, u[2] = {4, 5}; char m = -1; void say(int n) { print(n); } "
        "struct P { int x; string<3> s; } p = {1, \"p\"}, q = {2, \"q\"};",
        {
            {"print(no ? 1 : 200); print(yes ? m : 200); print(sizeof(no ? m : 200)); print(no ? 1 : no ? 2 : 3);",
             "200 -1 2 3"},
            {"printReal(no ? 1L : 1.5); printReal(yes ? 1.5 : 1L); print(yes ? -300 : 40000); print(no ? 70000 : m);",
             "1.5 1.5 65236 -1"},
            {"int* r = yes ? t : u; r[0] = 9; print(t[0]); print((no ? t : u)[1]); r = no ? r : 0; print(r == 0);",
             "9 5 1"},
            {"yes ? say(1) : say(2); no ? say(3) : say(4); 1 ? say(5) : say(6); 0 ? say(7) : say(8); (void)say(9);",
             "1 4 5 8 9"},
            {"write(yes ? \"one\" : \"three\"); write(no ? \"one\" : \"three\"); write(no ? p.s : \"longer\");",
             "one three longer"},
            {"print(0.5 ? 1 : 2); print(0.0 ? 1 : 2); print(sizeof(1 ? 1 : 1L)); char c[2 > 1 ? 3 : 4]; print(sizeof "
             "c);",
             "1 2 1 3"},
            {"print((no ? p : q).x); write((yes ? p : q).s);", "2 p"},
            {"for (int i = 0; i < 6; i += 1 ? 2 : (say(9), 1), i += no ? 5 : sizeof(no++)) say(i); say(no);", "0 4 0"},
        });
}

TEST(Expressions, PointersAndArrays) {
    expectAllInC(
        "int t[4] = {1, 2, 3, 4}, m[2][3] = {{1, 2, 3}, {4, 5, 6}}, i = 1, *p, **pp; "
        "struct Node { long value; struct Node* next; } first, second; "
        "int sum(int a[], int n) { int s = 0; while (n--) s += *a++; return s; }",
        {
            {"p = t; print(*p); print(p[2]); print(*(p + 3)); print(*(i + p)); p += 3; print(*--p); print(p[-1]);",
             "1 3 4 2 3 2"},
            {"p = &t[3]; int* q = t + i; print(p - q); print(q - p); print(q < p); print(p == q + 2); print(!p);",
             "2 -2 1 1 0"},
            {"pp = &p; *pp = &i; **pp = 7; print(i); void* v = p; print(*(int*)v); print(*(char*)v);", "7 7 7"},
            {"print(m[i][i + 1]); m[0][i] = 9; print(m[0][1]); print(sizeof m[0]); print(sum(m[1], 3));", "6 9 6 15"},
            {"int (*row)[3] = m; print((*row)[1]); row++; print(row[0][2]); print(sizeof *row);", "2 6 6"},
            {"int (*row)[3] = m + 1; print(row[-1][1UL]);", "2"},
            {"int* all[2]; all[0] = &i; all[1] = t; print(*all[0] + all[1][3]); print(sum(t, 4));", "5 10"},
            {"first.next = &second; first.next->value = 70000; first.next->value++; print((*first.next).value);",
             "70001"},
            {"print(\"0123456789ABCDEF\"[i + 10]); print(\"ab\"[1]); print((int)&((struct Node*)0)->next);", "66 98 4"},
        });
}

TEST(Expressions, Strings) {
    expectAllInC(
        "string s = \"ab\"; string<3> small; int n = 42; string twice(string text) { return text + text; } "
        "void shout(string& text) { text += \"!\"; }",
        {
            {"write(s + \"c\" + s); s = \"x\" + s; write(s); small = s + s; write(small); write(\"a\" \"b\\x41\");",
             "abcab xab xab abA"},
            {"print(s == \"ab\"); print(s < \"b\"); print(s != s); print(s[1]); s[0] = 'X'; write(s);", "1 1 0 98 Xb"},
            {"s = n; write(s + \"!\"); n = s + \"0\"; print(n); s = \"1.5\"; float f = s; printReal(f);",
             "42! 420 1.5"},
            {"write(twice(s)); shout(s); write(s); write(twice(twice(\"z\"))); write(stri(n) + chr(65));",
             "abab ab! zzzz 42A"},
            {"char* p = s; print(p[1]); char t[3] = \"hi\"; print(sizeof \"hi\"); print(sizeof small); print(t[1]);",
             "98 3 5 105"},
            {"write(\"a\"\n#define X\n\"b\"); write(__FUNCTION__); string<2 + 1> t = \"abcd\"; write(t);",
             "ab start abc"},
        });
}

TEST(Expressions, Calls) {
    expectAllInC(
        "int add(int a, int b = 10, long c = 100) { return a + b + c; } "
        "void swap(int& a, int& b) { int t = a; a = b; b = t; } void advance(int*& p) { p++; } "
        "struct P { int x; long y; }; struct P make(int x) { struct P p; p.x = x; p.y = x * 2; return p; } "
        "long total(struct P p) { p.x++; return p.x + p.y; } int later(int); "
        "int next() { static int n = add(1), calls; calls++; return n++ + calls; } "
        "int unnamed(int, char) { return 1; } int later(int n) { return sizeof later(n) + n; } "
        "int (*rows(int (*m)[2]))[2] { return m + 1; }",
        {
            {"print(add(1)); print(add(1, 2)); print(add(1, 2, 3)); print(add(add(1, 1, 1), add(2, 2, 2), 0));",
             "111 103 6 9"},
            {"int a = 1, t[2] = {2, 3}; swap(a, t[a]); print(a); print(t[1]); int* p = t; advance(p); print(*p);",
             "3 1 1"},
            {"struct P p = make(3); print(total(p)); print(p.x); print(make(4).y - p.x * p.x); print(total(make(1)));",
             "10 3 -1 4"},
            {"print(next()); print(next()); print(unnamed(1, 2)); print(later(1));", "112 114 1 3"},
            {"int m[2][2] = {{1, 2}, {3, 4}}; print((*rows(m))[1]);", "4"},
            {"int later(int); print(later(2));", "4"},
        });
}

TEST(Expressions, ObjectsAndProperties) {
    const std::string header = ProgramMachine::platformHeader();
    const auto getter = text::leadingNumber(header.substr(header.find("Get = Syscall(") + 14));
    expectAllInC(
        text::format("#define GET %d\n", getter) +
            "void __syscall(GET + 1) light::dim(unsigned level); object light, light; "
            "property light::level { unsigned __syscall(GET) get(); void __syscall(GET + 1) set(unsigned level); } "
            "int light::twice(int n); int light::twice(int n) { return n * 2; } "
            "int before = 1, light::count; int light::count = 3; "
            "int kept; property plain { int get(); ; void set(int value); }; "
            "int get() { int local = kept; return local; } void set(int value) { kept = value + 1; }",
        {
            {"lamp.level = 5; lamp.level += 2; print(lamp.level++); print((lamp).level * 2); print(sizeof lamp.level);",
             "7 16 2"},
            {"light.dim(3); print(light.level); light.level = lamp.level > 2; if (light.level) print(lamp.level);",
             "3 1"},
            {"print(light.twice(4)); light.count++; print(light.count); print(before);", "8 4 1"},
            {"int mine = 9; plain = 4; print(plain); print(mine);", "5 9"},
            {"int lamp = 3, write = 4; print(lamp + write);", "7"},
        });
}
