#include "vexa/shell/panes/pane.h"

#include "common/look/look.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"
#include "vexa/shell/panes/caption.h"
#include "vexa/shell/panes/slide_out.h"

#include <QApplication>
#include <QVBoxLayout>

namespace vexa {

namespace {

// Gives a pane its first size, whatever its view would like.
class Holder : public QWidget {
public:
    explicit Holder(QSize size) : size_(size) { (new QVBoxLayout(this))->setContentsMargins({}); }
    QSize sizeHint() const override { return size_; }

private:
    const QSize size_;
};

// A floating pane has no frame of the window manager, and would melt into what lies behind it.
class Outline : public QWidget {
public:
    explicit Outline(QDockWidget& pane) : QWidget(&pane) {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        pane.installEventFilter(this);
        connect(&pane, &QDockWidget::topLevelChanged, this, &QWidget::setVisible);
        hide();
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() != QEvent::Resize && event->type() != QEvent::Show) return false;
        setGeometry(parentWidget()->rect());
        raise();
        return false;
    }
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setPen(QPen(look::colours::quietText, 2));
        painter.drawRect(rect());
    }
};

}

void giveUpFocus(const QWidget& leaving) {
    if (leaving.isAncestorOf(QApplication::focusWidget())) app().documents.FocusActiveView();
}

CVexaDockablePane::CVexaDockablePane(Command command, const QString& caption, EdgeStrips& strips)
    : QDockWidget(caption, &strips.frame()), command(command), strips_(strips) {
    const bool isFixed = command == Command::chatPane;
    const QSize inLines(isFixed ? 22 : 18, 12);
    holder_ = new Holder(inLines * fontMetrics().height());
    setObjectName(caption);
    setAttribute(Qt::WA_ShowWithoutActivating); // ShowPane does that, if it is wanted
    if (isFixed) setFeatures(NoDockWidgetFeatures);
    setTitleBarWidget(new PaneCaption(*this, *holder_));
    setWidget(holder_);
    new Outline(*this);
    hide();
    connect(this, &QDockWidget::topLevelChanged, this, [this](bool isFloating) {
        if (!strips_.frame().isVisible()) return;
        if (const CVexaDocument* document = app().documents.GetActiveDocument(); document && isFloating)
            document->view()->setFocus(); // or the frame would turn to any other pane
        if (!isFloating) raise();
        // While it is dragged, window managers don't know its window, and would lose the focus with it where it docks.
        if (!(windowFlags() & Qt::X11BypassWindowManagerHint)) app().frame().focus(*holder_);
    });
}

void CVexaDockablePane::setContent(QWidget* view) {
    view->setAccessibleName(windowTitle());
    // Else they would go to the source behind the pane.
    for (const Command command :
         {Command::cut, Command::copy, Command::paste, Command::undo, Command::redo, Command::selectAll})
        app().commands.on(holder_, command, [] {}).enabledIf([] { return false; });
    holder_->layout()->addWidget(view);
    holder_->setFocusProxy(view);
}

void CVexaDockablePane::ShowPane(bool show, bool activate) {
    isRequested_ = show;
    if (!show) giveUpFocus(*holder_);
    if (slideOut_) {
        slideOut_->setOffered(show);
        if (show && activate) slideOut_->slideOut();
    } else {
        QHideEvent hidden; // for which Qt keeps a pane's size, and which none gets before the window is there
        if (show && isHidden()) event(&hidden);
        setVisible(show);
        if (show && !isFloating()) raise(); // some window managers would give a window the focus for this
    }
    if (show && activate) app().frame().focus(*holder_);
}

void CVexaDockablePane::reveal() {
    ShowPane(true);
    if (slideOut_) slideOut_->slideOut();
}

void CVexaDockablePane::setAtEdge(bool isAtEdge) {
    if (isAtEdge == this->isAtEdge()) return;
    const bool hadFocus = holder_->isAncestorOf(QApplication::focusWidget());
    if (isAtEdge) {
        hide(); // first, or it would come to the front of its tabs
        setFloating(false);
        slideOut_ = new SlideOut(*this, *holder_, strips_);
    } else {
        setWidget(holder_);
        holder_->show();
        std::exchange(slideOut_, nullptr)->retire();
    }
    ShowPane(isRequested_, hadFocus && !isAtEdge);
    if (hadFocus && isAtEdge) app().documents.FocusActiveView();
}

void CVexaDockablePane::closeEvent(QCloseEvent* event) {
    isRequested_ = false;
    giveUpFocus(*holder_);
    QDockWidget::closeEvent(event);
}

}
