#include "testing/machine/program_machine.h"

#include <gtest/gtest.h>

TEST(Statements, BranchesAndLoops) {
    expectAllInC(
        "int i, n;",
        {
            {"if (i) print(1); else if (n) print(2); else print(3); if (!i) if (n) print(4); else print(5);", "3 5"},
            {"if (!i) do print(1); while (i); else print(2); if (0) print(3); if (0.5) print(4);", "1 4"},
            {"while (i < 9) { if (++i == 2) continue; if (i == 4) break; print(i); } while (0) print(9);", "1 3"},
            {"do { if (++i == 2) continue; print(i); } while (i < 3 || n++ < 1); do break; while (1);", "1 3 4"},
            {"for (i = 0; i < 5 && !n; i++) { if (i == 1) continue; if (i == 3) break; print(i); } print(i);", "0 2 3"},
            {"for (int i = 5, j = 7; i < j; i++, j--) print(i); print(i);", "5 0"},
            {"for (;;) { if (++i < 3) continue; break; } print(i); for (; i < 5;) i++; print(i); for (; 0; i++); "
             "print(i);",
             "3 5 5"},
            {"for (i = 0; i < 2; i++) for (n = 0; ; n++) { if (n > i) break; print(i * 10 + n); }", "0 10 11"},
            {"for (i = 0; i < 2; i++) { string s; s += \"x\"; write(s); }", "x x"},
            {"int i = 1; { int i = 2; { long i = 3; print(i); } print(i); } print(i); ;;{}", "3 2 1"},
            {"print(1); doevents; if (!i) return; print(2);", "1"},
        });
}

TEST(Statements, AGotoConstructsTheStringsThatItPasses) {
    expectAllInC(
        "struct S { int n; string<2> names[2]; }; int i;",
        {
            {"{ long dirt = -1; } goto in; { string<4> s; int z; in: z = 7; s = \"abcdefgh\"; write(s); print(z); }",
             "abcd 7"},
            {"goto in; S s; in: s.names[1] = \"abc\"; write(s.names[1]);", "ab"},
            {"for (; i < 3; i++) { string<1> a = \"a\"; if (i == 0) goto out; string<3> s = \"b\"; if (i == 1) goto "
             "out;"
             "s += \"c\"; out: write(a + s); }",
             "a ab abc"},
            {"{ string<2> s; back: s += \"abc\"; write(s); } { long dirt = -1; if (!i++) goto back; }", "ab ab"},
            {"string<3> s; again: s += \"a\"; string<3> t; if (++i < 2) goto again; write(s);", "aa"},
            {"goto in; switch (i) { case 0: print(0); case 1: string<1> s; in: s = \"ab\"; write(s); }", "a"},
        });
}

TEST(Statements, Jumps) {
    expectAllInC("int i; int spin(int n) { for (;;) if (++n > 3) return n; } "
                 "int hop(int n) { goto b; a: n++; goto c; b: goto a; c: return n; }",
                 {
                     {"again: print(i); if (++i < 3) goto again; goto end; print(9); end:", "0 1 2"},
                     {"goto in; while (i < 2) { print(7); in: a: b: print(i++); }", "0 7 1"},
                     {"goto in; for (i = 9; i < 2; i++) { print(7); in: print(i); } print(8);", "0 7 1 8"},
                     {"for (;;) while (1) goto out; out: print(spin(0)); print(hop(1));", "4 2"},
                 });
}

TEST(Statements, Switches) {
    expectAllInC(
        "int i; char c = -1; enum Colour { RED, BLUE = 300 } colour = BLUE; "
        "int name(int n) { switch (n) { case 1: return 10; default: return 30; case -2: return 20; } }",
        {
            {"for (i = 0; i < 5; i++) switch (i) { case 3: print(3); case 1: print(1); break; case 2: continue; "
             "default: print(9); }",
             "9 1 3 1 9"},
            {"print(name(1)); print(name(-2)); print(name(5));", "10 20 30"},
            {"switch (i) { case 1: print(1); } switch (i) { } switch (i) { default: print(2); } print(3);", "2 3"},
            {"switch (i) { case 0: print(0); default: print(1); } print(2);", "0 1 2"},
            {"switch (c) { case 255: print(1); break; case -1: print(2); } switch (colour) { case RED: case BLUE: "
             "print(3); }",
             "2 3"},
            {"switch (i + 1) { print(0); case 1: int n = 4; string s = \"s\"; print(n); write(s); case 2: int n = 5; "
             "print(n); }",
             "4 s 5"},
            {"switch (i) { case 0: switch (c) { case -1: print(1); break; default: print(2); } print(3); break; case "
             "1: print(4); }",
             "1 3"},
            {"goto b; a: switch (i) { case 1: print(1); case 2: print(2); } print(3); return; b: goto a;", "3"},
            {"goto in; switch (i) { case 1: print(1); in: print(2); break; case 2: print(3); } print(4);", "2 4"},
            {"switch (i) { early: print(7); return; case 0: print(0); goto early; case 1: print(1); }", "0 7"},
            {"lamp.level = 2; switch (lamp.level) { case 1 + 1: print(2); } switch (5) { case 5: print(5); }", "2 5"},
        });
}
