#include "vexa/editor/control/scroll_bar_overlay.h"

#include "vexa/editor/component/scintilla_ctrl.h"

#include <QEvent>
#include <QPainter>
#include <QScrollBar>
#include <QStyleOptionSlider>

namespace vexa {

CScrollBarOverlay::CScrollBarOverlay(CScintillaCtrl& editor, const QColor& colour)
    : QWidget(editor.verticalScrollBar()), editor_(editor), colour_(colour) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    resize(parentWidget()->size());
    parentWidget()->installEventFilter(this);
}

void CScrollBarOverlay::SetColour(const QColor& colour) {
    colour_ = colour;
    update();
}

void CScrollBarOverlay::SetMarks(std::vector<int> lines) {
    lines_ = std::move(lines);
    update();
}

bool CScrollBarOverlay::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::Resize) resize(parentWidget()->size());
    return false;
}

QRect CScrollBarOverlay::groove() const {
    QStyleOptionSlider bar;
    bar.initFrom(parentWidget());
    bar.orientation = Qt::Vertical;
    bar.state &= ~QStyle::State_Horizontal;
    return style()->subControlRect(QStyle::CC_ScrollBar, &bar, QStyle::SC_ScrollBarGroove, parentWidget());
}

void CScrollBarOverlay::paintEvent(QPaintEvent*) {
    constexpr int markSize = 5;
    if (lines_.empty()) return;
    // The last line can be scrolled to the top.
    const int total = std::max(editor_.GetLineCount(), editor_.LinesOnScreen()) + editor_.LinesOnScreen();
    const QRect shaft = groove();
    QPainter painter(this);
    int paintedAt = -1;
    for (const int line : lines_) {
        const int y = shaft.top() + int(int64_t(line) * shaft.height() / total);
        if (std::exchange(paintedAt, y) != y) painter.fillRect(shaft.left() + 1, y, markSize, markSize, colour_);
    }
}

}
