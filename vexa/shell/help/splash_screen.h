#pragma once

#include <QDialog>

namespace vexa {

QIcon applicationIcon();

// Name and version while the IDE starts; run modally it is the About box, which a click ends.
class CVexaSplashScreen : public QDialog {
public:
    explicit CVexaSplashScreen(QWidget* frame = nullptr);
    void showAtOnce(); // although no event loop runs

protected:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent*) override { accept(); }
};

}
