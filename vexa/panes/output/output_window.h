#pragma once
// The pane "Output". What is printed waits for a moment, and is then put into the window in one piece.

#include "vexa/editor/component/scintilla_ctrl.h"
#include "vexa/panes/output/output_lines.h"
#include "vexa/panes/output/output_settings.h"

#include <QTimer>

namespace vexa {

class COutput : public CScintillaCtrl, public Output {
public:
    static constexpr int resultMarker = OutputSettings::stripeCount; // the stripes have those before it

    COutput(); // becomes the application's output
    ~COutput() override;

    void Print(std::string_view text, OutputCategory category = OutputCategory::plain) override;
    void AppendText(std::string_view text, std::function<bool()> show) override;
    void PrintTransportHint(std::string_view message) override;
    void EnsureTrailingNewline() override;
    void Clear() override;
    void followEdit(const LineEdit& edit) override { lines_.followEdit(edit); }
    bool IsEmpty() override { return lines_.isEmpty(); }

    std::string text(); // with all that waits
    bool JumpToLocation(int line);
    void NextResult();
    std::string helpKeyword() const; // the code of the error on the caret's line
    bool isFromC() const;            // that compiler has written the line

    const OutputSettings& settings() const { return settings_; }
    void apply(const OutputSettings& settings);

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void defineStyles();
    void applyColours();
    void addCommands();

    void showSoon();
    void showWaiting();
    void continueLine(int line, std::string_view text);
    void decorate(int firstLine);
    void renderAgain();
    bool isCaretAtEnd() const { return !hasSelection() && GetCurrentPos() == GetLength(); }
    void follow();
    void stickToBottom();

    bool showTarget(const OutputLines::Line& line);
    void highlight(int line);
    void colourCaret();

    Output* const predecessor_;
    OutputSettings settings_;
    OutputLines lines_;
    std::vector<int> linkLines_;
    int resultLine_ = -1, nextLine_ = 0;
    bool isAtBottom_ = true; // as the user has left it, whatever has become of the window's size since
    QColor caretColour_;
    QTimer timer_;
    std::chrono::milliseconds paintingTime_{};
};

COutput& outputWindow();

}
