#include "vexa/assistant/search/mode_button.h"

#include "common/look/look.h"
#include "vexa/shell/application.h"

#include <QMenu>
#include <QPainter>

namespace vexa {

// Three letters, with a bracket under those that match.
static QIcon pictureOf(int firstLetter, int lastLetter) {
    constexpr int size = 22, letterWidth = 7;
    QIcon icon;
    for (const int scale : {1, 2, 3}) {
        QPixmap picture(QSize(size, size) * scale);
        picture.setDevicePixelRatio(scale);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        QFont font;
        font.setPixelSize(11);
        painter.setFont(font);
        for (int letter = 0; letter < 3; ++letter) {
            const bool matches = letter >= firstLetter && letter <= lastLetter;
            painter.setPen(matches ? look::colours::text : look::colours::disabledText);
            painter.drawText(QRect(letter * letterWidth, 2, letterWidth + 1, 14), Qt::AlignCenter, QChar('a' + letter));
        }
        const QRect bracket(firstLetter * letterWidth, 15, (lastLetter - firstLetter + 1) * letterWidth + 1, 3);
        painter.setClipRegion(QRegion(bracket) - bracket.adjusted(1, 0, -1, -1));
        painter.fillRect(bracket, look::colours::accent);
        painter.end();
        icon.addPixmap(picture);
    }
    return icon;
}

SearchModeButton::SearchModeButton() {
    setText(infoOf(Command::searchMode).text);
    setAutoRaise(true);
    setIconSize({22, 22});
    setFocusPolicy(Qt::NoFocus);
    setPopupMode(MenuButtonPopup);
    setMenu(new QMenu(this));
    app().commands.fill(*menu(), {Command::searchBeginning, Command::searchSubstring, Command::searchWholeWord});
    connect(this, &QToolButton::clicked, [] { app().commands.run(Command::searchMode); });
}

void SearchModeButton::OnUpdateSearchMode() {
    const auto show = [this](Command mode, int firstLetter, int lastLetter) {
        setIcon(pictureOf(firstLetter, lastLetter));
        setToolTip(infoOf(mode).hint);
    };
    switch (app().preferences.search.mode) {
    case SearchOptions::beginning: return show(Command::searchBeginning, 0, 0);
    case SearchOptions::substring: return show(Command::searchSubstring, 1, 1);
    case SearchOptions::wholeWord: return show(Command::searchWholeWord, 0, 2);
    }
}

}
