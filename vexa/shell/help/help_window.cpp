#include "vexa/shell/help/help_window.h"

#include "common/look/look.h"
#include "common/look/opening.h"
#include "common/look/qt_text.h"
#include "system/files.h"

#include <QFileInfo>
#include <QLineEdit>
#include <QListWidget>
#include <QScreen>
#include <QSplitter>
#include <QTextBrowser>
#include <QToolBar>
#include <QVBoxLayout>

namespace vexa {

static const QString contents = "index.htm";

HelpWindow::HelpWindow(const std::string& folder, QWidget* parent)
    : QDialog(parent, Qt::Window), folder_(toQt(folder)), word_(new QLineEdit), index_(new QListWidget),
      page_(new QTextBrowser) {
    setWindowTitle("VEXA Help");
    word_->setPlaceholderText("Index");
    word_->setAccessibleName("Keyword");
    index_->setAccessibleName("Index");
    index_->setUniformItemSizes(true);
    page_->setAccessibleName("Page");
    page_->setOpenLinks(false);
    page_->document()->setDocumentMargin(20);
    readIndex();

    const auto showEntry = [this](QListWidgetItem* entry) {
        if (entry) showPage(entry->data(Qt::UserRole).toString());
    };
    connect(page_, &QTextBrowser::anchorClicked, this,
            [this](const QUrl& link) { link.isLocalFile() ? page_->setSource(link) : void(look::openOutside(link)); });
    connect(word_, &QLineEdit::textChanged, this, [this](const QString& word) { scrollIndexTo(word); });
    connect(word_, &QLineEdit::returnPressed, this, [=, this] { showEntry(index_->currentItem()); });
    connect(index_, &QListWidget::itemClicked, this, showEntry);
    connect(index_, &QListWidget::itemActivated, this, showEntry);

    auto* side = new QWidget;
    auto* column = new QVBoxLayout(side);
    column->setContentsMargins({});
    for (QWidget* part : std::initializer_list<QWidget*>{newButtons(), word_, index_})
        column->addWidget(part);
    auto* both = new QSplitter;
    both->addWidget(side);
    both->addWidget(page_);
    both->setStretchFactor(1, 1);
    (new QVBoxLayout(this))->addWidget(both);
    const QRect room = screen()->availableGeometry();
    resize((fontMetrics().height() * QSize(76, 42)).boundedTo(room.size() * 9 / 10));
    move(room.center() - rect().center()); // over a dialog its title would leave the screen
}

QWidget* HelpWindow::newButtons() {
    auto* bar = new QToolBar;
    bar->setIconSize({22, 22});
    QAction* back =
        bar->addAction(look::icon("go-previous"), "Back", QKeySequence::Back, page_, &QTextBrowser::backward);
    QAction* forward =
        bar->addAction(look::icon("go-next"), "Forward", QKeySequence::Forward, page_, &QTextBrowser::forward);
    bar->addAction(look::icon("go-home"), "Contents", this, [this] { showPage(contents); });
    back->setEnabled(false);
    forward->setEnabled(false);
    connect(page_, &QTextBrowser::backwardAvailable, back, &QAction::setEnabled);
    connect(page_, &QTextBrowser::forwardAvailable, forward, &QAction::setEnabled);
    return bar;
}

void HelpWindow::readIndex() {
    const std::string path = fromQt(folder_) + "keywords.txt";
    std::map<std::string, std::string, text::NameOrder> pages;
    for (const std::string& line : text::split(files::isFile(path) ? files::readText(path) : "", '\n'))
        if (const size_t equals = line.find('=', 1); equals != line.npos)
            pages.emplace(line.substr(0, equals), line.substr(equals + 1));
    for (const auto& [keyword, page] : pages)
        (new QListWidgetItem(toQt(keyword), index_))->setData(Qt::UserRole, toQt(page).trimmed());
}

void HelpWindow::scrollIndexTo(const QString& word) {
    int row = 0;
    while (row + 1 < index_->count() && text::compareNames(fromQt(index_->item(row)->text()), fromQt(word)) < 0)
        ++row;
    index_->setCurrentRow(row);
    index_->scrollToItem(index_->currentItem(), QAbstractItemView::PositionAtTop);
}

void HelpWindow::showPage(const QString& page) {
    const QString file = folder_ + page.section('#', 0, 0);
    if (!QFileInfo(file).isFile())
        return page == contents ? page_->setText("The manual is not installed.") : showPage(contents);
    QUrl url = QUrl::fromLocalFile(file);
    if (page.contains('#')) url.setFragment(page.section('#', 1));
    page_->setSource(url);
}

void HelpWindow::showKeyword(const QString& keyword, bool isOfC) {
    word_->setText(keyword);
    word_->selectAll();
    for (const QString& word : isOfC ? QStringList{keyword + " (C)", keyword} : QStringList{keyword}) {
        scrollIndexTo(word);
        const QListWidgetItem* entry = index_->currentItem();
        if (entry && entry->text().compare(word, Qt::CaseInsensitive) == 0)
            return showPage(entry->data(Qt::UserRole).toString());
    }
    if (page_->source().isEmpty()) showPage(contents);
    word_->setFocus();
}

}
