#include "vexa/shell/panes/caption.h"

#include "common/look/look.h"
#include "vexa/shell/panes/pane.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QToolButton>

namespace vexa {

PaneCaption::PaneCaption(CVexaDockablePane& pane, QWidget& content) : content_(content) {
    auto* name = new QLabel(pane.windowTitle());
    QPalette colours = name->palette();
    colours.setColor(QPalette::WindowText, look::colours::captionText);
    name->setPalette(colours);
    name->setMinimumHeight(fontMetrics().height() + 6);

    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(8, 1, 2, 1);
    row->setSpacing(0);
    row->addWidget(name, 1);
    connect(qApp, &QApplication::focusChanged, this, qOverload<>(&QWidget::update));
    if (pane.features() == QDockWidget::NoDockWidgetFeatures) return;

    addButton(look::Glyph::window, "Float or dock", [&pane] {
        pane.setAtEdge(false);
        pane.setFloating(!pane.isFloating());
        const QWidget& frame = *pane.parentWidget();
        if (pane.isFloating()) // off the pane that takes its place
            pane.move(pane.pos() + (frame.geometry().center() - pane.geometry().center()) / 3);
    });
    addButton(look::Glyph::pin, "Auto Hide", [&pane] { pane.setAtEdge(!pane.isAtEdge()); });
    addButton(look::Glyph::close, "Close", [&pane] { pane.ShowPane(false); });
}

void PaneCaption::addButton(look::Glyph glyph, const QString& tip, std::function<void()> action) {
    auto* button = new QToolButton;
    button->setIcon(look::glyph(glyph));
    button->setIconSize({14, 14});
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    button->setToolTip(tip);
    button->setAccessibleName(tip);
    connect(button, &QToolButton::clicked, this, std::move(action));
    layout()->addWidget(button);
}

// The pane needs the click too, to be dragged.
void PaneCaption::mousePressEvent(QMouseEvent* event) {
    content_.setFocus();
    event->ignore();
}

void PaneCaption::paintEvent(QPaintEvent*) {
    constexpr QColor inactiveCaption{213, 221, 232};
    const bool isActive = content_.isAncestorOf(QApplication::focusWidget());
    QPainter(this).fillRect(rect(), isActive ? look::colours::activeCaption : inactiveCaption);
}

}
