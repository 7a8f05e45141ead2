#pragma once
// Shown while a project opens or closes. No event loop runs then, so it paints itself at each step. For as long as it
// lives the main window is not redrawn, and the cursor says wait.

#include "vexa/shell/wait_cursor.h"

#include <QFrame>

class QLabel;
class QProgressBar;

namespace vexa {

class CProgressWnd : public QFrame {
public:
    explicit CProgressWnd(QWidget& owner);
    ~CProgressWnd() override;

    void Show(const QString& text); // with an empty bar
    void SetTotal(size_t steps);
    void SetPercent(); // one step further

private:
    bool event(QEvent* event) override;
    void Center();

    QLabel* const label_;
    QProgressBar* const bar_;
    size_t count_ = 0, total_ = 0;
    WaitCursor waiting_;
};

}
