#pragma once
// Where the results go. All rectangles are on the screen.

#include <QRect>

namespace vexa {

struct PopupRoom {
    QRect workArea, box;
    bool isBelow; // the box, which is at the top of its window
    int minimumWidth;

    int VisibleRowCount() const; // that fit into half of the larger free height
    QRect place(QSize content) const;
};

}
