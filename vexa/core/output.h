#pragma once
// The output window as those see it who write into it, and the form of the lines that lead to a source.

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace vexa {

// The lines of a search take their two categories in turn, file by file.
enum class OutputCategory { plain, debugPrint, match1, match2, error, warning, message, unused1, unused2 };

// In place of some lines of a file there are others now.
struct LineEdit {
    std::string path;
    int line;
    bool isInside; // begins behind the start of that line, which stays
    int removed, added;
};

// By itself it shows nothing.
class Output {
public:
    virtual ~Output() = default;
    virtual void Print(std::string_view, OutputCategory = OutputCategory::plain) {}
    // Its lines are jump targets: `show` takes the user there, or gives false.
    virtual void AppendText(std::string_view, std::function<bool()> /*show*/) {}
    virtual void PrintTransportHint(std::string_view /*message*/) {}
    virtual void EnsureTrailingNewline() {}
    virtual void Clear() {}
    virtual void followEdit(const LineEdit&) {} // so that lines lead where they did
    virtual bool IsEmpty() { return true; }
};

// "main.kbs(12): error C1013: ..."
struct OutputLocation {
    std::string_view file;
    int line;              // as it is written
    std::string_view text; // behind the colon
};
std::optional<OutputLocation> ParseOutputLocation(std::string_view line);

// Of a line that a build prints.
OutputCategory categoryOf(std::string_view line);

}
