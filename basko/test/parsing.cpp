#include "basko/test/parsing.h"

#include "common/model/value.h"
#include "testing/locations.h"

const char* const exampleText = R"(' header
const a = 2 * 8
enum e
  x
  y = 5
  z
end enum
dim s as string(16)
function f(byref p as dword, q as byte) as integer
  f = a + nosuch
end function
)";

const char* const everyConstruct = R"(#define TWO(1 + 1)
#if 1 And 2
this is left out
#elif Not False
Const taken = TWO * &h10 + &b11 - `A` 'a comment
#else
#endif
Library "extra.kpl"
Enum Nothing End Enum
Enum Kind
  none, round = 200 'another
  square
End Enum
Enum Wide  widest = &hFFFFFFFF  End Enum
Type Point  x As Short  y As Short  End Type
Type Shape
  kind As Enum Kind
  name As String(12)
  corners(2, 3) As Type Point
  none(0) As Kind(4)
End Type
Const bytes = SizeOf(Shape) + SizeOf((3) String(5))
Object gadget
Syscall(taken + 1000, "gadget.kpl"+) gadget.poke(ByPtr at As Point, ByVal what As Wide) As Byte
Syscall(1001) probe.start level As Byte, ByRef text As String
Property probe.armed
  Set = Syscall(1003) value As Boolean
  Get = Syscall(1002)() As Boolean
End Property
Event(100) on_probe(level As Byte)
Declare total As Long
Public Dim total As Long
Dim shapes(bytes), spare As Shape
Dim grid(2, 3) As Word = {{1, 2, 3}, {4, , 6}}
Const count = CountOf(shapes) + CountOf(spare) + CountOf(spare.name) + CountOf(grid(0))
Declare Function area(ByRef s As Shape, scale As Real) As Real
Function area(ByRef s As Shape, scale As Real) As Real
  Type Point  z As Long  End Type
  Dim local(2) As Point
  Dim Ref side As Short = Ref s.corners(0, 1).x
  side = Ref s.corners(1, 1).y
  area = side * scale / 2. + 1.5e-3
  If area < 0 Then Exit Function
End Function
Sub on_probe level As Byte
  Dim i As Byte
again:
  For i = 1 To level Step 2
    If i = 3 Then
      If probe.armed Then total = 1 Else total = 2 : DoEvents
    Else If Not (i > 4 Or i Shl 1 <> 6) Then
      If i Mod 2 Then Exit For
    Else
      probe.start(i, "a\t" + chr(65))
    End If
  Next i
  Select Case spare.kind
  Case none, round: grid = {{1}}
  Case Else
    While total > -5 Xor False
      total = total - area(shapes(i), 1)
    Wend
  End Select
  Do Until i  i = i + 1 : Loop
  Do
    Dim inner As Char
    Goto again
  Loop While gadget.poke(spare.corners(0, 0), widest)
End Sub
)";

std::string join(const Words& words, std::string_view separator) {
    std::string all;
    for (const std::string& word : words)
        all.append(&word == words.data() ? "" : separator).append(word);
    return all;
}

std::string repeated(std::string_view text, size_t times) {
    std::string all;
    while (times--)
        all += text;
    return all;
}

Ref<IKvModule> platformModule() {
    static const std::string path = sourcePath("platforms/simulator/simulator.kph");
    static const Ref<IKvModule> module = Parsing(nullptr, path).parse(files::readText(path)).module;
    return module;
}

static Ref<IKvLangFormatter> formatter() { return com::create<IKvLangFormatter>(CLSID_KvBasicLangFormatter); }

std::string formatItem(const Ref<IKvSrcItem>& item, LONG format, LONG hiArg) {
    return item ? com::call(*formatter(), &IKvLangFormatter::FormatItem, item.get(), nullptr, format, hiArg) : "none";
}

std::string formatType(const Ref<IKvType>& type, LONG format) {
    return com::call(*formatter(), &IKvLangFormatter::FormatType, type.get(), format);
}

std::string valueOf(const Ref<IKvSrcItem>& constant) {
    if (!constant) return "undeclared";
    const Ref<IKvValue> value = com::get(*constant.as<IKvConstItem>(), &IKvConstItem::get_Value);
    const std::span<BYTE> bytes = bytesOf(*value);
    const auto moves = com::get(*com::get(*constant, &IKvSrcItem::get_Module), &IKvModule::get_MoveMgr);
    switch (com::get(*com::get(*value, &IKvValue::get_Type), &IKvType::get_Type)) {
    case EKvType_Void: return "none";
    case EKvType_Float: return text::format("%.9g", com::call(*moves, &IKvMoveMgr::CastValueToFloat, value.get()));
    case EKvType_UInt32: return text::format("%u", com::call(*moves, &IKvMoveMgr::CastValueToLong, value.get()));
    case EKvType_Array: {
        std::string text;
        for (const BYTE byte : bytes.first(bytes.size() - 1))
            text += text::format(byte < ' ' || byte > '~' || byte == '\\' || byte == '"' ? "\\x%02x" : "%c", byte);
        return '"' + text + '"';
    }
    default: return std::to_string(com::call(*moves, &IKvMoveMgr::CastValueToLong, value.get()));
    }
}

Parsing::Parsing(const Ref<IKvModule>& imported, std::string path, size_t dataAddressSize) : path(path) {
    com::check(module->put_FilePath(Bstr(path)));
    com::check(com::get(*module, &IKvModule::get_CodeGenMgr)->put_DataAddressSize(dataAddressSize));
    com::check(parser->put_Module(module.get()));
    if (!imported) return;
    com::check(module->Import(imported.get()));
    const auto macros = com::get(*com::get(*imported, &IKvModule::get_MacroMgr), &IKvMacroMgr::get_Macros);
    com::check(com::get(*module, &IKvModule::get_MacroMgr)->AddMacros(macros.get()));
}

