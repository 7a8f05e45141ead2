#include "vexa/shell/preferences/sheet.h"

#include "common/look/alt_keys.h"
#include "common/look/message_boxes.h"
#include "vexa/shell/application.h"
#include "vexa/shell/preferences/own_pages.h"

#include <QAbstractButton>
#include <QBoxLayout>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QShortcut>
#include <QStackedWidget>
#include <QTreeWidget>

namespace vexa {

namespace {

// Category and name, in the order of the pages.
constexpr std::pair<const char*, const char*> names[] = {
    {"IDE", "General"},    {"IDE", "Browser - Project"}, {"IDE", "Browser - File"}, {"IDE", "Watch and Locals"},
    {"IDE", "Compiler"},   {"IDE", "Debugger"},          {"Editor", "General"},     {"Editor", "Kavor BASIC"},
    {"Editor", "Kavor C"}, {"Output", "General"},        {"Colors", "Output"},      {"Colors", "Editor"},
};

struct ShownLast {
    PreferencesPage page = PreferencesPage::general;
};

}

CPreferencesDlg::CPreferencesDlg(PreferencesPage first)
    : QDialog(look::frontWindow()), tree_(new QTreeWidget), heading_(new QLabel), stack_(new QStackedWidget) {
    setWindowTitle("Preferences for VEXA");
    QFont bold = font();
    bold.setBold(true);
    heading_->setFont(bold);

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Apply);
    apply_ = buttons->button(QDialogButtonBox::Apply);
    apply_->setEnabled(false);
    QPushButton* ok = buttons->button(QDialogButtonBox::Ok);
    connect(apply_, &QPushButton::clicked, this, [this, ok] {
        const bool hadFocus = apply_->hasFocus();
        if (apply() && hadFocus) ok->setFocus(); // else "Defaults" would get it, and Enter press that
    });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(buttons, &QDialogButtonBox::accepted, this, [this] {
        if (apply()) accept();
    });
    connect(buttons->addButton("Defaults", QDialogButtonBox::ResetRole), &QPushButton::clicked, this, [this] {
        static_cast<CPreferencesPageBase*>(stack_->currentWidget())->showDefaults();
        apply_->setEnabled(true);
    });

    auto* grid = new QGridLayout(this);
    grid->setSpacing(12);
    grid->addWidget(tree_, 0, 0, 2, 1);
    grid->addWidget(heading_, 0, 1);
    grid->addWidget(stack_, 1, 1);
    grid->addWidget(buttons, 2, 0, 1, 2);
    stack_->setMinimumSize(fontMetrics().height() * QSize(35, 24));
    look::giveAltKeys(*this); // the buttons choose before any page
    new QShortcut(QKeySequence("Ctrl+Tab"), this, [this] { turnPage(+1); });
    new QShortcut(QKeySequence("Ctrl+Shift+Tab"), this, [this] { turnPage(-1); });
    fillTree();
    showPage(first == PreferencesPage::shownLast ? app().one<ShownLast>().page : first);
}

void CPreferencesDlg::fillTree() {
    tree_->setAccessibleName("Pages");
    tree_->setHeaderHidden(true);
    tree_->setFixedWidth(fontMetrics().height() * 12);
    QTreeWidgetItem* category = nullptr;
    for (const auto& [page, create] : app().preferencePages) {
        const auto [categoryName, name] = names[int(page)];
        if (!category || category->text(0) != categoryName) category = new QTreeWidgetItem(tree_, {categoryName});
        (rows_[page] = new QTreeWidgetItem(category, {name}))->setData(0, Qt::UserRole, int(page));
    }
    tree_->expandAll();
    connect(tree_, &QTreeWidget::currentItemChanged, this, [this](QTreeWidgetItem* row) {
        app().attempt(
            [&] { showPage(PreferencesPage((row->parent() ? row : row->child(0))->data(0, Qt::UserRole).toInt())); });
    });
}

void CPreferencesDlg::showPage(PreferencesPage page) {
    if (!rows_.contains(page)) page = PreferencesPage::general;
    if (!opened_.contains(page)) {
        CPreferencesPageBase* made = app().preferencePages.at(page)();
        if (made->layout()) made->layout()->setContentsMargins({});
        stack_->addWidget(opened_[page] = made);
        watchControls(*made);
    }
    stack_->setCurrentWidget(opened_[page]);
    look::giveAltKeys(*this);
    heading_->setText(QString("%1: %2").arg(names[int(page)].first, names[int(page)].second));
    app().one<ShownLast>().page = page;
    // A category keeps the selection, so that the arrow keys can pass it.
    if (const QTreeWidgetItem* row = tree_->currentItem(); !row || row->child(0) != rows_[page])
        tree_->setCurrentItem(rows_[page]);
}

void CPreferencesDlg::turnPage(int step) {
    const auto count = std::ssize(rows_);
    const auto shown = std::distance(rows_.begin(), rows_.find(app().one<ShownLast>().page));
    tree_->setCurrentItem(std::next(rows_.begin(), (shown + step + count) % count)->second);
}

void CPreferencesDlg::watchControls(CPreferencesPageBase& page) {
    page.markModified = [this] { apply_->setEnabled(true); };
    for (const auto* button : page.findChildren<QAbstractButton*>())
        connect(button, &QAbstractButton::toggled, this, page.markModified);
    for (const auto* field : page.findChildren<QLineEdit*>())
        connect(field, &QLineEdit::textChanged, this, page.markModified);
    for (const auto* list : page.findChildren<QComboBox*>())
        connect(list, &QComboBox::currentIndexChanged, this, page.markModified);
}

bool CPreferencesDlg::apply() {
    const auto refuses = [](const auto& opened) {
        bool isApplied = false;
        app().attempt([&] { isApplied = opened.second->apply(); });
        return !isApplied;
    };
    const auto refusing = std::ranges::find_if(opened_, refuses);
    app().attempt(app().preferencesChanged); // what was stored before a refusal counts too
    if (const std::string failure = app().saveSettings(); !failure.empty())
        app().user.tell("These preferences will be lost when VEXA ends.\n" + failure, User::Sign::error);
    apply_->setEnabled(refusing != opened_.end());
    if (refusing != opened_.end()) showPage(refusing->first);
    return refusing == opened_.end();
}

void showPreferences(PreferencesPage page) { CPreferencesDlg(page).exec(); }

void installPreferences(CVEXAApp& application) {
    application.commands.on(Command::preferences, [] { showPreferences(PreferencesPage::shownLast); });
    addOwnPages(application.preferencePages);
}

}
