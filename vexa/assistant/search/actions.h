#pragma once
// What choosing a result, or Enter in the search box, does.

#include "vexa/assistant/search/results.h"

namespace vexa {

void perform(const SearchAction& action);

// In the active editor, with the search bar's options. False when the text is not there, or there is no editor.
bool findInActiveEditor(const std::string& text, bool forwards);
bool findAgain(const std::string& text, bool forwards); // without a message box that F3 would have to close
void tellNotFound(); // by a message, or in the status bar for a user who doesn't want that

}
