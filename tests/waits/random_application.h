#pragma once
// An application made from a seed: procedures in both languages that call each other and wait in DoEvents at any depth,
// below the initialisation, event handlers and pages, or below what nobody calls. Each looks after its parameters and
// variables, its callees' results and what they change by reference, around every call and every wait, and tells
// wrong() its number:
//
//     Function p4(a As Word, t As String(9), b As Word, ByRef n As Word) As Word
//
// gives a + len(t) + b + 44, and adds 5 to n.

#include "system/text.h"

#include <map>
#include <random>
#include <string>
#include <vector>

class RandomApplication {
public:
    explicit RandomApplication(uint32_t seed) : random_(seed) { make(); }

    std::map<std::string, std::string> files; // the sources
    std::vector<std::string> answers;         // of the pages "0.html", "1.html", ...
    uint16_t first = 0;                       // the value of this variable of the application

private:
    // Who may be in a procedure while it waits. The linker refuses two event handlers; pages and the initialisation may
    // always be.
    enum User { timer, button, key, start, handlerCount, pages = handlerCount, nobody, userCount };

    struct Procedure {
        bool isC = false, waits = false;
        User user = pages;
        bool takesText = false, takesNumber = false, changesNumber = false, changesText = false;

        std::string parameters() const {
            return text::format("a As Word%s%s%s%s", takesText ? ", t As String(9)" : "",
                                takesNumber ? ", b As Word" : "", changesNumber ? ", ByRef n As Word" : "",
                                changesText ? ", ByRef s As String" : "");
        }
        std::string parametersInC() const {
            return text::format("unsigned a%s%s%s%s", takesText ? ", string<9> t" : "",
                                takesNumber ? ", unsigned b" : "", changesNumber ? ", unsigned& n" : "",
                                changesText ? ", string& s" : "");
        }
    };

    // The statements of a procedure. Its number `a` differs from call to call.
    struct Body {
        bool isC;
        User user;
        int number; // which wrong() gets; it calls only the procedures behind it
        bool waits = false;
        std::string text{};
        std::vector<std::string> checks{};
        int variables = 0;

        void add(const std::string& statement) { text += "    " + statement + (isC ? ";\n" : "\n"); }
        void define(const std::string& inBasic, const std::string& inC, const std::string& name,
                    const std::string& value) {
            add(isC ? text::format("%s %s = %s", inC, name, value)
                    : text::format("Dim %s As %s = %s", name, inBasic, value));
        }
        void defineNumber(const std::string& name, const std::string& value) {
            define("Word", "unsigned", name, value);
        }
        void defineText(const std::string& name, const std::string& value, int capacity = 9) {
            define(text::format("String(%d)", capacity), text::format("string<%d>", capacity), name, value);
        }
        std::string check(const std::string& name, const std::string& value) const {
            return text::format(isC ? "if (%s != %s) wrong(%d)" : "If %s <> %s Then wrong(%d)", name, value, number);
        }
        // From now on, the variable must have this value.
        void keep(const std::string& name, const std::string& value) { checks.push_back(check(name, value)); }
        void checkAll() {
            for (const std::string& each : checks)
                add(each);
        }
    };

    int upTo(int last) { return std::uniform_int_distribution(0, last)(random_); }
    bool oneIn(int count) { return upTo(count - 1) == 0; }

    void make();
    void writeProcedure(int number);
    void writeHandler(User event, const char* inBasic, const char* inC);
    void writePage(int number);
    void writeInitialisation();
    std::string declarations() const;

    void defineLocals(Body& body);
    void act(Body& body);
    void joinText(Body& body);
    void callProcedure(Body& body);
    int chooseCallee(const Body& body, bool isOperand);
    struct Value {
        std::string text;
        int aboveX;
        std::string expected() const { return text::format("x + %d", aboveX); }
    };
    Value number(Body& body, int depth);
    Value callOf(Body& body, int callee, const Value& first, int depth, const std::string& references);

    std::mt19937 random_;
    std::vector<Procedure> procedures_;
    std::string basic_, c_; // the two sources
};

