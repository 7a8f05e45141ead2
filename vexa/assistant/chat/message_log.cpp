#include "vexa/assistant/chat/message_log.h"

#include "common/look/look.h"
#include "vexa/assistant/answers/chat_text.h"

#include <QBoxLayout>
#include <QClipboard>
#include <QGuiApplication>
#include <QLabel>
#include <QPainter>
#include <QPainterPath>
#include <QScrollBar>
#include <QTextDocument>
#include <QToolButton>

namespace vexa {
namespace {

constexpr int indent = 30; // that a bubble keeps from the other side

// As wide as its text, or as the room that it gets. The corner towards the speaker is square.
class Bubble : public QLabel {
public:
    enum Side { received, sent };

    Bubble(Side side, const QString& html) : side_(side) {
        setTextFormat(Qt::RichText);
        setText(html);
        setWordWrap(true);
        setContentsMargins(padding, 8, padding, 8);
        setTextInteractionFlags(side == sent ? Qt::NoTextInteraction
                                             : Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
        setContextMenuPolicy(Qt::NoContextMenu);
        QTextDocument unwrapped;
        unwrapped.setDocumentMargin(0);
        unwrapped.setHtml(html);
        setMinimumWidth(2 * radius);
        setMaximumWidth(std::clamp(int(unwrapped.idealWidth()) + 2 * padding + 2, 2 * radius, QWIDGETSIZE_MAX));
    }

private:
    static constexpr int radius = 15, padding = 12;

    void paintEvent(QPaintEvent* event) override {
        const QRectF area = QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5);
        QRectF corner(area.topLeft(), QSizeF(radius, radius));
        if (side_ == sent) corner.moveBottomRight(area.bottomRight());
        QPainterPath round, square;
        round.addRoundedRect(area, radius, radius);
        square.addRect(corner);

        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QColor(0xD0D4DD));
        painter.setBrush(QColor(side_ == sent ? 0xFAFBFC : 0xE9EEF7));
        painter.drawPath(round.united(square));
        painter.end();
        QLabel::paintEvent(event);
    }

    const Side side_;
};

QWidget* newCopyButton(const QString& value) {
    auto* button = new QToolButton;
    QIcon icon = look::icon("edit-copy", look::colours::quietText);
    icon.addPixmap(look::icon("edit-copy", QColor(0xFFA500)).pixmap(32), QIcon::Active);
    button->setIcon(icon);
    button->setText("Copy value to clipboard");
    button->setToolTip(button->text());
    button->setAutoRaise(true);
    button->setCursor(Qt::PointingHandCursor);
    QObject::connect(button, &QToolButton::clicked, [value] { QGuiApplication::clipboard()->setText(value); });
    return button;
}

}

MessageLog::MessageLog() : messages_(new QVBoxLayout), dots_(new QLabel) {
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setWidgetResizable(true);
    setWidget(new QWidget);
    widget()->setBackgroundRole(QPalette::Base);
    dots_->setAccessibleName("Typing");
    dots_->setFixedHeight(20);
    dots_->setIndent(12);
    QFont large = font();
    large.setBold(true);
    large.setLetterSpacing(QFont::AbsoluteSpacing, 3);
    dots_->setFont(large);

    auto* column = new QVBoxLayout(widget());
    column->setContentsMargins(10, 10, 10, 0);
    column->setSpacing(0);
    column->addStretch(1);
    column->addLayout(messages_);
    column->addWidget(dots_);
    messages_->setSpacing(8);

    dotsTimer_.callOnTimeout([this] { dots_->setText(QString((dots_->text().size() + 1) % 4, '.')); });
    QScrollBar* bar = verticalScrollBar();
    connect(bar, &QScrollBar::actionTriggered, this,
            [this, bar] { staysAtEnd_ = bar->sliderPosition() == bar->maximum(); });
    connect(bar, &QScrollBar::rangeChanged, this, [this, bar] {
        if (staysAtEnd_) bar->setValue(bar->maximum());
    });
}

void MessageLog::addSent(const QString& line) {
    auto* row = new QHBoxLayout;
    row->addSpacing(indent);
    row->addStretch();
    row->addWidget(new Bubble(Bubble::sent, "<div style=\"white-space:pre-wrap\">" + plainToHtml(line) + "</div>"), 1);
    add(row);
}

QLabel& MessageLog::addReceived(const QString& name, const QString& html, const QString& copyValue) {
    auto* bubble = new Bubble(Bubble::received, html);
    bubble->setAccessibleDescription(name);
    auto* row = new QHBoxLayout;
    row->addWidget(bubble, 1);
    if (copyValue.isEmpty())
        row->addSpacing(indent);
    else
        row->addWidget(newCopyButton(copyValue));
    row->addStretch();

    auto* message = new QVBoxLayout;
    message->setSpacing(2);
    message->addWidget(new QLabel("<b style=\"color:#E49400\">" + name.toHtmlEscaped() + "</b>"));
    message->addLayout(row);
    add(message);
    return *bubble;
}

void MessageLog::add(QLayout* message) {
    auto* holder = new QWidget;
    message->setContentsMargins({});
    holder->setLayout(message);
    messages_->addWidget(holder);
    staysAtEnd_ = true;
    verticalScrollBar()->setValue(verticalScrollBar()->maximum());
}

void MessageLog::clear() {
    while (const QLayoutItem* message = messages_->itemAt(0))
        delete message->widget();
}

void MessageLog::showTyping(bool isTyping) {
    if (isTyping == dotsTimer_.isActive()) return;
    if (isTyping)
        dotsTimer_.start(200);
    else
        dotsTimer_.stop();
    dots_->clear();
}

}
