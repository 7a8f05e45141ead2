#include "vexa/shell/bars/menu_bar.h"

#include "common/look/qt_text.h"
#include "system/files.h"
#include "vexa/core/recent_projects.h"
#include "vexa/shell/application.h"

#include <QMenu>
#include <QStyleOption>
#include <QStylePainter>
#include <QToolButton>

namespace vexa {

namespace {

void drawInRed(QWidget& menu, QStyle::ControlElement element, QStyleOptionMenuItem item) {
    for (const auto role : {QPalette::Text, QPalette::WindowText, QPalette::ButtonText, QPalette::HighlightedText})
        item.palette.setColor(role, Qt::red);
    QStylePainter(&menu).drawControl(element, item);
}

class MainMenu : public QMenu {
public:
    MainMenu(const QString& title, QWidget* bar, const bool& isUpdateKnown)
        : QMenu(title, bar), isUpdateKnown_(isUpdateKnown) {}

protected:
    void paintEvent(QPaintEvent* event) override {
        QMenu::paintEvent(event);
        for (QAction* action : actions()) {
            if (!isUpdateKnown_ || action->data() != int(Command::checkForUpdates)) continue;
            QStyleOptionMenuItem item;
            initStyleOption(&item, action);
            item.rect = actionGeometry(action);
            QPainter(this).fillRect(item.rect.adjusted(1, 0, -1, 0), palette().base()); // inside the frame
            drawInRed(*this, QStyle::CE_MenuItem, item);
        }
    }

private:
    const bool& isUpdateKnown_;
};

class ChatButton : public QToolButton {
public:
    explicit ChatButton(CVexaMenuBar& bar) : QToolButton(&bar), bar_(bar) {
        setDefaultAction(app().commands.action(Command::chatPane));
        setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        setAutoRaise(true);
        setFocusPolicy(Qt::NoFocus);
    }
    QSize sizeHint() const override { return QToolButton::sizeHint() + QSize(14, 0); } // for the badge

protected:
    void paintEvent(QPaintEvent* event) override {
        QToolButton::paintEvent(event);
        if (!bar_.chatBadge()) return;
        const QString count = bar_.chatBadge() > 9 ? "9+" : QString::number(bar_.chatBadge());
        QFont small = font();
        small.setPixelSize(10);
        small.setBold(true);
        QRect badge(QPoint(), QFontMetrics(small).size(0, count) + QSize(6, 0));
        badge.moveTopRight({width() - 3, 1});
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(Qt::red);
        painter.drawRoundedRect(badge, 3, 3);
        painter.setPen(Qt::white);
        painter.setFont(small);
        painter.drawText(badge, Qt::AlignCenter, count);
    }

private:
    const CVexaMenuBar& bar_;
};

// "&1 main"
QString numbered(size_t index, std::string_view name) {
    return QString(index < 9 ? "&%1 " : "%1 ").arg(index + 1) + toQt(name).replace("&", "&&");
}

void addRecentProjects(QMenu& menu) {
    const std::vector<std::string> paths = recentProjects();
    if (paths.empty()) menu.addAction("Recent Project")->setEnabled(false);
    for (size_t index = 0; index < paths.size(); ++index)
        menu.addAction(numbered(index, paths[index]), [path = paths[index]] {
            app().commands.runFirst([&] {
                if (!app().projects->OpenDocumentFile(path) && !files::isFile(path)) removeRecentProject(path);
            });
        });
}

void addOpenDocuments(QMenu& menu) {
    const std::vector<CVexaDocument*> documents = app().documents.all();
    for (size_t index = 0; index < documents.size(); ++index) {
        CVexaDocument* document = documents[index];
        QAction* entry = menu.addAction(numbered(index, document->title()), document, [document] {
            app().attempt([&] { app().documents.OpenItem(document->item()); });
        });
        entry->setCheckable(true);
        entry->setChecked(document == app().documents.GetActiveDocument());
    }
}

}

CVexaMenuBar::CVexaMenuBar() {
    setWindowTitle("Menu Bar");
    app().commands.addChangingEntries = [](QMenu& menu, MenuEntry::Filling filling) {
        if (filling == MenuEntry::recentProjects)
            addRecentProjects(menu);
        else
            addOpenDocuments(menu);
    };
    for (const MenuEntry& entry : mainMenu()) {
        auto* menu = new MainMenu(entry.text, this, isUpdateKnown_);
        app().commands.fill(*menu, entry.entries);
        addMenu(menu);
    }
    if (app().preferences.isAdvanced) setCornerWidget(new ChatButton(*this));
    app().updateChecked.listen(listening_, [this](bool isNewer) {
        isUpdateKnown_ = isNewer;
        update();
    });
}

void CVexaMenuBar::SetChatBadge(int count) {
    chatBadge_ = count;
    if (cornerWidget()) cornerWidget()->update();
}

void CVexaMenuBar::paintEvent(QPaintEvent* event) {
    QMenuBar::paintEvent(event);
    if (!isUpdateKnown_) return;
    QStyleOptionMenuItem help;
    initStyleOption(&help, actions().back());
    help.rect = actionGeometry(actions().back());
    drawInRed(*this, QStyle::CE_MenuBarItem, help);
}

}