inline void RandomApplication::make() {
    procedures_.resize(size_t(4 + upTo(8)));
    for (Procedure& each : procedures_)
        each = {oneIn(2), false, User(upTo(userCount - 1)), oneIn(2), oneIn(2), oneIn(3), oneIn(3)};
    procedures_[0].user = nobody;
    for (int number = int(procedures_.size()); number-- > 0;)
        writeProcedure(number);
    writeHandler(timer, "on_sys_timer()", "on_sys_timer()");
    writeHandler(button, "on_button_pressed()", "on_button_pressed()");
    writeHandler(key, "on_key(action As Byte, key As Byte)", "on_key(unsigned char action, unsigned char key)");
    writeHandler(start, "work()", "work()");
    writeInitialisation();
    for (int number = 0, last = 1 + upTo(2); number <= last; ++number)
        writePage(number);
    files["all.kbh"] = declarations();
    files["other.kc"] =
        "#includeb \"all.kbh\"\n" + c_ + "string named_in_c(unsigned number) { return \"n\" + str(number) + \"/\"; }\n";
    files["main.kbs"] = "Include \"all.kbh\"\n" + basic_ + R"(
Public Dim mistakes As Word
Public Dim firstWrong As Word
Public Dim entered As Dword
Public Dim left_again As Dword
Public Dim turn As Word

Public Sub wrong(number As Word)
    If mistakes = 0 Then firstWrong = number
    mistakes = mistakes + 1
End Sub

Public Function named(number As Word) As String
    named = "n" + str(number) + "/"
End Function

Public Function next_turn() As Word
    turn = turn + 17
    If turn > 20000 Then turn = 0
    next_turn = turn
End Function

Public Sub put(text As String)
    sock.write(text)
    sock.send()
    While sock.room < 255 And sock.state = SOCK_CONNECTED
        DoEvents
    Wend
End Sub

Sub on_sys_init()
    Dim number As Byte
    For number = 0 To 3
        sock.number = number
        sock.protocol = PROTOCOL_TCP
        sock.httpports = "80"
        sock.accept = ACCEPT_ANYBODY
        sock.receivebuffer(1)
        sock.sendbuffer(4)
    Next number
    sys.allocate()
    keypad.panel = True
    keypad.enabled = True
    sys.timer = 3
    work()
End Sub
)";
}

inline std::string RandomApplication::declarations() const {
    std::string text = R"(
Declare mistakes As Word
Declare firstWrong As Word
Declare entered As Dword
Declare left_again As Dword
Declare Sub wrong(number As Word)
Declare Function next_turn() As Word
Declare Function named(number As Word) As String
Declare Function named_in_c(number As Word) As String
Declare Sub put(text As String)
Declare Sub work()
)";
    for (size_t i = 0; i < procedures_.size(); ++i)
        text += text::format("Declare Function p%d(%s) As Word\n", i, procedures_[i].parameters());
    return text;
}

inline void RandomApplication::writeProcedure(int number) {
    Procedure& self = procedures_[size_t(number)];
    Body body{self.isC, self.user, number};
    body.add(self.isC ? "entered++" : "entered = entered + 1");
    defineLocals(body);
    if (self.takesText) {
        body.defineText("kept_text", "t");
        body.keep("t", "kept_text");
    }
    if (self.takesNumber) {
        body.defineNumber("kept_b", "b");
        body.keep("b", "kept_b");
    }
    if (self.changesNumber) {
        body.defineNumber("kept_number", "n");
        body.keep("n", "kept_number");
    }
    for (int count = body.user == nobody ? 4 : upTo(3); count-- > 0;)
        act(body);
    if (self.changesNumber) body.add(text::format("n = kept_number + %d", number + 1));
    if (self.changesText) body.add("s = \"w\" + str(a)");
    body.add(self.isC ? "left_again++" : "left_again = left_again + 1");
    const std::string result =
        text::format("a + %d%s%s", number * 11, self.takesText ? " + len(t)" : "", self.takesNumber ? " + b" : "");
    self.waits = body.waits;
    if (self.isC)
        c_ +=
            text::format("unsigned p%d(%s) {\n%s    return %s;\n}\n", number, self.parametersInC(), body.text, result);
    else
        basic_ += text::format("Public Function p%d(%s) As Word\n%s    p%d = %s\nEnd Function\n", number,
                               self.parameters(), body.text, number, result);
}

inline void RandomApplication::writeHandler(User event, const char* inBasic, const char* inC) {
    Body body{oneIn(2), event, -1};
    body.add(body.isC ? "entered++" : "entered = entered + 1");
    body.defineNumber("a", "next_turn()");
    defineLocals(body);
    if (event == key) {
        body.defineNumber("kept_key", "key");
        body.keep("key", "kept_key");
    }
    for (int count = 1 + upTo(3); count-- > 0;)
        act(body);
    body.add(body.isC ? "left_again++" : "left_again = left_again + 1");
    if (body.isC)
        c_ += text::format("void %s {\n%s}\n", inC, body.text);
    else
        basic_ += text::format("Public Sub %s\n%sEnd Sub\n", inBasic, body.text);
}

// A variable that begins with a procedure's result, which only C allows.
inline void RandomApplication::writeInitialisation() {
    Body body{true, pages, -1};
    const Value value = number(body, 2);
    c_ += "unsigned first = " + text::replaceAll(value.text, "x", "1000") + ";\n";
    first = uint16_t(1000 + value.aboveX);
}

// Text between pieces of code, for which the page's variables are kept.
inline void RandomApplication::writePage(int number) {
    Body body{oneIn(2), pages, 100 + number};
    std::string answer;
    body.text = body.isC ? "<?\n#includeb \"all.kbh\"\n" : "<?\nInclude \"all.kbh\"\n";
    body.defineNumber("a", "next_turn()");
    defineLocals(body);
    for (int count = 1 + upTo(4); count-- > 0;) {
        act(body);
        if (body.isC && oneIn(4)) body.add("on_button_pressed()");
        if (oneIn(2)) {
            const int length = 1 + upTo(250);
            body.add(text::format("put(repeat(%d, \"+\"))", length));
            body.checkAll();
            answer += std::string(size_t(length), '+');
        }
        const std::string between = "<" + std::string(size_t(1 + upTo(400)), '-') + ">";
        answer += between;
        body.text += "?>" + between + "<?\n";
    }
    body.checkAll();
    files[std::to_string(number) + ".html"] = body.text + "?>";
    answers.push_back(answer);
}

