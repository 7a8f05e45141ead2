#pragma once

#include "testing/parsing/parsing.h"

#include <gmock/gmock.h>

struct Parsing : LanguageParsing {
    explicit Parsing(const Ref<IKvModule>& imported = nullptr, std::string path = "/project/main.kc")
        : LanguageParsing(servedC, imported, path) {}

    Parsing& parse(std::string_view text, EKvParse kind = EKvParse_Module) {
        return LanguageParsing::parse(text, kind), *this;
    }

    // Its globals, and behind " ! " its marks.
    std::string outcome() const { return globals() + (marks().empty() ? "" : " ! " + marks()); }
    bool isAtGlobalScope() const {
        return com::get(*com::get(*module, &IKvModule::get_ScopeMgr), &IKvScopeMgr::get_IsGlobalScope);
    }
};

struct Case {
    std::string text, outcome;
};

// The compiler takes it, on top of the platform.
inline constexpr std::string_view everyConstruct = R"(#define TWICE(x) ((x) * 2)
#if __KAVOR_C_MAJOR__ < 5
this is left out
#endif
typedef unsigned char BYTE; // a comment
enum Kind { NONE = -1, ROUND = TWICE(100), SQUARE, };
enum Wide { WIDEST = 4000000000 } wide;
struct Node;
struct Node* head;
struct Node {
    enum Kind Kind; /* hides nothing */
    Kind other;
    struct Tag { char c; long l; } tag;
    union { int word; BYTE bytes[2]; };
    unsigned low : 3, high : 5, next9 : 9;
    string<2 * 8> name;
    Node *next, *list[2];
} first = {ROUND, NONE, {'a', 1L},};
#pragma pack(4)
struct Aligned { char c; long l; char d; } aligned;
#pragma pack(1)
struct __basic Record { BYTE flag; string<4> text; } record;
__basic int row[] = {1, 2, 3,};
char text[] = "a\n" "\x41";
int grid[][sizeof(Tag) - 2] = {{1, 2}, {3}}, (*rows)[3];
extern float scale;
float scale = 1.5e-3;
object gadget;
int __syscall((1000 + 1), "gadget.kpl" +) gadget::poke(Node& at, int what = -1);
property gadget::armed { bool __syscall(1002) get(); void __syscall(1003) set(bool armed); }
void __event(100) on_probe(BYTE level);
static long area(Node* list[], int i) {
    struct Tag { int local; } tag = {1};
    return list[i]->next->tag.l * (long)tag.local + (*list[0]).list[1]->word;
}
void on_probe(BYTE level) {
    static int calls = 0;
again:
    for (int i = 0; i < level; i++)
        if (i == 3 && !gadget.armed) continue;
        else if (i > 4 || ~i << 1 != 6) break;
        else calls += i ? gadget.poke(first) : -i;
    if (level) do doevents; while (--level); else last: goto again;
    switch (first.Kind) {
    case ROUND: char scale;
    case SQUARE + 1: break;
    default: while (calls % 2) calls = area(first.list, 0), display.print(__FUNCTION__, 0, 0);
    }
}
)";
