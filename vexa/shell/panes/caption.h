#pragma once

#include "common/look/look.h"

#include <QWidget>

namespace vexa {

class CVexaDockablePane;

// A pane's name, and the buttons that float, pin and close it. It is lighter while the focus is in the content, which a
// click here leads to.
class PaneCaption : public QWidget {
public:
    PaneCaption(CVexaDockablePane& pane, QWidget& content);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent*) override;

private:
    void addButton(look::Glyph glyph, const QString& tip, std::function<void()> action);

    QWidget& content_;
};

}
