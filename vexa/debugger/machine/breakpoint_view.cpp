#include "vexa/debugger/machine/breakpoint_view.h"

#include "common/look/qt_text.h"
#include "vexa/shell/application.h"
#include "vexa/shell/help/help.h"

#include <QKeyEvent>

namespace vexa {

CBreakpointView::CBreakpointView() : RowList({"Name"}, "F9 sets a breakpoint on the caret's line") {
    setHelpTopic(this, HelpTopic::breakpoints);
    const auto hasRow = [this] { return currentRow() >= 0; };
    app().commands.on(this, Command::goToBreakpoint, [this] { activate(currentRow()); }).enabledIf(hasRow);
    app().commands.on(this, Command::removeBreakpoint, [this] { removeSelected(); }).enabledIf(hasRow);

    ProjectEvents& project = app().projectEvents;
    project.opened.listen(listening_, [this] { fill(nullptr); });
    project.itemAdded.listen(listening_, [this](IPlixItem& item) { fill(&item); });
    project.itemChanged.listen(listening_, [this](IPlixItem& item) { fill(&item); });
    project.itemRemoving.listen(listening_, [this](IPlixItem& item) { fill(&item, &item); });
    project.closed.listen(listening_, [this] {
        setRowCount(0);
        rows_.clear();
    });
    app().breakpoints.linesChanged.listen(listening_, [this](IPlixItem* item) { fill(item); });
    app().executionPoint.changed.listen(listening_, [this] { rowsChanged(); });
}

// With the rows of one item, or of all. A single new one is selected; else the selection keeps its place.
void CBreakpointView::fill(IPlixItem* changed, IPlixItem* leaving) {
    const auto key = [](const Row& row) { return std::tie(row.path, row.line); };
    const std::vector<Row> before = rows_;
    int selected = currentRow();
    setRowCount(0);
    std::erase_if(rows_, [&](const Row& row) { return !changed || row.item.get() == changed; });
    for (const Ref<IPlixItem>& item : changed ? std::vector{Ref(changed)} : app().project->items())
        for (const int line : item.get() == leaving ? std::set<int>() : app().breakpoints.linesOf(*item))
            rows_.push_back({fullPathOf(*item), line, item});
    std::ranges::sort(rows_, {}, key);
    setRowCount(int(rows_.size()));
    if (changed && rows_.size() == before.size() + 1)
        selected = int(std::ranges::mismatch(rows_, before, {}, key, key).in1 - rows_.begin());
    selectRow(std::min(selected, int(rows_.size()) - 1));
}

QString CBreakpointView::textOf(int row, int) const {
    return toQt(text::format("%s (%d)", path::fileNameOf(rows_[size_t(row)].path), rows_[size_t(row)].line + 1));
}

QColor CBreakpointView::backgroundOf(int row) const {
    const auto& place = app().executionPoint.place();
    const Row& breakpoint = rows_[size_t(row)];
    return place && place->item == breakpoint.item && place->line->line == breakpoint.line ? marks::stop : QColor();
}

void CBreakpointView::activate(int row) {
    const Row breakpoint = rows_[size_t(row)];
    app().documents.ShowSourceLine(breakpoint.path, breakpoint.line, {.centre = true, .animate = true});
}

void CBreakpointView::removeSelected() {
    const Row breakpoint = rows_[size_t(currentRow())];
    app().breakpoints.toggle(*breakpoint.item, breakpoint.line);
}

void CBreakpointView::keyPressEvent(QKeyEvent* event) {
    if (event->key() != Qt::Key_Delete) return RowList::keyPressEvent(event);
    app().commands.run(Command::removeBreakpoint, this);
}

void CBreakpointView::contextMenuEvent(QContextMenuEvent* event) {
    const Menu menu{
        Command::goToBreakpoint, {}, Command::removeBreakpoint, {Command::removeAllBreakpoints, "Remove All"}};
    app().commands.showContextMenu(this, menu, event->globalPos());
}

}