// What nobody calls has more of them than all that lies before the variables that are kept.
inline void RandomApplication::defineLocals(Body& body) {
    body.defineNumber("x", "a + 3");
    body.keep("x", "a + 3");
    for (int i = 0, count = upTo(4); i < count; ++i) {
        const std::string name = text::format("v%d", i), value = text::format("\"%c\" + str(x)", 'b' + i);
        body.defineText(name, value, body.user == nobody ? 150 : 9 + upTo(30));
        body.keep(name, value);
    }
}

inline void RandomApplication::act(Body& body) {
    if (oneIn(3)) {
        const std::string count = "w" + std::to_string(body.variables++), last = std::to_string(upTo(3));
        body.defineNumber(count, "0");
        body.add(body.isC ? text::format("do doevents; while (%s++ < %s)", count, last)
                          : text::format("Do\n    DoEvents\n    %s = %s + 1\n    Loop While %s <= %s", count, count,
                                         count, last));
        body.waits = true;
    } else if (oneIn(4)) {
        joinText(body);
    } else {
        callProcedure(body);
    }
    body.checkAll();
}

// One text is there before the other one's number comes.
inline void RandomApplication::joinText(Body& body) {
    const std::string name = "j" + std::to_string(body.variables++);
    const Value value = number(body, 2);
    body.defineText(name, text::format("%s(x) + str(%s)", oneIn(2) ? "named" : "named_in_c", value.text), 20);
    body.keep(name, text::format("\"n\" + str(x) + \"/\" + str(%s)", value.expected()));
}

inline int RandomApplication::chooseCallee(const Body& body, bool isOperand) {
    std::vector<int> choice;
    for (int i = body.number < 0 || body.number >= 100 ? 0 : body.number + 1; i < int(procedures_.size()); ++i) {
        const Procedure& each = procedures_[size_t(i)];
        if (body.user == nobody ? !each.waits : each.user == nobody) continue;
        if (isOperand && (each.changesNumber || each.changesText)) continue;
        if (!each.waits || body.user == each.user || body.user >= pages) choice.push_back(i);
    }
    return choice.empty() ? -1 : choice[size_t(upTo(int(choice.size()) - 1))];
}

// A number, another procedure's result, or two of them, the first of which has to be kept while the second waits.
inline RandomApplication::Value RandomApplication::number(Body& body, int depth) {
    if (depth && oneIn(5)) {
        const Value first = number(body, depth - 1), second = number(body, depth - 1);
        return {first.text + " + " + second.text + " - x", first.aboveX + second.aboveX};
    }
    if (depth && oneIn(6)) {
        const Value length = number(body, depth - 1);
        if (length.aboveX > 200) return length;
        const std::string text(200, '.');
        return {text::format("x + len(left(\"%s\", %s - x))", text, length.text), length.aboveX};
    }
    const int callee = depth && oneIn(3) ? chooseCallee(body, true) : -1;
    if (callee >= 0) return callOf(body, callee, number(body, depth - 1), depth - 1, "");
    const int above = upTo(9);
    return {text::format("x + %d", above), above};
}

inline RandomApplication::Value RandomApplication::callOf(Body& body, int callee, const Value& first, int depth,
                                                          const std::string& references) {
    const Procedure& called = procedures_[size_t(callee)];
    body.waits = body.waits || called.waits;
    std::string arguments = first.text;
    int result = first.aboveX + callee * 11;
    if (called.takesText) {
        const int length = upTo(9);
        arguments += ", \"" + std::string(size_t(length), 't') + "\"";
        result += length;
    }
    if (called.takesNumber) {
        const Value second = number(body, depth);
        arguments += ", " + second.text + " - x";
        result += second.aboveX;
    }
    return {text::format("p%d(%s%s)", callee, arguments, references), result};
}

inline void RandomApplication::callProcedure(Body& body) {
    const int callee = chooseCallee(body, false);
    if (callee < 0) return;
    const Procedure& called = procedures_[size_t(callee)];
    const std::string id = std::to_string(body.variables++);
    const Value argument = number(body, 2);
    std::string references;
    if (called.changesNumber) {
        body.defineNumber("n" + id, "x");
        references += ", n" + id;
    }
    if (called.changesText) {
        body.defineText("s" + id, "\"before\"");
        references += ", s" + id;
    }
    const Value result = callOf(body, callee, argument, 2, references);
    body.defineNumber("r" + id, result.text);
    body.keep("r" + id, result.expected());
    if (called.changesNumber) body.keep("n" + id, text::format("x + %d", callee + 1));
    if (called.changesText) body.keep("s" + id, text::format("\"w\" + str(%s)", argument.expected()));
}
