#include "vexa/shell/widgets/balloon_tip.h"

#include "common/look/look.h"

#include <QGridLayout>
#include <QLabel>
#include <QScreen>

namespace vexa {

static void showBalloon(QLabel& anchor, const QString& title, const QString& text, const char* icon) {
    auto* balloon = new QFrame(&anchor, Qt::Popup); // which a click elsewhere or Esc closes
    balloon->setAttribute(Qt::WA_DeleteOnClose);
    balloon->setAccessibleName(title);
    balloon->setFrameShape(QFrame::StyledPanel);
    balloon->setBackgroundRole(QPalette::ToolTipBase);

    auto* sign = new QLabel;
    sign->setPixmap(look::icon(icon).pixmap(16));
    auto* words = new QLabel(text);
    words->setTextFormat(Qt::PlainText);
    words->setWordWrap(true);
    words->setFixedWidth(
        std::min(words->fontMetrics().size(0, text).width() + 4, words->fontMetrics().averageCharWidth() * 55));
    auto* grid = new QGridLayout(balloon);
    grid->addWidget(sign, 0, 0);
    grid->addWidget(new QLabel("<b>" + title.toHtmlEscaped() + "</b>"), 0, 1);
    grid->addWidget(words, 1, 1);
    balloon->adjustSize();

    const QRect screen = anchor.screen()->availableGeometry();
    QRect place(anchor.mapToGlobal(anchor.rect().bottomLeft() + QPoint(0, 4)), balloon->size());
    if (place.bottom() > screen.bottom()) place.moveBottom(anchor.mapToGlobal(QPoint()).y() - 4);
    place.moveRight(std::min(place.right(), screen.right()));
    balloon->move(place.topLeft());
    balloon->show();
}

void CToolTipHelper::AddBalloonTip(QLabel* label, const QString& title, const QString& text, const char* icon) {
    label->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    QObject::disconnect(label, &QLabel::linkActivated, label, nullptr);
    QObject::connect(label, &QLabel::linkActivated, label, [=] { showBalloon(*label, title, text, icon); });
}

}
