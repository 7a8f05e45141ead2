#pragma once
// Prints an editor's text in black, with the margins, the header and the footer of the page setup.

#include <string>

class QPrinter;

namespace vexa {

class CSourceEditCtrlBase;

// The pages, or the selection, that the printer is set to. A failure is told.
void print(const CSourceEditCtrlBase& editor, const std::string& path, QPrinter& printer);

void askAndPrint(const CSourceEditCtrlBase& editor, const std::string& path);
void showPrintSetup();

}
