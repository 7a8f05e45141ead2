#include "vexa/shell/widgets/small_icons.h"

#include "common/look/look.h"

#include <QPainter>

namespace vexa {

QIcon paintedIcon(const std::function<void(QPainter&)>& paint) {
    QIcon icon;
    for (const int scale : {1, 2, 3}) {
        QPixmap picture(16 * scale, 16 * scale);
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

QIcon smallIcon(const char* name) {
    return paintedIcon([themed = look::icon(name)](QPainter& painter) {
        painter.drawPixmap(0, 0, 16, 16, themed.pixmap({16, 16}, painter.transform().m11()));
    });
}

}
