#pragma once

#include "system/text.h"

// A program of small functions, as people write them: ten lines each.
inline std::string basicProgram(int functions) {
    std::string source = "Const LIMIT = 10\nDim total As Word\n";
    for (int index = 0; index < functions; ++index)
        source += text::format("' Adds up what is due for slot %d.\n"
                               "Function Sum%d(first As Word, count As Byte) As Word\n"
                               "  Dim i As Word\n"
                               "  For i = first To first + count\n"
                               "    If i Mod 3 = 0 And total < LIMIT * 100 Then\n"
                               "      total = total + i * 2\n"
                               "    End If\n"
                               "  Next\n"
                               "  Sum%d = total\n"
                               "End Function\n",
                               index, index, index);
    return source;
}
