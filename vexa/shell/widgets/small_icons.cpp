#include "vexa/shell/widgets/small_icons.h"

#include "common/look/look.h"
#include "common/look/painted_icon.h"

#include <QPainter>

namespace vexa {

QIcon paintedIcon(const std::function<void(QPainter&)>& paint) { return look::paintedIcon(16, paint); }

QIcon smallIcon(const char* name) {
    return paintedIcon([themed = look::icon(name)](QPainter& painter) {
        painter.drawPixmap(0, 0, 16, 16, themed.pixmap({16, 16}, painter.transform().m11()));
    });
}

}
