#pragma once
// Standard output, shared by the builder and the programs that it runs side by side.

#include "system/text.h"

#include <string>
#include <string_view>

// Appears as a whole, whatever others write at the same time.
void printText(std::string_view text);

// Appears with what is printed next: a thousand unchanged files are one piece of text.
void printLater(std::string_view text);

template <class... Values> void print(std::string_view format, const Values&... values) {
    printText(text::format(format, values...));
}

// One program's output: a line that has not ended yet waits, so that no other program's text lands inside it.
class LineRelay {
public:
    ~LineRelay() { printText(unfinished_); }
    void write(std::string_view text);

private:
    std::string unfinished_;
};
