#include "vexa/shell/panes/pane.h"

#include "common/look/look.h"
#include "vexa/shell/application.h"
#include "vexa/shell/panes/caption.h"
#include "vexa/shell/panes/slide_out.h"

#include <QApplication>
#include <QTimer>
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
    setWindowIcon(look::icon(infoOf(command).icon));
    if (isFixed) setFeatures(NoDockWidgetFeatures);
    setTitleBarWidget(new PaneCaption(*this, *holder_));
    setWidget(holder_);
    new Outline(*this);
    hide();
}

void CVexaDockablePane::setContent(QWidget* view) {
    view->setAccessibleName(windowTitle());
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
        setVisible(show);
        if (show) raise();
    }
    if (show && activate) holder_->setFocus();
}

void CVexaDockablePane::reveal() {
    ShowPane(true);
    if (slideOut_) slideOut_->slideOut();
}

void CVexaDockablePane::setAtEdge(bool isAtEdge) {
    if (isAtEdge == this->isAtEdge()) return;
    const bool hadFocus = holder_->isAncestorOf(QApplication::focusWidget());
    if (isAtEdge) {
        giveUpFocus(*holder_);
        setFloating(false);
        hide();
        slideOut_ = new SlideOut(*this, *holder_, strips_);
    } else {
        setWidget(holder_);
        holder_->show();
        std::exchange(slideOut_, nullptr)->retire();
    }
    ShowPane(isRequested_, hadFocus && !isAtEdge);
}

bool CVexaDockablePane::event(QEvent* event) {
    if (event->type() == QEvent::WindowBlocked && isFloating() && isActiveWindow()) {
        hasAsked_ = true;
        fieldBehind_ = strips_.frame().focusWidget();
    } else if (event->type() == QEvent::WindowUnblocked && hasAsked_) {
        QTimer::singleShot(0, this, &CVexaDockablePane::takeBackFocus); // when the dialog is gone
    }
    return QDockWidget::event(event);
}

// Behind a dialog, window managers turn to the frame, not to a floating pane: the next key would change the source.
void CVexaDockablePane::takeBackFocus() {
    if (QApplication::activeModalWidget()) return; // a second question
    const bool hasLedElsewhere = strips_.frame().focusWidget() != fieldBehind_;
    if (std::exchange(hasAsked_, false) && isVisible() && !hasLedElsewhere) activateWindow();
}

void CVexaDockablePane::closeEvent(QCloseEvent* event) {
    isRequested_ = false;
    giveUpFocus(*holder_);
    QDockWidget::closeEvent(event);
}

}
