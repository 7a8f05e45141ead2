// Functions share the memory of their variables where they can't be active together, across all sources.

#include "testing/devices/application.h"

namespace {

constexpr const char* main = R"(
Declare Function scaled(number As Word, factor As Byte) As Word
Declare Sub fill(value As Byte)
Declare shared As Word

Dim first As Word = 60
Dim positive As Boolean = first > 30
Dim checks As Dword
Dim mistakes As Dword
Dim interruptions As Byte

Function waited(number As Word) As Word
    Dim before As Word
    before = scaled(number, 2)
    DoEvents
    waited = before + 1
End Function

Sub on_sys_init()
    Dim i As Byte
    sys.timer = 1
    Do
        i = i + 1
        If waited(i) <> i * 2 + 1 Then mistakes = mistakes + 1
        checks = checks + 1
    Loop Until interruptions > 4
    shared = shared + 1
End Sub

Sub on_sys_timer()
    Dim noise(40) As Byte
    Dim i As Byte
    For i = 0 To 39
        noise(i) = 255
    Next i
    fill(255)
    interruptions = interruptions + 1
End Sub
)";

constexpr const char* helpers = R"(
Public Dim shared As Word = 41
Dim last As Byte

Function scaled(number As Word, factor As Byte) As Word
    Dim result As Word
    result = number * factor
    scaled = result
End Function

Sub fill(value As Byte)
    Dim more(50) As Byte
    Dim i As Byte
    For i = 0 To 49
        more(i) = value
    Next i
    last = more(49)
End Sub
)";

}

TEST(Memory, SurvivesEventsThatInterruptAFunction) {
    ProjectCopy project("platforms/simulator/templates/Empty application/src");
    files::replace(project / "main.kbs", main);
    files::replace(project / "helpers.kbs", helpers);
    project.change("application.kpr", "[file1]", "[file1]\npath=helpers.kbs\ntype=basic\n\n[file2]");
    Application application(project);
    application.run(60); // the first timer event comes after 50 ticks
    EXPECT_GT(application.value<uint8_t>("interruptions"), 4);
    EXPECT_GT(application.value<uint32_t>("checks"), 0u);
    EXPECT_EQ(application.value<uint32_t>("mistakes"), 0u);
    EXPECT_EQ(application.value<uint16_t>("first"), 60);
    EXPECT_NE(application.value<uint8_t>("positive"), 0);
    EXPECT_EQ(application.value<uint16_t>("shared"), 42);
}
