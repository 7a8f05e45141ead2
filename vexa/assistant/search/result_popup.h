#pragma once
// The window with the results. It never takes the focus: the search box hands it the keys that are meant for it.

#include "vexa/assistant/search/placement.h"
#include "vexa/assistant/search/result_list.h"
#include "vexa/core/notification.h"

#include <QListView>
#include <QPointer>

namespace vexa {

class CUstHtmlWnd : public QListView {
public:
    explicit CUstHtmlWnd(QWidget& box);

    // With an empty query it closes.
    void showResults(SearchResults results, const PageRequest& request, const PopupRoom& room);
    void completeResults(SearchResults results); // of the same query; page and current row stay
    void dismiss();                              // with its tip

    void moveCurrent(int direction); // to the next entry up (-1) or down (1), if there is one
    bool takeKey(int key);           // Enter, Left and Right act on the current row
    bool hasMenuOpen() const { return menu_; }
    bool isEntered = false; // by the arrow keys or a click: only then has it keys of its own

    Notification<const SearchAction&> chosen; // it has closed by then

protected:
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent*) override {}
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void LoadPage();
    const ResultRow* currentRow() const;
    QRect currentRowOnScreen() const;
    void pointAt(QPoint position);
    void openMenu(const SearchHit& hit, std::optional<QPoint> click);
    void run(SearchAction action);
    void ShowItemHoverTip();

    QWidget& box_;
    SearchResults results_;
    PageRequest request_;
    PopupRoom room_{};
    std::optional<int> expandedGroup_;
    int showAllRow_ = 0; // that led to it
    ResultModel model_;
    ResultDelegate delegate_{model_};
    QPointer<QMenu> menu_;
    std::unique_ptr<QMenu> closedMenu_; // stays until the next one closes, for its command may let events in
    QPoint lastMouse_;
};

}
