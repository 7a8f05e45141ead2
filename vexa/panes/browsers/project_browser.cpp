#include "vexa/panes/browsers/project_browser.h"

#include "common/look/look.h"
#include "common/look/qt_text.h"
#include "vexa/panes/browsers/linked_project.h"
#include "vexa/panes/browsers/project_tree.h"
#include "vexa/shell/application.h"
#include "vexa/shell/bars/tool_bar_edit.h"
#include "vexa/shell/frame/main_frame.h"
#include "vexa/shell/help/help.h"

#include <QBoxLayout>
#include <QLabel>

namespace vexa {

using Match = ProjectItems::Match;

CBrowserView& projectBrowserView() {
    return *static_cast<CBrowserView*>(app().frame().pane(Command::projectBrowserPane).content());
}

static QWidget* newMemoryHint() {
    auto* hint = new QWidget;
    auto *sign = new QLabel, *text = new QLabel("Compile to see memory usage");
    sign->setPixmap(look::icon("help-about", look::colours::quietText).pixmap(16));
    text->setForegroundRole(QPalette::PlaceholderText);
    text->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    auto* row = new QHBoxLayout(hint);
    row->setContentsMargins(5, 1, 0, 2);
    row->addWidget(sign);
    row->addWidget(text, 1);
    hint->hide();
    return hint;
}

CBrowserView::CBrowserView() : tree_(new CBrowserViewTree), memoryHint_(newMemoryHint()) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 2, 0, 0);
    column->setSpacing(2);
    column->addWidget(newSearchBox());
    column->addWidget(tree_);
    column->addWidget(memoryHint_);
    setFocusProxy(tree_);
    tree_->setAccessibleName("Items of the project");
    setHelpTopic(this, HelpTopic::projectBrowser);
    app().projectBrowser = this;

    ProjectEvents& project = app().projectEvents;
    project.opened.listen(listening_, [this] { tree_->Build(); });
    project.closing.listen(listening_, [this] { tree_->Clear(); });
    project.settingsChanged.listen(listening_, [this] { tree_->UpdateProjectCaptions(); });
    app().viewsDue.listen(listening_, [this] { Rebuild(); });
    app().database.replaced.listen(listening_, [this] {
        showHint();
        if (builtModule()) Rebuild();
    });
    app().session.stateChanged.listen(listening_, [this](State) { showHint(); });
}

CBrowserView::~CBrowserView() { app().projectBrowser = nullptr; }

QWidget* CBrowserView::newSearchBox() {
    auto* box = new CVexaToolBarEditCtrl("Search...");
    box->setAccessibleName("Search");
    box->setTextMargins(3, 0, 0, 0);
    connect(box, &QLineEdit::textChanged, this, [this](const QString& text) {
        if (const ProjectItem* item = tree_->items().FindItemByName(fromQt(text), Match::beginning))
            tree_->select(*item);
    });
    connect(box, &QLineEdit::returnPressed, this, [this] { tree_->setFocus(); });
    return box;
}

// A parse that is due brings the next one.
void CBrowserView::Rebuild() {
    if (!isParseDue()) tree_->Fill();
}

void CBrowserView::showHint() { memoryHint_->setVisible(app().session.state() != State::noProject && !builtModule()); }

bool CBrowserView::hasItem(const std::string& qualifiedName) {
    return tree_->items().FindItemByName(qualifiedName, Match::whole);
}

void CBrowserView::showItem(const std::string& qualifiedName, const std::string& file) {
    if (qualifiedName.empty()) return;
    app().frame().pane(Command::projectBrowserPane).ShowPane(true, true);
    if (const ProjectItem* item = tree_->items().FindItemOfFile(qualifiedName, file)) tree_->select(*item);
}

}
