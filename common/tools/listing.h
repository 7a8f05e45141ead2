#pragma once
// The listing that the compilers print of the object file they have just written.

#include <string_view>

enum class ListedSections { code, all }; // all: also the functions and the code that runs first

// Reads the file back through the object-file library. A failure ends the listing, is printed, and gives the result of
// ReportComError.
int DumpObjectFile(std::string_view path, ListedSections sections);

// Prints what the thread's error object says: -3; -2 when it says nothing, -1 when there is none.
int ReportComError();
