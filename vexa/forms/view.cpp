#include "vexa/forms/view.h"

#include "common/look/qt_text.h"
#include "vexa/shell/application.h"
#include "vexa/shell/help/help.h"

#include <QBoxLayout>
#include <QKeyEvent>

namespace vexa {

namespace {

bool isEditingCommand(const QKeyEvent& key) {
    using enum QKeySequence::StandardKey;
    const bool isOtherRedo = key.keyCombination() == (Qt::CTRL | Qt::Key_Y);
    return key.matches(Cut) || key.matches(Paste) || key.matches(Undo) || key.matches(Redo) || isOtherRedo;
}

bool mayChangeTheForm(const QKeyEvent& key) {
    switch (key.key()) {
    case Qt::Key_Backspace:
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Delete: return true;
    default:
        const bool isCharacter = !key.text().isEmpty() && key.text().front() >= ' ';
        return (isCharacter && !(key.modifiers() & Qt::ControlModifier)) || isEditingCommand(key);
    }
}

bool mayChangeTheForm(const QEvent& event) {
    switch (event.type()) {
    case QEvent::KeyPress: return mayChangeTheForm(static_cast<const QKeyEvent&>(event));
    case QEvent::InputMethod: return !static_cast<const QInputMethodEvent&>(event).commitString().isEmpty();
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick: return true;
    default: return false;
    }
}

// The IDE's commands have these keys too, but nothing to do with them in a form.
bool belongsToThePage(const QKeyEvent& key) {
    return isEditingCommand(key) || key.matches(QKeySequence::Copy) || key.matches(QKeySequence::SelectAll);
}

int keyOf(const QEvent& event) { return static_cast<const QKeyEvent&>(event).key(); }
bool isModifier(int key) { return key >= Qt::Key_Shift && key <= Qt::Key_Alt; }

}

CXTextView::CXTextView(IPlixItem& item) : item_(&item) {
    com::check(site_->SetFlags(DOCHOSTUIFLAG_DIALOG | DOCHOSTUIFLAG_NO3DBORDER | DOCHOSTUIFLAG_THEME));
    com::check(site_->EnableContextMenu(VARIANT_FALSE));
    com::check(site_->Install(browser_.get()));
    com::check(browser_->SetInputFilter(this));

    QWidget* page = nullptr;
    com::check(browser_->get_Window(&page));
    page->setAccessibleName(toQt(fileNameOf(item)));
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(page);
    setFocusProxy(page);
    setHelpTopic(this, HelpTopic::forms);
}

CXTextView::~CXTextView() {
    browser_->SetInputFilter(nullptr);
    site_->Uninstall();
}

HRESULT CXTextView::ShowHtml(const Bstr& html, IDispatch* external) {
    site_->SetExternal(external);
    return browser_->ShowHtml(html);
}

// The view may go during the wait.
bool CXTextView::fetchChanges() { return Ref(browser_)->FetchChanges() == S_OK; }

bool CXTextView::eventFilter(QObject* receiver, QEvent* event) {
    const QEvent::Type type = event->type();
    if (type == QEvent::KeyRelease) return isForeignRelease(keyOf(*event));
    // This one comes before each press, and alone when that is a command.
    if (type == QEvent::ShortcutOverride || type == QEvent::FocusIn) hasPageLastPress_ = false;
    if (isKeptFromPage(receiver, event)) return true;
    if (type == QEvent::KeyPress) pressed_.insert(keyOf(*event));
    if (type == QEvent::KeyPress || type == QEvent::InputMethod) hasPageLastPress_ = true;
    return false;
}

// Many pages take any release for typing. They get none of a command's keys, nor of one that was pressed before they
// had the focus. What an input method has taken in was never pressed here, and belongs to them all the same.
bool CXTextView::isForeignRelease(int key) {
    const bool wasPressedHere = pressed_.erase(key);
    return !hasPageLastPress_ && (!wasPressedHere || isModifier(key));
}

bool CXTextView::isKeptFromPage(QObject* receiver, QEvent* event) {
    if (event->type() == QEvent::ShortcutOverride && belongsToThePage(*static_cast<QKeyEvent*>(event))) {
        event->accept();
        return true;
    }
    if (event->type() == QEvent::KeyPress && keyOf(*event) == Qt::Key_F5) return true;
    if (!mayChangeTheForm(*event)) return false;

    const QPointer page(receiver);
    bool mayEdit = false;
    app().attempt([&, item = item_] { mayEdit = app().CanEditDocument(item.get()); });
    if (!mayEdit || !page) return true;
    hasNewInput_ = true;
    return false;
}

}
