#include "guide/references.h"

#include "system/text.h"

#include <regex>
#include <utility>

namespace {

std::string escaped(const std::string& comment) {
    static const std::regex special(R"([\\`*_<>|~&\[])");
    return std::regex_replace(comment, special, "\\$&");
}

// A line of the header, with the indented lines that follow it.
struct Entry {
    std::string code, comment;
};

std::vector<Entry> entriesOf(std::string_view header) {
    std::vector<Entry> entries;
    bool isInEnum = false, isInText = false;
    for (const std::string& line : text::split(header, '\n')) {
        const size_t quote = std::min(line.find('\''), line.size());
        const std::string code(text::trim(line.substr(0, quote)));
        const std::string comment(text::trim(line.substr(std::min(quote + 1, line.size()))));
        const bool isText = quote == 0 && !line.empty();
        const bool goesOn = isText ? isInText : line.starts_with(' ') && !(isInEnum && !code.empty());
        isInText = isText;
        if (code.starts_with("Enum ") || code == "End Enum") isInEnum = code != "End Enum";
        if (line.empty() || code.starts_with("End ")) continue;
        if (!goesOn) entries.emplace_back();
        if (!code.empty()) entries.back().code += (goesOn ? " " : "") + code;
        if (!comment.empty()) entries.back().comment += (entries.back().comment.empty() ? "" : " ") + comment;
    }
    return entries;
}

class Writer {
public:
    void add(const Entry& entry) {
        static const std::regex call(R"((?:Syscall|Event)\(\d+\) ([\w.]+)(.*))");
        static const std::regex property(R"(Property (\S+) (?:Get = \S+ As (\w+))? *(?:Set = .* As (\w+)\))?)");
        static const std::regex section(R"(--- ([^.:]*)[.:]? *(.*))");
        static const std::regex constant(R"(\b[A-Z][A-Z_]+)");
        const std::string comment = escaped(entry.comment);
        std::smatch parts;
        if (entry.code.empty() && std::regex_match(comment, parts, section))
            paragraph("## " + parts.str(1) + "\n\n" + capitalised(parts[2]));
        else if (entry.code.empty())
            paragraph(comment);
        else if (entry.code.starts_with("Object ") || entry.code.starts_with("Enum "))
            paragraph("### `" + entry.code.substr(entry.code.find(' ') + 1) + "`\n\n" + capitalised(comment));
        else if (std::regex_match(entry.code, parts, call))
            row("`" + parts.str(1) + "`" + escaped(parts[2]), comment);
        else if (std::regex_match(entry.code, parts, property))
            row("`" + parts.str(1) + "` As " + parts.str(parts[2].matched ? 2 : 3) +
                    (!parts[3].matched   ? ", to read"
                     : !parts[2].matched ? ", to set"
                                         : ""),
                comment);
        else
            row(std::regex_replace(entry.code, constant, "`$&`"), comment);
    }

    std::string page = "# Objects of the simulated device\n";

private:
    static std::string capitalised(std::string text) {
        if (!text.empty()) text[0] = char(std::toupper(uint8_t(text[0])));
        return text;
    }
    void paragraph(const std::string& text) {
        page += "\n" + text + "\n";
        isInTable_ = false;
    }
    void row(const std::string& name, const std::string& meaning) {
        if (!std::exchange(isInTable_, true)) page += "\n| Name | Meaning |\n|---|---|\n";
        page += "| " + name + " | " + meaning + " |\n";
    }

    bool isInTable_ = false;
};

}

std::string objectReference(std::string_view header) {
    Writer writer;
    for (const Entry& entry : entriesOf(header.substr(0, header.find("' --- What the compilers call"))))
        writer.add(entry);
    return writer.page;
}
