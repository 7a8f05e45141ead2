#pragma once
// The device's face as the user sees and touches it. Every part shows or changes the plain state in Panel.

#include "simulator/panel/panel.h"

#include <QAbstractButton>
#include <QWidget>
#include <functional>

// The display, one to one or enlarged by a whole number.
class DisplayView : public QWidget {
public:
    explicit DisplayView(const Panel& panel) : panel_(panel) {}
    void refresh();
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent*) override;

private:
    static constexpr int frame = 14;
    const Panel& panel_;
    uint32_t version_ = 0;
    std::vector<Panel::Colour> picture_;
};

class Lamp : public QWidget {
public:
    Lamp(QColor lit, QColor dark) : lit_(lit), dark_(dark) { setFixedSize(26, 26); }
    void show(bool on);

protected:
    void paintEvent(QPaintEvent*) override;

private:
    QColor lit_, dark_;
    bool on_ = false;
};

// A key or button that tells when it is held and when no longer.
class Key : public QAbstractButton {
public:
    enum class Shape { key, round };
    Key(const QString& text, Shape shape, std::function<void(bool held)> changed);
    void enlarge(double times);
    QSize sizeHint() const override { return (QSizeF(minimumSizeHint()) * times_).toSize(); }
    QSize minimumSizeHint() const override { return shape_ == Shape::key ? QSize(52, 44) : QSize(48, 48); }

protected:
    void paintEvent(QPaintEvent*) override;

private:
    Shape shape_;
    double times_ = 1;
};

class Face : public QWidget {
public:
    Face(Panel& panel, std::function<void()> reset);
    void refresh();

protected:
    void resizeEvent(QResizeEvent*) override;
    void paintEvent(QPaintEvent*) override;

private:
    Panel& panel_;
    DisplayView* display_;
    Lamp *green_, *red_;
    std::array<Key*, Panel::keys> keys_;
    Key *mdButton_, *resetButton_;
    std::array<std::string, Panel::keys> labels_; // as the keys show them
};
