#pragma once
// Message, target, progress or link activity, state, time, caret and keyboard.

#include "vexa/core/notification.h"
#include "vexa/shell/bars/link_activity.h"

#include <QStatusBar>
#include <QTimer>

class QLabel;
class QProgressBar;

namespace vexa {

class CVexaStatusBar : public QStatusBar {
public:
    explicit CVexaStatusBar(QWidget* frame);

    void SetText(const QString& text);        // unless progress is shown
    void FlashMessage(const QString& text);   // unless another one flashes
    void SetLineColumn(int line, int column); // as they are shown
    void setOverwrite(bool isOverwriting);
    void showLockKeys();

protected:
    bool eventFilter(QObject* pane, QEvent* event) override;

private:
    QLabel* addPane(const QString& name, int width);
    void showState();
    void SetProgress(int percentage);
    void flash();

    QLabel *message_, *target_, *state_, *extra_, *line_, *column_, *caps_, *num_, *overwrite_;
    QProgressBar* progress_;
    LinkActivity* link_;
    QTimer flashTimer_;
    int flashesLeft_ = 0;
    Listening listening_;
};

}
