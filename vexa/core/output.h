#pragma once
// The output window as those see it who write into it, and the form of the lines that lead to a source.

#include <optional>
#include <string>
#include <string_view>

namespace vexa {

enum class OutputCategory { plain = 0, debugPrint = 1, error = 4, warning = 5, message = 6 };

// By itself it shows nothing.
class Output {
public:
    virtual ~Output() = default;
    virtual void Print(std::string_view, OutputCategory = OutputCategory::plain) {}
    virtual void PrintTransportHint(std::string_view /*message*/) {}
    virtual void EnsureTrailingNewline() {}
    virtual void Clear() {}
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
