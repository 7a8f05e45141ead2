#include "vexa/project/document/progress_window.h"

#include <QApplication>
#include <QBoxLayout>
#include <QDeadlineTimer>
#include <QLabel>
#include <QProgressBar>
#include <QThread>
#include <QWindow>

namespace vexa {

// Nothing has its place, or can be painted, before the window system has answered.
static void waitUntilOnScreen(const QWidget& window) {
    for (const QDeadlineTimer patience(100);
         window.isVisible() && !window.windowHandle()->isExposed() && !patience.hasExpired(); QThread::usleep(200))
        QApplication::processEvents(QEventLoop::ExcludeUserInputEvents | QEventLoop::ExcludeSocketNotifiers);
}

// A Wayland compositor gives the keyboard to any window of its own, but not to a tip.
static Qt::WindowType typeWithoutKeyboard() {
    return QGuiApplication::platformName() == "wayland" ? Qt::ToolTip : Qt::Tool;
}

CProgressWnd::CProgressWnd(QWidget& owner)
    : QFrame(&owner, typeWithoutKeyboard() | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus),
      label_(new QLabel), bar_(new QProgressBar) {
    setWindowTitle("VEXA");
    setAttribute(Qt::WA_ShowWithoutActivating);
    setFrameShape(QFrame::StyledPanel);
    bar_->setTextVisible(false);
    bar_->setFixedSize(fontMetrics().averageCharWidth() * 48, fontMetrics().height() / 2);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(24, 20, 24, 24);
    column->setSpacing(12);
    column->addWidget(label_);
    column->addWidget(bar_);
}

CProgressWnd::~CProgressWnd() { parentWidget()->setUpdatesEnabled(true); }

void CProgressWnd::Show(const QString& text) {
    label_->setText(text);
    SetTotal(0);
    if (!isVisible()) {
        waitUntilOnScreen(*parentWidget()); // at start-up the main window has yet to find its place
        adjustSize();
        Center();
        show();
        waitUntilOnScreen(*this);
        parentWidget()->setUpdatesEnabled(false);
    }
    repaint();
}

// A message would leave its picture on a window that is not painted.
bool CProgressWnd::event(QEvent* event) {
    if (event->type() == QEvent::WindowBlocked) parentWidget()->setUpdatesEnabled(true);
    return QFrame::event(event);
}

void CProgressWnd::Center() { move(parentWidget()->frameGeometry().center() - rect().center()); }

void CProgressWnd::SetTotal(size_t steps) {
    count_ = 0;
    total_ = steps;
    bar_->setValue(0);
}

// The bar repaints itself at once when its value changes.
void CProgressWnd::SetPercent() {
    ++count_;
    bar_->setValue(count_ >= total_ ? 100 : int((100 * count_ + total_ - 1) / total_));
}

}
