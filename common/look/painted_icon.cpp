#include "common/look/painted_icon.h"

#include <QPainter>

namespace look {

QIcon paintedIcon(int units, const std::function<void(QPainter&)>& paint) {
    QIcon icon;
    for (const int scale : {1, 2, 3}) {
        QPixmap picture(units * scale, units * scale);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.scale(scale, scale);
        paint(painter);
        painter.end();
        icon.addPixmap(picture);
    }
    return icon;
}

}
