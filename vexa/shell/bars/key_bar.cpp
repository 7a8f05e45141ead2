#include "vexa/shell/bars/key_bar.h"

#include "common/look/look.h"
#include "vexa/shell/application.h"

#include <QHBoxLayout>
#include <QStyleOption>
#include <QStylePainter>
#include <QToolButton>

namespace vexa {

namespace {

// Keeps its width whatever it says, and cuts a long name at its end.
class KeyButton : public QToolButton {
public:
    QSize sizeHint() const override { return {35, QToolButton::sizeHint().height()}; }

protected:
    void paintEvent(QPaintEvent*) override {
        QStyleOptionToolButton option;
        initStyleOption(&option);
        option.text.clear();
        QStylePainter painter(this);
        painter.drawComplexControl(QStyle::CC_ToolButton, option);
        painter.setPen(look::colours::quietText);
        painter.drawText(rect(), Qt::AlignCenter, fontMetrics().elidedText(text(), Qt::ElideRight, width() - 2));
    }
};

}

CVexaKeyBar::CVexaKeyBar() : QToolBar("F Bar") {
    setObjectName(windowTitle());
    setMovable(false);
    auto* row = new QWidget;
    row->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    auto* layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    QFont small = font();
    small.setPointSizeF(small.pointSizeF() * 0.85);
    for (Key& key : keys_) {
        key.button = new KeyButton;
        key.button->setFont(small);
        key.button->setAutoRaise(true);
        key.button->setFocusPolicy(Qt::NoFocus);
        key.button->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        connect(key.button, &QToolButton::clicked, this, [&key] { app().commands.run(key.command); });
        layout->addWidget(key.button, 1);
    }
    addWidget(row);
    UpdateLabels({});
}

void CVexaKeyBar::UpdateLabels(Qt::KeyboardModifiers modifiers) {
    for (size_t index = 0; index < keys_.size(); ++index) {
        const QKeySequence pressed(QKeyCombination(modifiers, Qt::Key(Qt::Key_F1 + index)));
        const auto info = std::ranges::find_if(allCommands(), [&](const CommandInfo& info) {
            return *info.keyBarName && app().commands.exists(info.command) &&
                   CommandRouter::keysOf(info.command).contains(pressed);
        });
        const bool isTaken = info != allCommands().end();
        Key& key = keys_[index];
        key.command = isTaken ? info->command : Command::none;
        key.button->setText(QString("F%1").arg(index + 1) + (isTaken ? QString(": ") + info->keyBarName : ""));
        key.button->setToolTip(isTaken ? info->hint : "");
    }
}

}
