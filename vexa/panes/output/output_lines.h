#pragma once
// What the output window knows about its lines: their stripes, where they lead, and the text that is not shown yet.

#include "vexa/core/output.h"

#include <deque>
#include <map>
#include <memory>
#include <vector>

namespace vexa {

class OpenProject;

class OutputLines {
public:
    using Action = std::function<bool()>;
    struct File {
        std::string fullPath, shortPath; // "(prj)\main.kbs"
    };
    struct Line {
        static constexpr int noStripe = -1;

        int stripe = noStripe; // two for each category but the plain one, which take turns
        int sourceLine = 0;    // in the file, from 0, before the edits
        size_t firstEdit = 0;  // of those that came later
        std::shared_ptr<const File> file;
        std::shared_ptr<const Action> action; // which goes before the file

        bool isTarget() const { return file || action; }
    };
    struct SourceLine {
        int number;
        bool isDeleted; // and the number is that of the line which has moved up
    };
    struct Waiting {
        int firstLine; // which may have begun before
        std::string text;
    };

    // Every kind of line end becomes a line feed. A line is what its last piece says.
    void add(std::string_view text, OutputCategory category, Action action = {});
    void endLine(); // unless it is empty; it keeps its stripe
    Waiting takeWaiting();

    // Looks for "file(12):" at the beginning of a line's whole text.
    void locate(int line, std::string_view text, const OpenProject* project);
    void followEdit(const LineEdit& edit);
    SourceLine sourceLineNow(const Line& line) const;
    // Appends a line's text with the path of its file in the one form or the other.
    void render(int line, std::string_view text, bool isShort, std::string& shown) const;

    const Line& operator[](int line) const { return lines_.at(size_t(line)); }
    int count() const { return int(lines_.size()); }
    bool isEmpty() const { return lines_.size() == 1 && !isLineBegun_; }
    bool holdsTargets() const { return holdsTargets_; }

private:
    void stripeLastLine(OutputCategory category);
    std::shared_ptr<const File> fileNamed(std::string_view name, const OpenProject& project);

    std::deque<Line> lines_{1};
    std::vector<LineEdit> edits_;
    Waiting waiting_{};
    std::map<std::string, std::shared_ptr<const File>, std::less<>> files_; // named in what was taken last
    size_t seenEdits_ = 0;                                                  // by the newest line
    size_t lineLength_ = 0;                                                 // of the last line
    bool isLineBegun_ = false, isAfterReturn_ = false, holdsTargets_ = false;
};

}
