#pragma once
// Rows of bytes: their offset, their digits and their characters.

#include "vexa/panes/hex/hex_buffer.h"

#include <QAbstractScrollArea>
#include <QTimer>

namespace vexa {

class CHexEditCtrl : public QAbstractScrollArea {
public:
    CHexEditCtrl();

    const HexBuffer& buffer() const { return buffer_; }
    // Whatever is done to the buffer shows, with the caret in view. Edits go through the calls below instead.
    template <class Change> decltype(auto) with(Change&& change) {
        const Following following(*this);
        return change(buffer_);
    }

    void SetData(Bytes bytes);
    void ClearMarks();
    void SetBytesPerRow(int count); // 0: as many as fit
    void SetShowOffsets(bool shows);
    void SetReadOnly(bool isReadOnly) { isReadOnly_ = isReadOnly; }

    void SelectAll();
    void Copy() const;
    void Cut();
    void Paste();
    void PopUndo();
    void Redo();
    bool ReplaceSelection(std::span<const uint8_t> bytes); // false when it is refused
    static bool canPaste();

    // Asked before every edit; it may end the read-only state.
    std::function<bool()> mayEdit = [] { return true; };
    std::function<void()> changed = [] {}, caretMoved = [] {};

    QSize sizeHint() const override;

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void inputMethodEvent(QInputMethodEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override { mousePressEvent(event); }
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    bool focusNextPrevChild(bool) override { return false; } // Tab changes the area

private:
    struct Following {
        explicit Following(CHexEditCtrl& editor) : editor(editor) {}
        ~Following() { editor.followCaret(); }
        CHexEditCtrl& editor;
    };

    // In cells of one character.
    int digitsColumn() const { return showsOffsets_ ? 10 : 0; }
    int charactersColumn() const { return digitsColumn() + 3 * buffer_.bytesPerRow + 1; }
    int caretColumn() const;
    int visibleRows() const;
    int visibleColumns() const;
    QRectF cellAt(int column, int64_t row, int width = 1) const;
    HexBuffer::Place hitTest(QPointF point) const;

    void updateScrollBars();
    void followCaret();
    void lightCaret();
    void paintByte(QPainter& painter, int64_t position) const;
    bool edit(const std::function<void()>& change);
    bool handleCommandKey(const QKeyEvent& key);
    bool handleMovingKey(const QKeyEvent& key);
    void type(const QString& text);

    HexBuffer buffer_;
    QSizeF cell_;
    bool fitsWidth_ = true, showsOffsets_ = false, isReadOnly_ = false, isCaretLit_ = false;
    int wheelRest_ = 0;
    std::optional<int> typedCode_; // on the keypad, while Alt is held
    QTimer blinking_;
};

}
