#include "vexa/debugger/machine/memory_view.h"

#include "common/look/look.h"
#include "vexa/debugger/lists/list_view.h"
#include "vexa/debugger/machine/range_dialogs.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

#include <QScrollBar>

namespace vexa {

CMemoryView::CMemoryView() {
    setFont(look::fixedFont());
    setReadOnly(true);
    setUndoRedoEnabled(false);
    setLineWrapMode(NoWrap);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    app().commands.on(Command::dumpMemory, [this] { askRange(); }).byState();
    app().commands.on(this, Command::copy, [this] { copy(); }).enabledIf([this] {
        return textCursor().hasSelection();
    });
    app().commands.on(this, Command::selectAll, [this] { selectAll(); });
    app().session.machineChanged.listen(listening_, [this] { Refresh(); });
    app().session.sessionChanged.listen(listening_, [this](bool) { Refresh(); });
}

void CMemoryView::askRange() {
    CDumpMemoryDlg dialog(dump_.address, dump_.length);
    if (dialog.exec() != QDialog::Accepted) return;
    DumpMemory(dialog.address(), dialog.length());
    app().frame().pane(Command::memoryPane).ShowPane(true);
}

void CMemoryView::DumpMemory(uint32_t address, uint32_t length) {
    const uint64_t ram = app().project->ramSize();
    const uint64_t addressesLeft = (uint64_t(1) << 32) - address;
    dump_ = {address, uint32_t(std::min<uint64_t>({length, ram ? ram : 0x10000, addressesLeft}))};
    verticalScrollBar()->setValue(0);
    Refresh();
}

void CMemoryView::Refresh() {
    reading_.end();
    dump_.bytes.clear();
    isRefreshDue_ = !isVisible();
    if (isRefreshDue_) return;
    const auto read = [this, wanted = reading_.token()](HRESULT result, uint32_t, std::span<const BYTE> bytes) {
        if (wanted.expired() || result != S_OK || bytes.size() != dump_.length) return;
        dump_.bytes.assign(bytes.begin(), bytes.end());
        Render();
    };
    if (dump_.length && isMachineStanding(app().session.state()))
        app().memory->ReadMemory(dump_.address, dump_.length, CVexaMemoryReader::sink(read).get(), nullptr);
    Render();
}

void CMemoryView::Render() {
    const double width = viewport()->width() - 2 * document()->documentMargin();
    std::string text = dump_.Render(int(width / QFontMetricsF(font()).horizontalAdvance('0')));
    if (text == shown_) return;
    shown_ = std::move(text);
    const int firstLine = verticalScrollBar()->value();
    setPlainText(QString::fromLatin1(shown_));
    verticalScrollBar()->setValue(firstLine);
}

void CMemoryView::paintEvent(QPaintEvent* event) {
    QPlainTextEdit::paintEvent(event);
    if (!dump_.length) paintHint(*viewport(), "Debug > Dump memory chooses what to show");
}

void CMemoryView::resizeEvent(QResizeEvent* event) {
    QPlainTextEdit::resizeEvent(event);
    Render();
}

void CMemoryView::showEvent(QShowEvent* event) {
    QPlainTextEdit::showEvent(event);
    if (isRefreshDue_) Refresh();
}

}