Parsing& Parsing::parse(std::string_view text, EKvParse kind) {
    const std::vector<char> unterminated(text.begin(), text.end());
    com::check(parser->Parse(kind, Bstr(path), unterminated.data(), unterminated.size()));
    return *this;
}

static std::string placeOf(const Ref<IKvSrcPos>& position) {
    return text::format("%d:%d", com::get(*position, &IKvSrcPos::get_Line), com::get(*position, &IKvSrcPos::get_Col));
}

static std::string describe(IKvQuickInfo& info) {
    const bool isText = com::get(info, &IKvQuickInfo::get_QuickInfoKind) == EKvQuickInfo_Text;
    return text::format(
        "%s @%s-%s",
        isText ? com::get(info, &IKvQuickInfo::get_Text) : formatItem(com::get(info, &IKvQuickInfo::get_SrcItem)),
        placeOf(com::get(info, &IKvQuickInfo::get_SrcPos)), placeOf(com::get(info, &IKvQuickInfo::get_EndSrcPos)));
}

static std::string describe(IKvArgumentTip& tip) {
    return text::format("%s %d @%s", com::get(*com::get(tip, &IKvArgumentTip::get_Function), &IKvSrcItem::get_FullName),
                        com::get(tip, &IKvArgumentTip::get_ArgumentIndex),
                        placeOf(com::get(tip, &IKvArgumentTip::get_SrcPos)));
}

static std::string describe(IKvAutoComplete& list) {
    const EKvAutoComplete kind = com::get(list, &IKvAutoComplete::get_AutoCompleteKind);
    const std::string what = kind == EKvAutoComplete_TypeList      ? "types"
                             : kind == EKvAutoComplete_IncludeList ? "files"
                             : kind == EKvAutoComplete_Object ? formatItem(com::get(list, &IKvAutoComplete::get_Object))
                                                              : formatType(com::get(list, &IKvAutoComplete::get_Type));
    return text::format("%d %s @%s", kind, what, placeOf(com::get(list, &IKvAutoComplete::get_SrcPos)));
}

static std::string describe(IKvSnippet& snippet) { return com::get(snippet, &IKvSnippet::get_Snippet); }

std::string Parsing::ask(EKvCodeAssist question, std::string_view text, LONG line, LONG column) {
    parser->put_CodeAssist(question);
    parser->put_MarkerLine(line);
    parser->put_MarkerCol(column);
    parse(text, EKvParse_CodeAssist);
    const auto answer = [&](auto getter) {
        const auto result = com::get(*parser, getter);
        return result ? describe(*result) : "none";
    };
    switch (question) {
    case EKvCodeAssist_QuickInfo: return answer(&IKvParser::get_QuickInfo);
    case EKvCodeAssist_ArgumentTip: return answer(&IKvParser::get_ArgumentTip);
    case EKvCodeAssist_AutoComplete: return answer(&IKvParser::get_AutoComplete);
    default: return answer(&IKvParser::get_Snippet);
    }
}

std::string Parsing::ask(EKvCodeAssist question, std::string text) {
    const std::string before = text.substr(0, text.find('|'));
    return ask(question, text.erase(before.size(), 1), LONG(std::ranges::count(before, '\n')),
               LONG(before.size() - (before.rfind('\n') + 1)));
}

static Ref<IKvScope> globalScopeOf(IKvModule& module) {
    return com::get(*com::get(module, &IKvModule::get_ScopeMgr), &IKvScopeMgr::get_GlobalScope);
}

Ref<IKvSrcItem> Parsing::item(std::string_view name) const {
    const size_t dot = name.find('.');
    if (dot != name.npos)
        return com::call(*item(name.substr(0, dot)).as<IKvObject>(), &IKvObject::FindMember,
                         Bstr(name.substr(dot + 1)));
    const Ref<IKvDecl> decl = com::call(*globalScopeOf(*module), &IKvScope::FindDecl, Bstr(name), VARIANT_TRUE);
    return decl ? com::get(*decl, &IKvDecl::get_SrcItem) : nullptr;
}

std::string Parsing::marks() const {
    Words words;
    for (const Ref<IKvError>& mark : itemsOf(com::get(*parser, &IKvParser::get_ErrorList)))
        words.push_back(text::format("%d:%d+%d", com::get(*mark, &IKvError::get_Line),
                                     com::get(*mark, &IKvError::get_Col), com::get(*mark, &IKvError::get_Length)));
    return join(words);
}

std::string Parsing::globals() const {
    Words words;
    for (const Ref<IKvDecl>& decl : itemsOf(com::get(*globalScopeOf(*module), &IKvScope::get_DeclList))) {
        const Ref<IKvSrcItem> item = com::get(*decl, &IKvDecl::get_SrcItem);
        words.push_back(item.as<IKvConstItem>() ? com::get(*item, &IKvSrcItem::get_Name) + " = " + valueOf(item)
                                                : formatItem(item));
    }
    return join(words, "; ");
}

std::string Parsing::excluded() const {
    using Range = IKvSourceCodeRange;
    Words words;
    for (const Ref<Range>& range : itemsOf(com::get(*parser, &IKvParser::get_UndefinedCodeList)))
        words.push_back(text::format("%d:%d-%d:%d", com::get(*range, &Range::get_StartLine),
                                     com::get(*range, &Range::get_StartColumn), com::get(*range, &Range::get_FinalLine),
                                     com::get(*range, &Range::get_FinalColumn)));
    return join(words);
}
