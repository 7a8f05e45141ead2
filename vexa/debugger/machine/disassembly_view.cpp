#include "vexa/debugger/machine/disassembly_view.h"

#include "common/look/look.h"
#include "common/look/qt_text.h"
#include "common/model/buffer.h"
#include "system/calls.h"
#include "vexa/editor/items/images.h"
#include "vexa/editor/views/markers.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

#include <QClipboard>
#include <QContextMenuEvent>

namespace vexa {

CDisassemblyView::CDisassemblyView()
    : RowList({"Address", "Opcode", "Operand", "Code bytes"}, "The instructions show here after a build") {
    setSelectionMode(ExtendedSelection);
    useFixedFont();
    const int digit = fontMetrics().horizontalAdvance('0');
    for (int column = 0; const int width : {28, 10, 32})
        setColumnWidth(column++, width * digit);
    rememberColumns("Disassembly");

    const auto hasRow = [this] { return currentRow() >= 0; };
    const auto address = [this] { return lines_[size_t(currentRow())].address; };
    CommandRouter& commands = app().commands;
    commands.on(this, Command::copy, [this] { copySelection(); }).enabledIf([this] { return !lines_.empty(); });
    commands.on(this, Command::selectAll, [this] { selectAll(); });
    commands.on(this, Command::toggleBreakpoint, [=] { app().breakpoints.toggleAt(address()); }).enabledIf(hasRow);
    commands.on(this, Command::runToCursor, [=] { app().session.RunToCursor([to = address()] { return to; }); })
        .byState()
        .enabledIf(hasRow);

    app().disassembly = this;
    app().database.replaced.listen(listening_, [this] { fill(); });
    app().session.stateChanged.listen(listening_, [this](State) {
        if (app().session.state() == State::editing) ClearLines();
    });
    app().executionPoint.changed.listen(listening_, [this] { SetCurrentAddress(); });
    app().breakpoints.addressesChanged.listen(listening_, [this] { showBreakpoints(); });
}

CDisassemblyView::~CDisassemblyView() { app().disassembly = nullptr; }

void CDisassemblyView::ClearLines() {
    setRowCount(0);
    lines_.clear();
    texts_.clear();
    app().disassembler->put_Module(nullptr);
    app().disassembler->put_Code(nullptr);
}

void CDisassemblyView::fill() {
    ClearLines();
    const ProgramDatabase& database = app().database;
    if (!database || !app().preferences.isAdvanced) return;
    IKvDasm& disassembler = *app().disassembler;
    const Ref<IKvBuffer> buffer = database.code();
    com::check(disassembler.put_CodeAddressSize(database.codeAddressSize()));
    com::check(disassembler.put_DataAddressSize(database.dataAddressSize()));
    com::check(disassembler.put_Module(database.module()));
    com::check(disassembler.put_Code(buffer.get()));

    const std::span<const BYTE> code = bytesOf(*buffer);
    auto nextLine = database.lineAddresses().begin();
    bool isShaded = false;
    for (ULONG_PTR address = 0, size; address < code.size(); address += size) {
        const auto behind =
            std::find_if(nextLine, database.lineAddresses().end(), [&](uint32_t start) { return start > address; });
        isShaded ^= std::exchange(nextLine, behind) != behind;
        lines_.push_back({uint32_t(address), isShaded});
        if (FAILED(disassembler.GetInstructionSize(code[address], &size))) size = 1;
    }
    setRowCount(int(lines_.size()));
}

int CDisassemblyView::rowOf(uint32_t address) const {
    const auto line = std::ranges::lower_bound(lines_, address, {}, &Line::address);
    return line != lines_.end() && line->address == address ? int(line - lines_.begin()) : -1;
}

// "@00001a ?F:twice", "LOA16", "@0004 n", "0c 04 00 "
QStringList CDisassemblyView::disassemble(uint32_t address) const {
    Bstr opcode, operand;
    ULONG_PTR size = 0;
    if (app().disassembler->Disassemble(address, opcode.put(), operand.put(), &size) != S_OK) return {};
    std::string place = text::format("@%06x", address), bytes;
    const Ref<IKvAddressMgr> addresses = com::get(*app().database.module(), &IKvModule::get_AddressMgr);
    if (const Ref<IKvAddress> label = com::call(*addresses, &IKvAddressMgr::FindAddress, EKvAddress_Code, address))
        place += " " + com::get(*label, &IKvAddress::get_Tag);
    for (const BYTE byte : bytesOf(*app().database.code()).subspan(address, size))
        bytes += text::format("%02x ", byte);
    return {toQt(place), toQt(opcode.view()), toQt(operand.view()), toQt(bytes)};
}

QString CDisassemblyView::textOf(int row, int column) const {
    if (!texts_.contains(row)) texts_[row] = disassemble(lines_[size_t(row)].address);
    return texts_[row].value(column);
}

QIcon CDisassemblyView::iconOf(int row) const {
    const uint32_t address = lines_[size_t(row)].address;
    const auto& place = app().executionPoint.place();
    if (place && place->address == address) return executionArrowIcon();
    return app().breakpoints.addresses().contains(address) ? breakpointIcon() : codeIcon(CodeImage::blank);
}

QColor CDisassemblyView::backgroundOf(int row) const {
    return lines_[size_t(row)].isShaded ? QColor(235, 245, 245) : look::colours::paper;
}

void CDisassemblyView::showEvent(QShowEvent* event) {
    RowList::showEvent(event);
    QTimer::singleShot(0, this, [this] { SetCurrentAddress(); }); // when the pane has its size
}

void CDisassemblyView::contextMenuEvent(QContextMenuEvent* event) {
    const Menu menu{Command::copy, {}, Command::toggleBreakpoint, {Command::runToCursor, "&Run to Cursor"}};
    app().commands.showContextMenu(this, menu, event->globalPos());
}

// What comes before and behind it is to be seen too.
void CDisassemblyView::SetCurrentAddress() {
    const auto& place = app().executionPoint.place();
    const QModelIndex row = model()->index(place ? rowOf(place->address) : -1, 0);
    if (row.isValid() && !viewport()->rect().contains(QPoint(0, visualRect(row).bottom())))
        scrollTo(row, PositionAtCenter);
    rowsChanged();
}

// One that was just set comes into view.
void CDisassemblyView::showBreakpoints() {
    const std::set<uint32_t>& now = app().breakpoints.addresses();
    if (now.size() == breakpoints_.size() + 1)
        scrollTo(model()->index(rowOf(*std::ranges::mismatch(now, breakpoints_).in1), 0));
    breakpoints_ = now;
    rowsChanged();
}

void CDisassemblyView::ShowInDisassembly(uint32_t address) {
    if (rowOf(address) < 0) return;
    app().frame().pane(Command::disassemblyPane).ShowPane(true, true);
    selectRow(rowOf(address));
}

void CDisassemblyView::activate(int row) {
    if (const auto line = app().database.lineAt(lines_[size_t(row)].address))
        app().documents.ShowSourceLine(line->path, line->line, {.centre = true, .animate = true});
}

void CDisassemblyView::copySelection() const {
    QModelIndexList rows = selectionModel()->selectedRows();
    std::sort(rows.begin(), rows.end());
    std::string lines;
    for (const QModelIndex& row : rows) {
        const auto cell = [&](int column) { return fromQt(textOf(row.row(), column)); };
        lines += text::format("%-20s%-10s%-20s%-20s\r\n", cell(0), cell(1), cell(2), cell(3));
    }
    if (!lines.empty()) QGuiApplication::clipboard()->setText(toQt(lines));
}

}
