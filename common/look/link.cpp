#include "common/look/link.h"

#include <QPainter>

namespace look {

Link::Link(const QString& text) {
    setText(text);
    setCursor(Qt::PointingHandCursor);
    setAttribute(Qt::WA_Hover);
    setFocusPolicy(Qt::TabFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

QSize Link::sizeHint() const { return fontMetrics().size(0, text()) + QSize(2, 4); }

void Link::paintEvent(QPaintEvent*) {
    QFont letters = font();
    letters.setUnderline(isEnabled() && (underMouse() || hasFocus()));
    QPainter painter(this);
    painter.setFont(letters);
    painter.setPen(palette().color(QPalette::Link));
    painter.drawText(rect(), Qt::AlignCenter, text());
}

}
