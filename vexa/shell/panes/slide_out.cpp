#include "vexa/shell/panes/slide_out.h"

#include "vexa/shell/panes/caption.h"
#include "vexa/shell/panes/pane.h"

#include <QApplication>
#include <QMenuBar>
#include <QPropertyAnimation>
#include <QStatusBar>
#include <QStyleOption>
#include <QStylePainter>
#include <QToolButton>
#include <QVBoxLayout>

namespace vexa {

namespace {

// At the left and the right its text runs downwards.
class StripButton : public QToolButton {
public:
    StripButton(const QString& caption, bool isUpright) : isUpright_(isUpright) {
        setText(caption);
        setFocusPolicy(Qt::NoFocus);
    }
    QSize sizeHint() const override {
        return isUpright_ ? QToolButton::sizeHint().transposed() : QToolButton::sizeHint();
    }

protected:
    void paintEvent(QPaintEvent* event) override {
        if (!isUpright_) return QToolButton::paintEvent(event);
        QStyleOptionToolButton option;
        initStyleOption(&option);
        option.rect = option.rect.transposed();
        QStylePainter painter(this);
        painter.translate(width(), 0);
        painter.rotate(90);
        painter.drawComplexControl(QStyle::CC_ToolButton, option);
    }

private:
    const bool isUpright_;
};

bool isUpright(Qt::DockWidgetArea side) { return side == Qt::LeftDockWidgetArea || side == Qt::RightDockWidgetArea; }

}

EdgeStrips::EdgeStrips(QMainWindow& frame) : frame_(frame) {
    for (const auto side :
         {Qt::LeftDockWidgetArea, Qt::RightDockWidgetArea, Qt::TopDockWidgetArea, Qt::BottomDockWidgetArea}) {
        QToolBar* strip = strips_[side] = new QToolBar;
        strip->setObjectName(QString("Strip %1").arg(side));
        strip->setMovable(false);
        frame.addToolBarBreak(Qt::ToolBarArea(side));
        frame.addToolBar(Qt::ToolBarArea(side), strip);
    }
    update();
}

void EdgeStrips::update() const {
    for (const auto& [side, strip] : strips_)
        strip->setVisible(std::ranges::any_of(strip->actions(), &QAction::isVisible));
}

QRect EdgeStrips::inside() const {
    QRect area = frame_.centralWidget()->geometry();
    for (const QDockWidget* pane : frame_.findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly))
        if (pane->isVisible() && !pane->isFloating()) area |= pane->geometry() & frame_.rect();
    return area;
}

SlideOut::SlideOut(CVexaDockablePane& pane, QWidget& content, EdgeStrips& strips)
    : QFrame(&strips.frame()), strips_(strips), side_(strips.frame().dockWidgetArea(&pane)),
      size_(pane.size().expandedTo(content.sizeHint())) {
    setFrameShape(StyledPanel);
    setAutoFillBackground(true);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(new PaneCaption(pane, content));
    column->addWidget(&content, 1);
    hide();

    auto* button = new StripButton(pane.windowTitle(), isUpright(side_));
    connect(button, &QToolButton::clicked, this, [this, &pane] { isVisible() ? hide() : pane.ShowPane(true, true); });
    button_ = strips.at(side_).addWidget(button);
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
        if (now && now->window() == window() && !isAncestorOf(now) && !qobject_cast<QMenuBar*>(now)) hide();
    });
}

void SlideOut::setOffered(bool isOffered) {
    button_->setVisible(isOffered);
    if (!isOffered) hide();
    strips_.update();
}

QRect SlideOut::place(bool isOut) const {
    QRect area = strips_.inside();
    const int width = isOut ? std::min(size_.width(), area.width() * 2 / 3) : 1;
    const int height = isOut ? std::min(size_.height(), area.height() * 2 / 3) : 1;
    switch (side_) {
    case Qt::LeftDockWidgetArea: area.setWidth(width); break;
    case Qt::RightDockWidgetArea: area.setLeft(area.right() + 1 - width); break;
    case Qt::TopDockWidgetArea: area.setHeight(height); break;
    default: area.setTop(area.bottom() + 1 - height);
    }
    return area;
}

void SlideOut::slideOut() {
    if (isVisible()) return;
    auto* motion = new QPropertyAnimation(this, "geometry", this);
    motion->setStartValue(place(false));
    motion->setEndValue(place(true));
    motion->setDuration(100);
    motion->start(QAbstractAnimation::DeleteWhenStopped);
    show();
    raise();
}

void SlideOut::retire() {
    setOffered(false);
    button_->deleteLater();
    deleteLater(); // its caption's button has asked for this
}

void SlideOut::showEvent(QShowEvent*) { qApp->installEventFilter(this); }
void SlideOut::hideEvent(QHideEvent*) {
    qApp->removeEventFilter(this);
    giveUpFocus(*this);
}

// It may have come out without taking the focus. Then it goes when the user carries on where the focus is.
bool SlideOut::eventFilter(QObject* target, QEvent* event) {
    const QWidget* focus = window()->focusWidget();
    const bool isInput = event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress;
    if (isInput && focus && !isAncestorOf(focus) && (target == focus || target->parent() == focus)) hide();
    if (event->type() == QEvent::Resize && target == window()) hide();
    return false;
}

}
