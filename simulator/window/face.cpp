#include "simulator/window/face.h"

#include <QGridLayout>
#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <cmath>

namespace {

const QColor bodyLight(70, 76, 84), bodyDark(44, 48, 54), print(176, 184, 194);

QLinearGradient downwards(const QRectF& area, QColor top, QColor bottom) {
    QLinearGradient gradient(area.topLeft(), area.bottomLeft());
    gradient.setColorAt(0, top);
    gradient.setColorAt(1, bottom);
    return gradient;
}

QLabel* printed(const QString& text, int size, int weight, double spacing) {
    auto* label = new QLabel(text);
    QFont font = label->font();
    font.setPixelSize(size);
    font.setWeight(QFont::Weight(weight));
    font.setLetterSpacing(QFont::AbsoluteSpacing, spacing);
    label->setFont(font);
    QPalette palette;
    palette.setColor(QPalette::WindowText, print);
    label->setPalette(palette);
    return label;
}

}

void DisplayView::refresh() {
    if (panel_.readLcd(version_, picture_)) update();
}

QSize DisplayView::sizeHint() const {
    double scale = std::ceil(devicePixelRatioF()) / devicePixelRatioF();
    return QSizeF(Panel::width * scale + 2 * frame, Panel::height * scale + 2 * frame).toSize();
}

void DisplayView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    QRectF glass = QRectF(rect()).adjusted(1, 1, -1, -1);
    painter.setPen(QPen(QColor(20, 22, 25), 2));
    painter.setBrush(QColor(10, 11, 13));
    painter.drawRoundedRect(glass, 8, 8);
    if (picture_.empty()) return;

    // Whole pixels of the screen, which may be finer than those that widgets count in.
    double fineness = devicePixelRatioF();
    double room =
        std::min((width() - 2 * frame) * fineness / Panel::width, (height() - 2 * frame) * fineness / Panel::height);
    double scale = std::max(1.0, std::floor(room)) / fineness;
    QRectF area(0, 0, Panel::width * scale, Panel::height * scale);
    area.moveTopLeft(QPointF(((rect().bottomRight() - area.bottomRight()) / 2 * fineness).toPoint()) / fineness);
    static_assert(sizeof(Panel::Colour) == 3);
    QImage image(&picture_[0].red, Panel::width, Panel::height, Panel::width * 3, QImage::Format_RGB888);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
    painter.drawImage(area, image);
}

void Lamp::show(bool on) {
    if (std::exchange(on_, on) != on) update();
}

void Lamp::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    QPointF centre = QRectF(rect()).center();
    if (on_) {
        QRadialGradient glow(centre, 13);
        QColor light = lit_;
        light.setAlpha(130);
        glow.setColorAt(0.4, light);
        light.setAlpha(0);
        glow.setColorAt(1, light);
        painter.fillRect(rect(), glow);
    }
    painter.setPen(QPen(QColor(24, 26, 30), 1.5));
    painter.setBrush(on_ ? lit_ : dark_);
    painter.drawEllipse(centre, 6, 6);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(255, 255, 255, on_ ? 150 : 40));
    painter.drawEllipse(centre - QPointF(1.8, 2.2), 1.8, 1.5);
}

Key::Key(const QString& text, Shape shape, std::function<void(bool)> changed) : shape_(shape) {
    setText(text);
    setFocusPolicy(Qt::NoFocus);
    setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Maximum); // or the window couldn't shrink with enlarged keys
    // Dragging the mouse off a button releases it too.
    connect(this, &QAbstractButton::pressed, this, [changed] { changed(true); });
    connect(this, &QAbstractButton::released, this, [changed] { changed(false); });
}

void Key::enlarge(double times) {
    times_ = times;
    updateGeometry();
}

