#pragma once
// A button that looks like a hyperlink.

#include <QAbstractButton>

namespace look {

class Link : public QAbstractButton {
public:
    explicit Link(const QString& text);
    QSize sizeHint() const override;

private:
    void paintEvent(QPaintEvent* event) override;
};

}
