#include "common/look/border.h"

#include "common/look/look.h"

#include <QPainter>
#include <QStyleOption>

namespace look {

void ThemedBorderHooks::DrawBorder(QPainter& painter, const QStyleOption& frame) {
    const QColor colour = !(frame.state & QStyle::State_Enabled) ? colours::faintLine
                          : frame.state & QStyle::State_HasFocus ? colours::accent
                                                                 : colours::line;
    const QRect& area = frame.rect;
    for (const QRect& edge :
         {QRect(area.left(), area.top(), area.width(), 1), QRect(area.left(), area.bottom(), area.width(), 1),
          QRect(area.left(), area.top(), 1, area.height()), QRect(area.right(), area.top(), 1, area.height())})
        painter.fillRect(edge, colour);
}

}
