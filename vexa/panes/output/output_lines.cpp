#include "vexa/panes/output/output_lines.h"

#include "vexa/core/open_project.h"

#include <algorithm>

namespace vexa {

// A program may print without line ends for hours, and the component lays out all of a line for each change.
constexpr size_t longestLine = 4000;

static bool isLineEnd(char byte) { return byte == '\n' || byte == '\r'; }

void OutputLines::add(std::string_view text, OutputCategory category, Action action) {
    const auto sharedAction = action ? std::make_shared<const Action>(std::move(action)) : nullptr;
    while (!text.empty()) {
        if (std::exchange(isAfterReturn_, false) && text.front() == '\n') {
            text.remove_prefix(1);
            continue;
        }
        if (lineLength_ >= longestLine && !isLineEnd(text.front())) endLine();
        stripeLastLine(category);
        lines_.back().action = sharedAction;
        lines_.back().firstEdit = seenEdits_ = edits_.size();
        holdsTargets_ |= bool(sharedAction);
        isLineBegun_ = true;

        const auto end = std::ranges::find_if(text, isLineEnd);
        waiting_.text.append(text.begin(), end);
        lineLength_ += size_t(end - text.begin());
        if (end == text.end()) return;
        endLine();
        isAfterReturn_ = *end == '\r';
        text = {end + 1, text.end()};
    }
}

void OutputLines::stripeLastLine(OutputCategory category) {
    const int primary = category == OutputCategory::plain ? Line::noStripe : 2 * (int(category) - 1);
    const bool followsPrimary = primary != Line::noStripe && count() > 1 && (*this)[count() - 2].stripe == primary;
    lines_.back().stripe = primary + followsPrimary;
}

void OutputLines::endLine() {
    if (!std::exchange(isLineBegun_, false)) return;
    waiting_.text += '\n';
    lines_.emplace_back();
    lineLength_ = 0;
}

OutputLines::Waiting OutputLines::takeWaiting() {
    files_.clear(); // the project may have changed
    return std::exchange(waiting_, {count() - 1, {}});
}

// Those of a search are indented. A bare name may begin with a blank.
static std::string_view withoutIndent(std::string_view path) {
    const std::string_view rest = path.substr(std::min(path.find_first_not_of(" \t"), path.size()));
    return rest.starts_with('/') ? rest : path;
}

void OutputLines::locate(int index, std::string_view text, const OpenProject* project) {
    Line& line = lines_.at(size_t(index));
    const auto location = project ? ParseOutputLocation(text) : std::nullopt;
    line.file = location ? fileNamed(withoutIndent(location->file), *project) : nullptr;
    if (!line.file) return;
    line.sourceLine = std::max(location->line, 1) - 1;
    holdsTargets_ = true;
}

// What is undone or typed anew joins the file's edit before it: then lines that were deleted and are back have their
// targets again.
void OutputLines::followEdit(const LineEdit& edit) {
    if (isEmpty()) return;
    const int growth = edit.added - edit.removed;
    auto last = edits_.end();
    const auto unseen = edits_.begin() + ptrdiff_t(seenEdits_);
    while (last != unseen && (last - 1)->path != edit.path)
        --last;
    if (last == unseen || (--last)->line != edit.line || last->isInside != edit.isInside || last->added + growth < 0)
        return edits_.push_back(edit);
    last->added += growth;
    if (last->added == last->removed) edits_.erase(last);
}

OutputLines::SourceLine OutputLines::sourceLineNow(const Line& target) const {
    auto [line, isDeleted] = SourceLine{target.sourceLine, false};
    for (size_t index = target.firstEdit; index < edits_.size(); ++index) {
        const LineEdit& edit = edits_[index];
        const int first = edit.line + edit.isInside;
        if (line < first || edit.path != target.file->fullPath) continue;
        isDeleted |= line >= first + edit.added && line < edit.line + edit.removed;
        line = line < first + edit.removed ? std::min(line, edit.line + edit.added) : line + edit.added - edit.removed;
    }
    return {line, isDeleted};
}

std::shared_ptr<const OutputLines::File> OutputLines::fileNamed(std::string_view name, const OpenProject& project) {
    if (const auto known = files_.find(name); known != files_.end()) return known->second;
    std::shared_ptr<const File> file;
    if (const Ref<IPlixItem> item = project.itemOfSource(name))
        file = std::make_shared<File>(
            File{fullPathOf(*item), (isLibraryItem(*item) ? "(lib)\\" : "(prj)\\") + fileNameOf(*item)});
    return files_.emplace(name, file).first->second;
}

void OutputLines::render(int line, std::string_view text, bool isShort, std::string& shown) const {
    if (const File* file = (*this)[line].file.get()) {
        const std::string& unwanted = isShort ? file->fullPath : file->shortPath;
        if (const size_t start = text.find(unwanted); start != text.npos) {
            shown.append(text, 0, start).append(isShort ? file->shortPath : file->fullPath);
            text.remove_prefix(start + unwanted.size());
        }
    }
    shown += text;
}

}
