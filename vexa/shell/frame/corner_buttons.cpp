#include "vexa/shell/frame/corner_buttons.h"

#include "common/look/look.h"
#include "vexa/shell/application.h"
#include "vexa/shell/preferences/sheet.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QEvent>
#include <QPainter>

namespace vexa {

namespace {

class CornerButton : public QAbstractButton {
public:
    CornerButton(QWidget& host, Qt::Corner corner, const char* icon, std::function<bool()> isWanted)
        : QAbstractButton(&host), corner_(corner), isWanted_(std::move(isWanted)) {
        auto* scrolled = qobject_cast<QAbstractScrollArea*>(&host);
        viewport_ = scrolled ? scrolled->viewport() : nullptr;
        setIcon(look::icon(icon));
        setFixedSize(26, 26);
        setFocusPolicy(Qt::NoFocus);
        setCursor(Qt::ArrowCursor);
        setAttribute(Qt::WA_Hover);
        hide();
        host.installEventFilter(this);
        if (viewport_) viewport_->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override {
        const bool isHost = watched == parent();
        if (isHost && (event->type() == QEvent::Leave || event->type() == QEvent::Hide)) hide();
        if (event->type() == QEvent::WindowDeactivate) hide(); // under a dialog the mouse leaves unnoticed
        if (isHost && event->type() == QEvent::Enter) setVisible(isWanted_());
        if (event->type() == QEvent::Enter || event->type() == QEvent::Resize) place();
        return false;
    }

    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setOpacity(underMouse() ? 1 : 60 / 255.0);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(look::colours::line);
        painter.setBrush(look::colours::window);
        painter.drawEllipse(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5));
        icon().paint(&painter, rect().adjusted(5, 5, -5, -5));
    }

private:
    void place() {
        const QRect area = (viewport_ ? viewport_->geometry() : parentWidget()->rect()).adjusted(5, 5, -5, -5);
        move(area.right() + 1 - width(), corner_ == Qt::TopRightCorner ? area.top() : area.bottom() + 1 - height());
        raise();
    }

    const Qt::Corner corner_;
    const std::function<bool()> isWanted_;
    QWidget* viewport_;
};

}

void addCornerButtons(QWidget* host, PreferencesPage page, Command atBottom) {
    auto* top =
        new CornerButton(*host, Qt::TopRightCorner, "configure", [] { return app().preferences.CornerButtons; });
    top->setAccessibleName("Preferences");
    QObject::connect(
        top, &QAbstractButton::clicked, top, [page] { app().attempt([page] { showPreferences(page); }); },
        Qt::QueuedConnection);
    if (atBottom == Command::none) return;
    auto* bottom = new CornerButton(*host, Qt::BottomRightCorner, "go-bottom", [] { return true; });
    bottom->setToolTip(infoOf(atBottom).text);
    bottom->setAccessibleName(bottom->toolTip());
    QObject::connect(bottom, &QAbstractButton::clicked, [=] { app().commands.run(atBottom, host); });
}

}
