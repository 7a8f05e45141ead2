#pragma once

#include <QLineEdit>

namespace vexa {

// The text field of a tool bar. The click that gives it the focus selects all, and the commands of the clipboard act on
// it. Its cue text is Qt's placeholder.
class CVexaToolBarEditCtrl : public QLineEdit {
public:
    explicit CVexaToolBarEditCtrl(const QString& cueText);

protected:
    bool event(QEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    bool selectsAtRelease_ = false;
};

}
