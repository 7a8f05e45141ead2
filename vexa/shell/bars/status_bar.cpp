#include "vexa/shell/bars/status_bar.h"

#include "common/look/look.h"
#include "common/look/qt_text.h"
#include "vexa/shell/bars/blink.h"
#include "vexa/shell/bars/lock_keys.h"

#include <QEvent>
#include <QHBoxLayout>
#include <QLabel>
#include <QProgressBar>

namespace vexa {

namespace {

// As wide as its longest text, so that the others stay where they are; but in a narrow window only as its own.
class Pane : public QLabel {
public:
    explicit Pane(int width) : width_(width) {}
    QSize sizeHint() const override { return QLabel::sizeHint().expandedTo({width_, 0}); }

private:
    const int width_;
};

}

static void colour(QLabel& pane, const QColor& text, const std::optional<QColor>& background) {
    QPalette palette = pane.palette();
    palette.setColor(QPalette::WindowText, text);
    if (background) palette.setColor(QPalette::Window, *background);
    pane.setPalette(palette);
    pane.setAutoFillBackground(background.has_value());
}

CVexaStatusBar::CVexaStatusBar(QWidget* frame)
    : QStatusBar(frame), progress_(new QProgressBar), link_(new LinkActivity) {
    setWindowTitle("Status Bar");
    setSizeGripEnabled(false);
    message_ = addPane("Message", 0);
    target_ = addPane("Target", 200);

    auto* activity = new QWidget;
    activity->setFixedWidth(80);
    (new QHBoxLayout(activity))->setContentsMargins({});
    activity->layout()->addWidget(progress_);
    activity->layout()->addWidget(link_);
    progress_->setTextVisible(false);
    progress_->setFixedHeight(8);
    progress_->hide();
    addPermanentWidget(activity);

    state_ = addPane("State", 130);
    state_->setAlignment(Qt::AlignCenter);
    extra_ = addPane("Time", 80);
    line_ = addPane("Line", 70);
    column_ = addPane("Column", 70);
    caps_ = addPane("Caps Lock", 40);
    num_ = addPane("Num Lock", 40);
    overwrite_ = addPane("Insert Mode", 36);
    setOverwrite(false);
    showLockKeys();

    flashTimer_.callOnTimeout([this] { flash(); });
    connect(this, &QStatusBar::messageChanged, message_, &QLabel::clear); // a menu's hint takes the message's place
    auto* delay = new QTimer(this);
    delay->setSingleShot(true);
    delay->callOnTimeout([this] { SetProgress(progress_->value()); });
    app().progress.listen(listening_, [this, delay](int percentage) {
        progress_->setValue(percentage);
        if (percentage <= 0) {
            delay->stop();
            SetProgress(0);
        } else if (!delay->isActive()) {
            delay->start(blink);
        }
    });
    whenStateSettles(*this, listening_, [this] { showState(); });
    app().projectEvents.settingsChanged.listen(listening_, [this] { showState(); });
    app().projectEvents.opened.listen(listening_, [this] { showState(); });
    app().documents.activated.listen(listening_, [this](CVexaDocument* document) {
        if (!document) line_->clear(), column_->clear();
    });
    showState();
}

// One without a width takes the room that is left, and gives way to the hints of menus.
QLabel* CVexaStatusBar::addPane(const QString& name, int width) {
    auto* pane = new Pane(width);
    pane->setAccessibleName(name);
    pane->setTextFormat(Qt::PlainText);
    pane->setMargin(2);
    pane->installEventFilter(this);
    if (width) {
        addPermanentWidget(pane);
    } else {
        pane->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        addWidget(pane, 1);
    }
    return pane;
}

void CVexaStatusBar::showState() {
    const StatusText status = app().session.statusText();
    state_->setText(toQt(status.shortText));
    state_->setToolTip(toQt(status.longText));
    colour(*state_, QColor(status.colour), status.background);
    extra_->setText(toQt(status.extraText));

    const OpenProject* project = app().session.state() == State::noProject ? nullptr : app().project;
    const std::string transport = project ? project->transport().name : "";
    target_->setText(transport.empty() ? "" : toQt(transport + "://" + project->GetTargetAddress()));
}

void CVexaStatusBar::SetProgress(int percentage) {
    progress_->setValue(percentage);
    progress_->setVisible(percentage > 0);
    link_->setVisible(percentage <= 0);
}

void CVexaStatusBar::SetText(const QString& text) {
    if (progress_->isHidden()) message_->setText(text);
}

void CVexaStatusBar::FlashMessage(const QString& text) {
    if (flashTimer_.isActive()) return;
    clearMessage();
    message_->setText(text);
    flashesLeft_ = 4;
    flashTimer_.start(200);
}

void CVexaStatusBar::flash() {
    if (flashesLeft_ % 2 == 0)
        colour(*message_, Qt::white, Qt::blue);
    else
        colour(*message_, look::colours::text, std::nullopt);
    if (--flashesLeft_ == 0) flashTimer_.stop();
}

void CVexaStatusBar::SetLineColumn(int line, int column) {
    const QString lineText = QString("Ln %1").arg(line), columnText = QString("Col %1").arg(column);
    const bool hasMoved = lineText != line_->text() || columnText != column_->text(); // or only a mark has changed
    if (hasMoved && !flashTimer_.isActive()) message_->clear();
    line_->setText(lineText);
    column_->setText(columnText);
}

void CVexaStatusBar::setOverwrite(bool isOverwriting) { overwrite_->setText(isOverwriting ? "OVR" : "INS"); }

void CVexaStatusBar::showLockKeys() {
    const LockKeys keys = lockKeys();
    caps_->setText(keys.caps ? "CAP" : "");
    num_->setText(keys.num ? "NUM" : "");
}

bool CVexaStatusBar::eventFilter(QObject* pane, QEvent* event) {
    if (event->type() != QEvent::MouseButtonDblClick) return false;
    if (pane == line_ || pane == column_) app().commands.post(Command::goToLine);
    if (pane == target_ && app().project) app().commands.post(Command::selectTarget);
    return false;
}

}
