#include "interfaces/mofa.h"
#include "system/process.h"
#include "system/properties.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"

#include <gtest/gtest.h>

namespace {

const char* const header = "Syscall(20) !ladd(ByRef a As Long, ByRef b As Long) As Long\n"
                           "Syscall(21) !sto32i() As Long\n"
                           "Syscall(22) !initobj(ByRef item, ByRef layout)\n"
                           "Syscall(300, \"Net.kpl\") send(n As Byte, m As Byte)\n"
                           "Syscall(24, \"rare.kpl\") never()\n"
                           "Syscall(25, \"base.kpl\"+) always()\n"
                           "Event(7) on_key(code As Byte)\n"
                           "Property lamp.level Get = Syscall(30) As Word Set = Syscall(31)(v As Word) End Property\n";

class ObjectFile : public testing::Test {
protected:
    // What the compiler has against the source.
    std::string compile(const std::string& source, const std::vector<std::string>& options = {}) {
        files::replace(folder_ / "p.kph", header);
        files::replace(folder_ / "a.kbs", source);
        std::vector<std::string> command{programPath("bevo"), "a.kbs", "-pp.kph"};
        command.insert(command.end(), options.begin(), options.end());
        const std::string output = process::run(command, folder_ / "").output;
        file_ = com::create<IMofaFile>(u"mofa.mofafile");
        if (output.empty()) com::check(file_->Load(Bstr(folder_ / "a.obj")));
        return output;
    }

    std::string section(MOFA_SECTIONS number) {
        const auto section = com::get(*file_, &IMofaFile::get_Section, number).as<IMofaSection>();
        const LONG size = com::get(*section, &IMofaSection::GetSize);
        std::string bytes(size_t(size), '\0'), digits;
        if (size) com::check(section->Read(bytes.data(), size));
        for (uint8_t byte : bytes)
            digits += text::format(digits.empty() ? "%02X" : " %02X", byte);
        return digits;
    }

    // One word for each element: list(*file_, &IMofaFile::get_FunctionCount, &IMofaFile::get_Function, describe).
    template <class Owner, class Count, class Get, class Describe>
    static std::string list(Owner& owner, Count getCount, Get getElement, Describe describe) {
        std::string words;
        for (LONG index = 0; index < com::get(owner, getCount); ++index)
            words += (index ? " " : "") + describe(*com::get(owner, getElement, index));
        return words;
    }
    template <class Element> static std::string nameOf(Element& element) {
        return com::get(element, &Element::get_Name);
    }

    TemporaryFolder folder_;
    Ref<IMofaFile> file_;
};

}

TEST_F(ObjectFile, ALongCountsUp) {
    const char* source = "Dim l As Long\nSub Main()\nl = l + 1\nEnd Sub";
    EXPECT_EQ(compile(source), "");
    EXPECT_EQ(section(MOFA_SECTION_CODE), "8E 01 21 00 00 11 00 00 1E 15 21 00 00 11 00 00 21 00 00 11 02 00 "
                                          "21 00 00 11 04 00 1E 14 1F");
    EXPECT_EQ(compile(source, {"-c24", "-a32"}), "");
    EXPECT_EQ(section(MOFA_SECTION_CODE), "33 00 00 00 00 8E 01 C6 35 00 00 00 00 1F");
}

TEST_F(ObjectFile, Instructions) {
    const std::string declarations = "Dim b As Byte Dim c As Char Dim w As Word Dim s As Short\n" // at 0, 1, 2 and 4
                                     "Sub Main(ByRef r As Word)\n";                               // its address is at 0
    struct Case {
        const char* statement;
        const char* code;
    };
    for (const Case& each : std::initializer_list<Case>{
             {"b = 300", "8C 2C 01 10 00 00"},
             {"w = c", "0B 01 00 11 02 00"},
             {"w = r r = w", "4C 00 00 11 02 00 0C 02 00 51 00 00"},
             {"w = b + w", "0A 00 00 0F 02 00 C6 11 02 00"},
             {"s = s / 2 w = s / w", "0C 04 00 8E 02 E2 11 04 00 0C 04 00 0F 02 00 C9 11 02 00"},
             {"w = b - (w + 1)", "0C 02 00 8E 01 C6 11 02 00 0A 00 00 0F 02 00 C7 11 02 00"},
             {"If b < c Then b = 1", "0A 00 00 0E 01 00 C0 19 00 00 8B 01 10 00 00"},
             {"If Not (b = w) Then Exit Sub", "0A 00 00 0F 02 00 C0 14 00 00 1F"},
             {"If b = 1 And c = 2 And w = 3 Then b = 1",
              "0A 00 00 8E 01 C0 15 00 00 0B 01 00 8E 02 C0 15 00 00 0C 02 00 8E 03 C0 15 00 00 8B 01 10 00 00"},
             {"While b Wend", "0A 00 00 8E 00 C0 14 00 00 13 00 00"},
             {"send(1, 2) always()", "8B 01 10 00 00 8B 02 10 01 00 25 2C 01 1E 19"},
         }) {
        EXPECT_EQ(compile(declarations + each.statement + "\nEnd Sub"), "");
        EXPECT_EQ(section(MOFA_SECTION_CODE), text::format("%s 1F", each.code)) << each.statement;
    }
}

