#include "vexa/assistant/search/placement.h"

namespace vexa {

int PopupRoom::VisibleRowCount() const {
    return std::max({workArea.bottom() - box.bottom(), box.top() - workArea.top(), 0}) / 2 / 20;
}

QRect PopupRoom::place(QSize content) const {
    constexpr int gap = 2;
    const int marginX = workArea.width() / 100, marginY = workArea.height() / 100;
    const QRect area = workArea.adjusted(marginX, marginY, -marginX, -marginY);

    const int toTheRight = area.right() + 1 - box.left(), toTheLeft = box.right() + 1 - workArea.left();
    const bool alignsRight = minimumWidth > toTheRight && minimumWidth <= toTheLeft;
    const int width =
        std::min(std::max({box.width(), content.width(), minimumWidth}), alignsRight ? toTheLeft : toTheRight);
    const int x = std::max(alignsRight ? box.right() + 1 - width : box.left(), area.left());

    const int free = (isBelow ? area.bottom() - box.bottom() : box.top() - workArea.top()) - gap;
    const int height = std::min(content.height(), free);
    return {x, isBelow ? box.bottom() + 1 + gap : box.top() - gap - height, width, height};
}

}
