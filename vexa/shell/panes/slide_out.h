#pragma once
// Panes that hide at the window's edge.

#include <QFrame>
#include <QMainWindow>
#include <QPointer>
#include <QToolBar>

namespace vexa {

class CVexaDockablePane;

// The four strips. Each shows only while it has a button.
class EdgeStrips {
public:
    explicit EdgeStrips(QMainWindow& frame);

    QMainWindow& frame() const { return frame_; }
    QToolBar& at(Qt::DockWidgetArea side) const { return *strips_.at(side); }
    QRect inside() const; // the part of the frame that lies between the bars
    void update() const;

private:
    QMainWindow& frame_;
    std::map<Qt::DockWidgetArea, QToolBar*> strips_;
};

// Lies over the window from a click on its button until the user turns to something else.
class SlideOut : public QFrame {
public:
    SlideOut(CVexaDockablePane& pane, QWidget& content, EdgeStrips& strips);

    void setOffered(bool isOffered); // on the strip
    void slideOut();
    void retire(); // the content has gone back

protected:
    void showEvent(QShowEvent*) override;
    void hideEvent(QHideEvent*) override;
    bool eventFilter(QObject* target, QEvent* event) override;

private:
    QRect place(bool isOut) const;

    EdgeStrips& strips_;
    const Qt::DockWidgetArea side_;
    const QSize size_;
    QAction* button_;
};

}
