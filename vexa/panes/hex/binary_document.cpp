#include "vexa/panes/hex/binary_document.h"

#include "system/files.h"
#include "vexa/editor/dialogs/goto_dialog.h"
#include "vexa/panes/hex/hex_search_dialog.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

namespace vexa {

CBinaryView::CBinaryView(CVexaDocument& document) {
    SetShowOffsets(true);
    SetBytesPerRow(16);
    setAccessibleName("Bytes");
    mayEdit = [&document] {
        bool isAllowed = false;
        app().attempt([&] { isAllowed = app().CanEditDocument(&document.item()); });
        return isAllowed;
    };
    changed = [&document] { app().attempt([&] { document.SetModifiedFlag(true); }); };
    caretMoved = [this] {
        if (hasFocus()) showCaretInStatusBar();
        app().commands.update();
    };

    CommandRouter& commands = app().commands;
    const auto hasSelection = [this] { return buffer().hasSelection(); };
    const auto hasPattern = [this] { return buffer().hasPattern(); };
    commands.on(this, Command::copy, [this] { Copy(); }).enabledIf(hasSelection);
    commands.on(this, Command::cut, [this] { Cut(); }).enabledIf(hasSelection);
    commands.on(this, Command::paste, [this] { Paste(); }).enabledIf(canPaste);
    commands.on(this, Command::undo, [this] { PopUndo(); }).enabledIf([this] { return buffer().canUndo(); });
    commands.on(this, Command::redo, [this] { Redo(); }).enabledIf([this] { return buffer().canRedo(); });
    commands.on(this, Command::selectAll, [this] { SelectAll(); });
    commands.on(this, Command::goToLine, [this] { goToOffset(); }).named([] { return "Go to Offset"; });
    commands.on(this, Command::find, [this] { CHexFindDlg(*this).exec(); });
    commands.on(this, Command::replace, [this] { CHexReplaceDlg(*this).exec(); });
    commands.on(this, Command::findNext, [this] { findAgain(*this, true); }).enabledIf(hasPattern);
    commands.on(this, Command::findPrevious, [this] { findAgain(*this, false); }).enabledIf(hasPattern);
}

void CBinaryView::showCaretInStatusBar() const {
    const auto [row, column] = std::lldiv(buffer().caret().position, buffer().bytesPerRow);
    app().frame().status().SetLineColumn(int(row) + 1, int(column) + 1);
    app().frame().status().setOverwrite(buffer().isOverwriting);
}

void CBinaryView::goToOffset() {
    const QPointer alive(this);
    const auto offset = CGotoDlg::askOffset(uint32_t(buffer().caret().position));
    if (!offset || !alive) return;
    const auto spot = buffer().caret().isAmongDigits() ? HexBuffer::firstDigit : HexBuffer::onCharacter;
    with([&](HexBuffer& buffer) { buffer.SetCaret({*offset, spot}); });
}

CBinaryDoc::CBinaryDoc(IPlixItem& item) : CVexaDocument(item), view_(new CBinaryView(*this)) { setView(view_); }

bool CBinaryDoc::Load() {
    if (isTooLarge()) return false;
    try {
        view_->SetData(files::read(path()));
        return true;
    } catch (const errors::SystemError&) {
        return false;
    }
}

void CBinaryDoc::SetModifiedFlag(bool isModified) {
    CVexaDocument::SetModifiedFlag(isModified);
    if (!isModified) view_->ClearMarks();
}

bool CBinaryDoc::OnSaveDocument() {
    files::replace(path(), view_->buffer().bytes());
    SetModifiedFlag(false);
    return true;
}

}