void Key::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    QRectF area = QRectF(rect()).adjusted(2, 2, -2, -4);
    QPainterPath cap;
    double radius = shape_ == Shape::key ? 7 * times_ : area.height() / 2;
    if (shape_ == Shape::round) area.setWidth(area.height());
    area.moveLeft((width() - area.width()) / 2);
    cap.addRoundedRect(area, radius, radius);

    painter.fillPath(cap.translated(0, 2.5), QColor(18, 20, 23)); // the side of the key
    if (isDown()) cap.translate(0, 1.5);
    QColor top = isDown() ? QColor(96, 104, 114) : QColor(122, 131, 142);
    painter.fillPath(cap, downwards(cap.boundingRect(), top, top.darker(125)));
    painter.setPen(QPen(QColor(255, 255, 255, 40), 1));
    painter.drawPath(cap);

    QFont font = this->font();
    font.setPixelSize(int((shape_ == Shape::key ? 15 : 12) * times_));
    font.setBold(true);
    QRect inside = cap.boundingRect().toRect().adjusted(3, 0, -3, 0);
    while (font.pixelSize() > 8 && QFontMetrics(font).horizontalAdvance(text()) > inside.width())
        font.setPixelSize(font.pixelSize() - 1);
    painter.setFont(font);
    painter.setPen(QColor(246, 248, 250));
    painter.drawText(inside, Qt::AlignCenter, QFontMetrics(font).elidedText(text(), Qt::ElideRight, inside.width()));
}

Face::Face(Panel& panel, std::function<void()> reset)
    : panel_(panel), display_(new DisplayView(panel)), green_(new Lamp({0, 255, 0}, {0, 70, 0})),
      red_(new Lamp({255, 0, 0}, {70, 0, 0})) {
    green_->setToolTip("Green status lamp. It blinks fast while the application stands: F5 in the IDE lets it go on.");
    red_->setToolTip("Red status lamp. It blinks fast while there is no application: F5 in the IDE brings one.");
    auto* header = new QHBoxLayout;
    header->addWidget(printed("KvOS", 17, QFont::Bold, 1));
    header->addWidget(printed("SIMULATOR", 10, QFont::Medium, 2.5));
    header->addStretch();
    header->addWidget(green_);
    header->addWidget(red_);

    auto* keypad = new QGridLayout;
    keypad->setSpacing(8);
    for (unsigned i = 0; i < Panel::keys; ++i) {
        keys_[i] =
            new Key({}, Key::Shape::key, [this, i](bool held) { panel_.key = held ? uint8_t(i) : Panel::noKey; });
        keypad->addWidget(keys_[i], int(i / 4), int(i % 4));
    }

    auto* buttons = new QHBoxLayout;
    buttons->setSpacing(12);
    buttons->addStretch();
    mdButton_ = new Key("MD", Key::Shape::round, [this](bool held) { panel_.mdButton = held; });
    mdButton_->setToolTip("The application's button. While it is held, the device asks for no password.");
    buttons->addWidget(mdButton_);
    resetButton_ = new Key("RST", Key::Shape::round, [](bool) {});
    connect(resetButton_, &QAbstractButton::clicked, this, reset);
    resetButton_->setToolTip("Starts the device again. A debug build then waits for F5 in the IDE.");
    buttons->addWidget(resetButton_);
    auto* controls = new QVBoxLayout;
    controls->addLayout(keypad);
    controls->addStretch();
    controls->addLayout(buttons);

    auto* body = new QHBoxLayout;
    body->setSpacing(22);
    body->addWidget(display_, 1);
    body->addLayout(controls);

    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(26, 18, 26, 24);
    all->setSpacing(10);
    all->addLayout(header);
    all->addLayout(body, 1);
    refresh();
}

void Face::refresh() {
    display_->refresh();
    green_->show(panel_.greenLamp);
    red_->show(panel_.redLamp);
    auto labels = panel_.keypadLabels();
    if (labels == labels_) return;
    labels_ = labels;
    for (unsigned i = 0; i < Panel::keys; ++i)
        keys_[i]->setText(QString::fromStdString(labels_[i]));
}

// The display grows by whole numbers; the keys take what it leaves.
void Face::resizeEvent(QResizeEvent*) {
    QSize spare = size() - layout()->minimumSize();
    int more = std::max(0, std::min(spare.width() / Panel::width, spare.height() / Panel::height));
    double keysWidth = 4 * keys_[0]->minimumSizeHint().width();
    double times = std::clamp(1 + (spare.width() - more * Panel::width) / keysWidth, 1.0, 1.0 + more);
    for (Key* key : keys_)
        key->enlarge(times);
    mdButton_->enlarge(times);
    resetButton_->enlarge(times);
}

void Face::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    QRectF body = QRectF(rect()).adjusted(6, 6, -6, -6);
    painter.setPen(QPen(QColor(255, 255, 255, 30), 1.5));
    painter.setBrush(downwards(body, bodyLight, bodyDark));
    painter.drawRoundedRect(body, 16, 16);
}
