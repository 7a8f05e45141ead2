#pragma once

// `path` and all locals lie above 64 KB.
constexpr const char* basicProgram = R"(Type point
    x As Short
    label As String(8)
End Type
Dim filler(2, 127) As String
Dim more As String
Dim path(2) As point
Function twice(ByRef n As Short) As Short
    n = n * 2
    twice = n
End Function
Sub wait()
    DoEvents
End Sub
Sub on_sys_init()
    Dim count As Short = 21
    Dim name As String(10) = "abc"
    twice(count)
    path(1).x = count
    While True
        wait()
    Wend
End Sub
Sub on_sys_timer()
    filler(1, 2) = "tick"
End Sub
)";

// What follows `filler` lies above 64 KB.
constexpr const char* cProgram = R"(enum state_t { IDLE, BUSY, LOST = -300 };
struct node { int value; struct node* next; };
struct flags { unsigned low : 3; int middle : 5; unsigned high : 8; };
union either_t { unsigned word; unsigned char bytes[2]; };
char filler[256][256];
unsigned m[2][3];
struct node nodes[3];
struct flags bits;
float ratio;
enum state_t state;
int inspect(struct node* p, char letter, void* any) {
    static int calls;
    union either_t either;
    either.word = 0x1234;
    calls++;
    bits.low = 2;
    { int letter = 5;
      p = p->next; }
    return calls;
}
void on_sys_init() {
    int i;
    for (i = 0; i < 3; i++) nodes[i].value = 7 + i;
    nodes[0].next = &nodes[2];
    nodes[2].next = &nodes[1];
    m[1][2] = 60000;
    bits.low = 5; bits.middle = -3; bits.high = 200;
    ratio = 1.2345678;
    state = BUSY;
    inspect(&nodes[0], 'A', &m);
}
)";
