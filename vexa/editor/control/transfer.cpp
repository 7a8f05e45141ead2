// The clipboard, the middle button, drags and drops. Between our editors every byte survives them.

#include "vexa/editor/component/clipboard.h"
#include "vexa/editor/control/edit_ctrl_base.h"

#include <QClipboard>
#include <QDropEvent>
#include <QGuiApplication>
#include <QMimeData>
#include <QPointer>

namespace vexa {

// The component makes blanks of the zero bytes that it gives, and ends what it takes at the first one.
static std::string withBlanksForZeros(std::string text) {
    std::ranges::replace(text, '\0', ' ');
    return text;
}

QMimeData* CSourceEditCtrlBase::toMimeData(const QByteArray& text, bool isRectangular) const {
    QMimeData* data = CScintillaCtrl::toMimeData(text, isRectangular);
    const std::string selected = GetSelText();
    data->setData(exactBytes,
                  withBlanksForZeros(selected) == text.toStdString() ? QByteArray::fromStdString(selected) : text);
    return data;
}

bool CSourceEditCtrlBase::canInsertFromMimeData(const QMimeData* source) const { return source && source->hasText(); }

QByteArray CSourceEditCtrlBase::fromMimeData(const QMimeData* source, bool& isRectangular) const {
    QByteArray plain = CScintillaCtrl::fromMimeData(source, isRectangular);
    if (isSource()) plain.replace("\u00A0", " "); // mails and web pages indent with it
    received_ = (source->hasFormat(exactBytes) ? source->data(exactBytes) : plain).toStdString();
    return QByteArray::fromStdString(withBlanksForZeros(received_));
}

// The component leaves the caret behind what it has inserted.
bool CSourceEditCtrlBase::receive(const std::function<void()>& insert) {
    return edit([&] {
        received_.clear();
        insert();
        if (received_.find('\0') == received_.npos) return;
        const std::string exact = withOwnLineEnds(received_);
        const int anchor = GetAnchor(), caret = GetCurrentPos();
        const TextRange inserted{caret - int(exact.size()), caret};
        if (GetText(inserted) != withBlanksForZeros(exact)) return;
        ReplaceRange(inserted, exact);
        SetSel(anchor, caret);
    });
}

bool CSourceEditCtrlBase::CanPaste() const { return canInsertFromMimeData(QGuiApplication::clipboard()->mimeData()); }

void CSourceEditCtrlBase::Paste() {
    receive([this] { send(SCI_PASTE); });
}

// What is being composed would follow the caret, and its next key undo what a middle click pasted.
void CSourceEditCtrlBase::mousePressEvent(QMouseEvent* event) {
    endComposing();
    isSelecting_ |= event->button() == Qt::LeftButton;
    const auto press = [&] { CScintillaCtrl::mousePressEvent(event); };
    if (event->button() == Qt::MiddleButton)
        void(receive(press));
    else
        press();
}

// A drag runs inside this event. When another window has taken the text, the component would delete it unasked. But a
// field only wants a copy: the text moves when another document has it.
void CSourceEditCtrlBase::mouseMoveEvent(QMouseEvent* event) {
    // A menu or a dialog has had the release: the component would select on, and the next key replace all of that.
    if (!event->buttons() && std::exchange(isSelecting_, false)) {
        const QPointF caret = PointFromPosition(GetCurrentPos());
        QMouseEvent release(QEvent::MouseButtonRelease, caret, event->globalPosition(), Qt::LeftButton, {}, {});
        CScintillaCtrl::mouseReleaseEvent(&release);
    }
    if (!event->buttons() || isEmbedded()) return CScintillaCtrl::mouseMoveEvent(event);
    const TextRange dragged = selection();
    const bool isRectangle = send(SCI_SELECTIONISRECTANGLE); // which is only copied
    bool isMovedAway = false;
    const auto watching = connect(this, &QsciScintillaBase::SCN_MODIFYATTEMPTRO, [&] { isMovedAway = true; });
    isInOtherEditor_ = false;
    SetReadOnly(true);
    CScintillaCtrl::mouseMoveEvent(event);
    SetReadOnly(looksReadOnly_);
    disconnect(watching);
    if (isMovedAway && isInOtherEditor_ && !isRectangle) edit([&] { DeleteRange(dragged); });
}

void CSourceEditCtrlBase::dragEnterEvent(QDragEnterEvent* event) {
    if (event->mimeData()->hasUrls()) return event->ignore(); // files are the main window's
    const Writable forNow(*this);
    CScintillaCtrl::dragEnterEvent(event);
}

void CSourceEditCtrlBase::dragMoveEvent(QDragMoveEvent* event) {
    const Writable forNow(*this);
    CScintillaCtrl::dragMoveEvent(event);
}

void CSourceEditCtrlBase::dropEvent(QDropEvent* event) {
    const QPointer self(this);
    const bool isReceived = receive([&] { CScintillaCtrl::dropEvent(event); });
    QDragLeaveEvent leaving; // or the caret would stay where the text was dropped
    if (self) dragLeaveEvent(&leaving);
    if (!isReceived) return event->ignore();
    setFocus();
    if (const auto other = dynamic_cast<CSourceEditCtrlBase*>(event->source()); other && !isEmbedded())
        other->isInOtherEditor_ = true;
}

}
