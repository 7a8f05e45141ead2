#include "basko/test/parsing.h"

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
