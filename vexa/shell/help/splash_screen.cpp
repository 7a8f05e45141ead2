#include "vexa/shell/help/splash_screen.h"

#include "common/look/look.h"
#include "system/files.h"
#include "vexa/core/version.h"
#include "vexa/shell/application.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QHBoxLayout>
#include <QLabel>
#include <QLocale>
#include <QPainter>

namespace vexa {

// A chip with a V on it, in a square of 64 by 64.
static void drawEmblem(QPainter& painter, const QColor& chip, const QColor& letter) {
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(chip, 4, Qt::SolidLine, Qt::RoundCap));
    for (const int at : {21, 32, 43}) {
        painter.drawLine(at, 3, at, 61);
        painter.drawLine(3, at, 61, at);
    }
    painter.setBrush(chip);
    painter.drawRoundedRect(12, 12, 40, 40, 6, 6);
    painter.setPen(QPen(letter, 6, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPolyline(QPolygon({{22, 22}, {32, 43}, {42, 22}}));
}

QIcon applicationIcon() {
    QPixmap picture(64, 64);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    drawEmblem(painter, look::colours::accent, Qt::white);
    painter.end();
    return picture;
}

// "Sep 28 2023, 13:12:40": when the program was linked.
static QString buildTime() {
    const int64_t nanoseconds = files::lastWriteTime(files::programPath()).value_or(0);
    return QLocale::c().toString(QDateTime::fromMSecsSinceEpoch(nanoseconds / 1'000'000), "MMM d yyyy, HH:mm:ss");
}

static constexpr int bandWidth = 220;

CVexaSplashScreen::CVexaSplashScreen(QWidget* frame)
    : QDialog(frame, (frame ? Qt::Dialog : Qt::SplashScreen) | Qt::FramelessWindowHint) {
    setWindowTitle("VEXA");
    setWindowIcon(applicationIcon());
    auto* lines = new QVBoxLayout(this);
    lines->setContentsMargins(bandWidth + 36, 45, 36, 45);
    lines->setSpacing(5);
    lines->setSizeConstraint(QLayout::SetFixedSize);
    auto* name = new QLabel("VEXA");
    QFont large = font();
    large.setPointSizeF(large.pointSizeF() * 3);
    name->setFont(large);
    lines->addWidget(name);
    lines->addSpacing(40);
    lines->addWidget(new QLabel(QString("Version:  ") + ownVersionText));
    lines->addWidget(new QLabel("Built on:  " + buildTime()));
    lines->addWidget(new QLabel("The development environment for KvOS devices"));
    if (!app().preferences.isAdvanced) return;
    lines->addSpacing(5);
    lines->addWidget(new QLabel("<font color=#c80000>Advanced Mode</font>"));
}

void CVexaSplashScreen::showAtOnce() {
    show();
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}

void CVexaSplashScreen::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), look::colours::line);
    painter.fillRect(rect().adjusted(1, 1, -1, -1), look::colours::paper);
    painter.fillRect(0, 0, bandWidth, height(), look::colours::accent);
    painter.translate(bandWidth / 2 - 64, height() / 2 - 64);
    painter.scale(2, 2);
    drawEmblem(painter, Qt::white, look::colours::accent);
}

}
