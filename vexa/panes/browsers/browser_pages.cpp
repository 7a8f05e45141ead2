#include "vexa/panes/browsers/browser_pages.h"

#include "system/properties.h"
#include "vexa/panes/browsers/file_browser.h"
#include "vexa/panes/browsers/project_browser.h"
#include "vexa/panes/browsers/project_tree.h"
#include "vexa/shell/application.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QThread>

namespace vexa {

namespace {

const char* const descendingText = "Sort in descending (reverse) order";

class CPreferencesPageBrowser : public CPreferencesPageBase {
public:
    CPreferencesPageBrowser() {
        fileNames_ = addCheckBox("Display file names next to items", false);
        memory_ = addCheckBox("Display memory usage next to items (after the project is compiled)", false);
        order_->addItems({"Sort by Name", "Sort by File Name", "Sort by Memory Usage"});
        addRow("Sorting of Events and Project Items:", order_);
        descending_ = addCheckBox(descendingText, false);
        showOptions(app().one<BrowserDisplayOptions>());
        if (!app().preferences.isAdvanced) return;

        addRow("Browser Parse Delay (ms):", delay_ = new QLineEdit);
        addRow("Max Thread Count:", threads_ = new QLineEdit);
        showParsing(com::get(*app().browser, &IKvBrowser::get_ParseDelay, EKvParse_Module),
                    com::get(*app().browser, &IKvBrowser::get_MaxThreadCount));
    }

    void showDefaults() override {
        showOptions({});
        if (delay_) showParsing(1000, size_t(QThread::idealThreadCount()));
    }

    bool apply() override {
        if (delay_ && !applyParsing()) return false;
        app().one<BrowserDisplayOptions>() = {.sortMode = BrowserDisplayOptions::SortMode(order_->currentIndex()),
                                              .sortDescending = descending_->isChecked(),
                                              .showFileNames = fileNames_->isChecked(),
                                              .showMemoryUsage = memory_->isChecked()};
        projectBrowserView().tree().RefreshGroups();
        return true;
    }

private:
    void showOptions(const BrowserDisplayOptions& options) {
        fileNames_->setChecked(options.showFileNames);
        memory_->setChecked(options.showMemoryUsage);
        order_->setCurrentIndex(std::clamp<int>(options.sortMode, 0, order_->count() - 1));
        descending_->setChecked(options.sortDescending);
    }

    void showParsing(int delay, size_t threads) {
        delay_->setText(QString::number(delay));
        threads_->setText(QString::number(threads));
    }

    bool applyParsing() {
        constexpr int longest = 60000;
        const auto delay = numberIn(delay_->text(), 0, longest);
        if (!delay) {
            app().user.tell(text::format("Browser parse delay has to be between %d and %d milliseconds.", 0, longest));
            return false;
        }
        com::check(app().browser->put_ParseDelay(EKvParse_Module, *delay));
        com::check(app().browser->put_MaxThreadCount(threads_->text().toUInt()));
        return true;
    }

    QCheckBox *fileNames_, *memory_, *descending_;
    QComboBox* const order_ = new QComboBox;
    QLineEdit *delay_ = nullptr, *threads_ = nullptr; // in advanced mode
};

class CPreferencesPageActiveBrowser : public CPreferencesPageBase {
public:
    CPreferencesPageActiveBrowser() {
        order_->addItems({"Natural Order (as in the Source File)", "Sort by Name"});
        addRow("Sorting of Elements:", order_);
        descending_ = addCheckBox(descendingText, false);
        showOrder(app().one<FileItemOrder>());
    }

    void showDefaults() override { showOrder({}); }

    bool apply() override {
        app().one<FileItemOrder>() = {FileItemOrder::Mode(order_->currentIndex()), descending_->isChecked()};
        fileBrowserView().SortChildren();
        return true;
    }

private:
    void showOrder(const FileItemOrder& order) {
        order_->setCurrentIndex(order.mode == FileItemOrder::byName);
        descending_->setChecked(order.isDescending);
    }

    QComboBox* const order_ = new QComboBox;
    QCheckBox* descending_;
};

}

void addBrowserPages(PreferencePages& pages) {
    pages[PreferencesPage::projectBrowser] = [] { return new CPreferencesPageBrowser; };
    pages[PreferencesPage::fileBrowser] = [] { return new CPreferencesPageActiveBrowser; };
}

}