TEST_F(ObjectFile, Tables) {
    ASSERT_EQ(compile("Library \"NET.kpl\" Library \"own.kpl\"\n"
                      "Enum Colour red, blue = 300 End Enum\n"
                      "Type Point x As Word s As String(20) End Type\n"
                      "Dim p(3) As Point Dim c As Colour Declare outside As Word Declare neverSeen As Word\n"
                      "Declare Sub unused() Declare Sub elsewhere() Declare Function ghost(n As Byte) As Byte\n"
                      "Function twice(n As Byte) As Word\ntwice = n * CountOf(ghost(1))\nEnd Function\n"
                      "Sub on_key(code As Byte)\n"
                      "Dim w As Word\nw = twice(code) elsewhere() w = twice(2) + outside send(1, 2) send(3, 4)\n"
                      "If w = 3 Then\nDim b As Byte\nb = p(1).x\nGoto later\nEnd If\nEnd Sub"),
              "");

    // Only what is defined or used, each procedure with those that it calls.
    EXPECT_EQ(list(*file_, &IMofaFile::get_FunctionCount, &IMofaFile::get_Function,
                   [&](IMofaFunction& function) {
                       return text::format("%s/%d(%s)", nameOf(function),
                                           com::get(function, &IMofaFunction::get_EventIdx),
                                           list(function, &IMofaFunction::get_CalleeCount, &IMofaFunction::get_Callee,
                                                nameOf<IMofaFunction>));
                   }),
              "on_key/7(twice elsewhere) elsewhere/-1() twice/-1()");
    EXPECT_EQ(list(*file_, &IMofaFile::get_VariableCount, &IMofaFile::get_Variable,
                   [&](IMofaVariable& variable) {
                       const Ref<IMofaAddress> address = com::get(variable, &IMofaVariable::get_Address);
                       return text::format("%s@%d", nameOf(variable), com::get(*address, &IMofaAddress::get_Address));
                   }),
              "code@0 p@0 c@80 n@0 twice@1 w@1 _tmp_1@3 b@3");
    EXPECT_EQ(list(*file_, &IMofaFile::get_TypeCount, &IMofaFile::get_Type,
                   [&](IMofaTypeDesc& type) {
                       return text::format("%s:%d", nameOf(type), com::get(type, &IMofaTypeDesc::get_Size));
                   }),
              "Colour:2 Point:26 Point(3):80");
    EXPECT_EQ(list(*file_, &IMofaFile::get_AddressCount, &IMofaFile::get_Address,
                   [](IMofaAddress& address) { return com::get(address, &IMofaAddress::get_Tag); }),
              "?F:on_key ?A:on_key:0 ?V:p ?V:c ?V:outside ?F:elsewhere ?F:twice ?A:twice:0 ?A:twice:2 "
              "?V:w:local(on_key:1) !V:_tmp_1 !false_jmp@on_key ?V:b:local(on_key:2) ?V:p+1c ?V:p+1c+02 later@on_key");

    std::string libraries;
    for (LONG index = 0; index < 4; ++index) {
        Bstr name;
        EXPECT_EQ(file_->get_LibName(index, name.put()), index < 3 ? S_OK : E_INVALIDARG);
        libraries += name.utf8() + " ";
    }
    EXPECT_EQ(libraries, "base.kpl NET.kpl own.kpl  ");
}
