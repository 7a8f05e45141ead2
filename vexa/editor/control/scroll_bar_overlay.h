#pragma once
// Marks on an editor's vertical scroll bar, which show where certain lines lie in the whole text.

#include <QWidget>
#include <vector>

namespace vexa {

class CScintillaCtrl;

class CScrollBarOverlay : public QWidget {
public:
    CScrollBarOverlay(CScintillaCtrl& editor, const QColor& colour); // the scroll bar owns it

    void SetColour(const QColor& colour);
    void SetMarks(std::vector<int> lines);
    void Clear() { SetMarks({}); }
    bool hasMarks() const { return !lines_.empty(); }

protected:
    bool eventFilter(QObject* bar, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    QRect groove() const;

    CScintillaCtrl& editor_;
    QColor colour_;
    std::vector<int> lines_;
};

}
