#include "vexa/editor/views/line_marks.h"

#include "system/calls.h"
#include "vexa/core/scope_exit.h"
#include "vexa/editor/views/markers.h"
#include "vexa/shell/application.h"

#include <ranges>

namespace vexa {

using Editor = CSourceEditCtrlBase;

LineMarks::LineMarks(Editor& editor, IPlixTextItem& item) : editor_(editor), item_(item) {
    app().breakpoints.linesChanged.listen(listening_, [this](IPlixItem* changed) {
        if (!changed || changed == &item_) LoadBreakpointMarkers();
    });
    app().projectEvents.bookmarksChanged.listen(listening_, [this](IPlixItem* changed) {
        if (!changed || changed == &item_) LoadBookmarkMarkers();
    });
    editor.changing.listen(listening_, [this](const Editor::Change& change) {
        if (!change.isInsertion) dropMarksIn(change.range);
    });
    editor.edited.listen(listening_, [this](int) {
        if (isLoading_) return;
        storeBookmarks();
        const std::vector<int> lines = editor_.markedLines(marker::breakpoint);
        app().breakpoints.setLines(item_, {lines.begin(), lines.end()});
    });
}

void LineMarks::keepThrough(const std::function<void()>& load) {
    isLoading_ = true;
    const ScopeExit done([this] { isLoading_ = false; });
    load();
    LoadBreakpointMarkers();
    LoadBookmarkMarkers();
}

void LineMarks::ToggleBookmark(int line) {
    setBookmark(line, !com::get(item_, &IPlixTextItem::get_IsBookmarkSet, line));
    app().projectEvents.bookmarksChanged(&item_);
}

void LineMarks::setBookmark(int line, bool isSet) {
    com::call(item_, &IPlixTextItem::SetBookmark, line, variantBool(isSet));
}

void LineMarks::LoadBookmarkMarkers() {
    editor_.MarkerDeleteAll(marker::bookmark);
    bookmarks_.clear();
    std::vector<int> beyondTheEnd;
    for (auto bookmark = com::get(item_, &IPlixTextItem::get_FirstBookmark); bookmark;
         bookmark = com::get(*bookmark, &IPlixBookmark::get_NextInFile)) {
        const int line = com::get(*bookmark, &IPlixBookmark::get_Line);
        if (line < editor_.GetLineCount())
            bookmarks_[line] = editor_.send(Editor::SCI_MARKERADD, line, marker::bookmark);
        else
            beyondTheEnd.push_back(line);
    }
    for (const int line : beyondTheEnd)
        setBookmark(line, false);
    if (!beyondTheEnd.empty()) app().projectEvents.bookmarksChanged(&item_);
}

void LineMarks::LoadBreakpointMarkers() {
    editor_.MarkerDeleteAll(marker::breakpoint);
    for (const int line : app().breakpoints.linesOf(item_))
        editor_.MarkerAdd(line, marker::breakpoint);
}

// A mark goes only with a line that is deleted from its start through its line end. The last line has none: it goes
// with the line end before it, unless that is all that is deleted.
void LineMarks::dropMarksIn(TextRange deleted) {
    int line = editor_.LineFromPosition(deleted.start);
    const int last = editor_.LineFromPosition(deleted.end);
    if (line == last) return;
    if (editor_.PositionFromLine(line) < deleted.start) ++line;
    const bool takesLast = deleted.end == editor_.GetLength() && editor_.PositionFromLine(last) < deleted.end;
    for (; line < last + takesLast; ++line) {
        editor_.MarkerDelete(line, marker::bookmark);
        editor_.MarkerDelete(line, marker::breakpoint);
    }
}

// The item's bookmarks are shifted, not made anew, so that they keep their order in the project.
void LineMarks::storeBookmarks() {
    if (std::ranges::equal(editor_.markedLines(marker::bookmark), bookmarks_ | std::views::keys)) return;
    std::map<int, int> storedLines; // by the line on which the marker is now
    for (const auto& [stored, handle] : bookmarks_) {
        const int line = int(editor_.send(Editor::SCI_MARKERLINEFROMHANDLE, handle));
        if (line < 0 || !storedLines.emplace(line, stored).second) setBookmark(stored, false);
    }
    int shifted = 0;
    for (const auto& [line, stored] : storedLines) {
        if (line != stored + shifted) com::check(item_.ShiftBookmarks(stored + shifted, line - stored - shifted));
        shifted = line - stored;
    }
    app().projectEvents.bookmarksChanged(&item_);
}

}
