#pragma once
// The pane "Browser - Project": a search box, the tree, and below it a hint for as long as nothing is built.

#include "vexa/core/notification.h"
#include "vexa/shell/services.h"

#include <QWidget>

namespace vexa {

class CBrowserViewTree;

class CBrowserView : public QWidget, public ProjectBrowser {
public:
    CBrowserView();
    ~CBrowserView() override;

    void showItem(const std::string& qualifiedName, const std::string& file) override;
    bool hasItem(const std::string& qualifiedName) override;

    CBrowserViewTree& tree() const { return *tree_; }

private:
    QWidget* newSearchBox();
    void Rebuild();
    void showHint();

    CBrowserViewTree* const tree_;
    QWidget* const memoryHint_;
    Listening listening_;
};

CBrowserView& projectBrowserView();

}
