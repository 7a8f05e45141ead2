#include "wevo/browser/dialog_window.h"

#include "common/look/qt_text.h"

#include <QApplication>
#include <QBoxLayout>
#include <QFrame>
#include <QKeyEvent>
#include <QScreen>
#include <QShortcut>
#include <QTimer>
#include <QWindow>

namespace {

constexpr std::chrono::seconds longestHidden(2);
constexpr int scrollBarWidth = 15; // a page's, whatever the style of the widgets

constexpr char measurement[] = R"((element => element && [element.offsetWidth + 2 * element.offsetLeft,
    element.offsetHeight + 2 * element.offsetTop])(document.getElementById("auto_size")))";

}

CWevoDialog::CWevoDialog(const DialogProperties& properties, QWidget* owner)
    : QDialog(owner), isResizable_(properties.isResizable) {
    setWindowTitle(toQt(properties.caption.view()));
    embedBrowser(properties);
    // A page never hands this key back.
    connect(new QShortcut(Qt::Key_Escape, this), &QShortcut::activated, this, &CWevoDialog::reject);
    const bool hasSize = properties.width != CW_USEDEFAULT && properties.height != CW_USEDEFAULT;
    place(hasSize ? QSize(std::max(properties.width, 0), std::max(properties.height, 0)).shrunkBy(frame())
                  : screen()->availableSize() * 2 / 3,
          properties.isCentered);
    com::check(browser_->ShowHtml(properties.html));
}

void CWevoDialog::embedBrowser(const DialogProperties& properties) {
    const Ref<CWevoClientSite> site = com::make<CWevoClientSite>();
    site->SetExternal(properties.external.get());
    site->SetFlags(DOCHOSTUIFLAG_DIALOG | DOCHOSTUIFLAG_NO3DBORDER | DOCHOSTUIFLAG_THEME |
                   (properties.isScrollable ? 0 : DOCHOSTUIFLAG_SCROLL_NO));
    IWevoBrowser* control = browser_.get();
    com::check(site->Install(control));
    browserEvents_ = {control, _IWevoBrowserEvents::iid, [this](DISPID, const com::Arguments&) { fitToPage(); }};

    auto* edge = new QFrame;
    if (properties.hasClientEdge) edge->setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
    QWidget* view;
    com::check(control->get_Window(&view));
    for (auto [outer, inner] : {std::pair<QWidget*, QWidget*>(this, edge), {edge, view}}) {
        auto* layout = new QVBoxLayout(outer);
        layout->setContentsMargins({});
        layout->addWidget(inner);
    }
    setFocusProxy(view);
    aroundPage_ = 2 * QSize(edge->frameWidth(), edge->frameWidth());
    if (properties.isScrollable) aroundPage_.rwidth() += scrollBarWidth;
}

LONG CWevoDialog::run(CWevoDialog* made) {
    const QPointer window(made);
    window->awaitPage();
    if (window && !window->code_) {
        window->setFocus();
        window->exec();
    }
    // What the page has changed since its last call is the caller's too.
    if (window) Ref(window->browser_)->FetchChanges();
    const LONG code = window ? window->code_.value_or(IDCANCEL) : IDCANCEL;
    delete window;
    return code;
}

// A hidden window is not modal yet, so keys and clicks are held back.
void CWevoDialog::awaitPage() {
    QEventLoop loop;
    stopWaiting_ = [loop = QPointer(&loop)] {
        if (loop) loop->quit();
    };
    connect(this, &QObject::destroyed, &loop, &QEventLoop::quit);
    QTimer::singleShot(longestHidden, Qt::PreciseTimer, &loop, &QEventLoop::quit);
    // Only a window that is shown lays its page out at its own width.
    setAttribute(Qt::WA_DontShowOnScreen);
    show();
    const QPointer self(this);
    loop.exec(QEventLoop::ExcludeUserInputEvents);
    if (!self) return;
    hide();
    setAttribute(Qt::WA_DontShowOnScreen, false);
}

bool CWevoDialog::end(LONG code) {
    if (code_) return false;
    code_ = code;
    stopWaiting_();
    done(Accepted);
    return true;
}

// An open list of the page hands its keys on, though it has used them: Escape closes only the list.
void CWevoDialog::keyPressEvent(QKeyEvent* event) {
    if (!QApplication::activePopupWidget()) QDialog::keyPressEvent(event);
}

void CWevoDialog::fitToPage() {
    browser_->evaluate(measurement, *this, [this](const QVariant& measured) {
        if (const QVariantList size = measured.toList(); size.size() == 2)
            place(QSize(size[0].toInt(), size[1].toInt()) + aroundPage_, false);
        stopWaiting_();
    });
}

// Centred on the screen or over the owner, and all of it within reach.
void CWevoDialog::place(QSize clientSize, bool onScreen) {
    const QWidget* owner = parentWidget();
    const bool hasOwner = owner && owner->isVisible() && !owner->isMinimized();
    const QRect workArea = (hasOwner ? owner->screen() : screen())->availableGeometry();
    clientSize = clientSize.boundedTo(workArea.size().shrunkBy(frame())).expandedTo({1, 1});
    if (!isResizable_) setFixedSize(clientSize);

    QRect outer({}, clientSize.grownBy(frame()));
    outer.moveCenter((hasOwner && !onScreen ? owner->frameGeometry() : workArea).center());
    outer.moveBottomRight({std::min(outer.right(), workArea.right()), std::min(outer.bottom(), workArea.bottom())});
    outer.moveTopLeft({std::max(outer.left(), workArea.left()), std::max(outer.top(), workArea.top())});
    setGeometry(outer.marginsRemoved(frame()));
}

// A window has no frame before it is shown; it will be like its owner's.
QMargins CWevoDialog::frame() const {
    const bool isOnScreen = isVisible() && !testAttribute(Qt::WA_DontShowOnScreen);
    const QWindow* framed = isOnScreen || !parentWidget() ? windowHandle() : parentWidget()->windowHandle();
    return framed ? framed->frameMargins() : QMargins();
}
