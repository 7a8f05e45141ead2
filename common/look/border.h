#pragma once

class QPainter;
class QStyleOption;

namespace look {

struct ThemedBorderHooks {
    // The frame of an edit box: normal, focused or disabled. The style gives it to every view with a styled panel.
    static void DrawBorder(QPainter& painter, const QStyleOption& frame);
};

}
