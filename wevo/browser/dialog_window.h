#pragma once
// The window of an HTML dialog, for one showing. It stays hidden until its page is complete and has been measured.

#include "system/events.h"
#include "wevo/browser/browser.h"

#include <QDialog>

struct DialogProperties {
    Bstr html, caption = u"HTML Dialog";
    LONG width = 512, height = 384; // with the frame
    bool isCentered = true, isResizable = false, isScrollable = false, hasClientEdge = false;
    Ref<IDispatch> external;
};

class CWevoDialog : public QDialog {
public:
    CWevoDialog(const DialogProperties& properties, QWidget* owner);

    // Gives the end code. The owner may take the window with it meanwhile.
    static LONG run(CWevoDialog* window);
    bool end(LONG code); // false when it has been ended before

    void reject() override { end(IDCANCEL); }

private:
    void embedBrowser(const DialogProperties& properties);
    void awaitPage();
    void keyPressEvent(QKeyEvent* event) override;
    void fitToPage();
    void place(QSize clientSize, bool onScreen);
    QMargins frame() const;

    const bool isResizable_;
    QSize aroundPage_; // what the client area has beside the page's content
    const Ref<CWevoBrowser> browser_ = com::make<CWevoBrowser>();
    com::Subscription browserEvents_;
    std::function<void()> stopWaiting_;
    std::optional<LONG> code_;
};
