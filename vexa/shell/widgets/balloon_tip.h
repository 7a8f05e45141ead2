#pragma once

class QLabel;
class QString;

namespace vexa {

struct CToolTipHelper {
    // A click on the label's link, "<a href>?</a>", shows a small frame with the title and the plain text below it.
    // It replaces the one that the label had.
    static void AddBalloonTip(QLabel* label, const QString& title, const QString& text,
                              const char* icon = "dialog-information");
};

}
