#include "vexa/forms/document.h"

#include "system/files.h"
#include "system/properties.h"
#include "system/text.h"
#include "vexa/forms/trust.h"
#include "vexa/shell/application.h"

#include <QTimer>

namespace vexa {

namespace {

using Events = _IVexaXTextExternalEvents;

// False when it can't be opened; a later failure is thrown.
bool write(const std::string& path, const std::string& content) {
    std::optional<files::Replacement> file;
    try {
        file.emplace(path);
    } catch (const errors::SystemError&) {
        app().user.tell(text::format("Unable to open the file\n%s", path));
        return false;
    }
    file->write({reinterpret_cast<const uint8_t*>(content.data()), content.size()});
    file->commit();
    return true;
}

// The code browser reads the file only where a source includes it, and does not notice a change.
void parseIncludersAgain() { app().browser->InvalidateAllFiles(); }

}

std::unique_ptr<CVexaDocument> CXTextDoc::create(IPlixItem& item) {
    if (XTextScript::handlerOf(item).isUsable() && !app().one<HandlerTrust>().mayRun())
        return app().documents.GetTemplateByKind("text").createDocument(item);
    try {
        return std::make_unique<CXTextDoc>(item);
    } catch (const com::ComError&) {
        app().user.tell("Unable to create HTML UI DocHost");
        return nullptr;
    }
}

CXTextDoc::CXTextDoc(IPlixItem& item) : CVexaDocument(item) {
    setView(new CXTextView(item));
    ProjectEvents& events = app().projectEvents;
    events.itemAdded.listen(listening_, [this](IPlixItem& other) { announceItem(Events::OnProjectFileAdded, other); });
    events.itemRemoving.listen(listening_,
                               [this](IPlixItem& other) { announceItem(Events::OnProjectFileRemoved, other); });
}

bool CXTextDoc::LoadFromItem() {
    const QPointer self(this);
    const auto script = XTextScript::LoadWithDecode(item(), this);
    const auto page = script ? script->page() : std::nullopt;
    if (!page || !self || FAILED(form().ShowHtml(*page, script->external().dispatch()))) return false;
    if (const auto previous = std::exchange(script_, script)) previous->retire();
    return true;
}

bool CXTextDoc::Reload() {
    parseIncludersAgain();
    return LoadFromItem();
}

// A page that hangs may hold an entry.
void CXTextDoc::SyncItemState() {
    const QPointer self(this);
    if (form().takeNewInput() && !form().fetchChanges() && self) SetModifiedFlag(true);
}

bool CXTextDoc::SaveWithEncode() {
    const QPointer self(this);
    const bool isComplete = form().fetchChanges();
    if (!self) return false;
    const auto content = std::shared_ptr(script_)->Encode();
    if (!content || !self || !write(path(), *content)) return false;
    SetModifiedFlag(!isComplete);
    parseIncludersAgain();
    if (!isComplete)
        app().user.tell(text::format("The form of %s does not answer. What was entered last is not saved yet.",
                                     fileNameOf(item())));
    return true;
}

// Those who have followed changes that are dropped now hear of it when this document has gone, and so read the file.
void CXTextDoc::OnCloseDocument() {
    script_->retire();
    if (!IsModified()) return;
    for (CXTextDoc* watcher : watchers())
        QTimer::singleShot(
            0, watcher, [watcher, name = Bstr(fileNameOf(item()))] { watcher->fire(Events::OnFileChanged, {name}); });
}

Variant CXTextDoc::currentData() {
    const auto script = script_;
    form().fetchChanges();
    return script->data();
}

void CXTextDoc::setModifiedByScript(bool isModified) {
    const QPointer self(this);
    SetModifiedFlag(isModified);
    // Forms that watch each other may answer a change with a change.
    if (std::exchange(isTellingWatchers_, true)) return;
    const Bstr name(fileNameOf(item()));
    for (const QPointer<CXTextDoc>& watcher : watchers())
        if (watcher) watcher->fire(Events::OnFileChanged, {name});
    if (self) isTellingWatchers_ = false;
}

void CXTextDoc::fire(DISPID event, std::initializer_list<Variant> arguments) {
    if (const auto script = script_) script->external().fire(event, arguments);
}

std::vector<QPointer<CXTextDoc>> CXTextDoc::watchers() const {
    const std::string name = fileNameOf(item());
    std::vector<QPointer<CXTextDoc>> watchers;
    for (CVexaDocument* document : app().documents.all())
        if (auto* form = dynamic_cast<CXTextDoc*>(document); form && form->script_->external().watches(name))
            watchers.emplace_back(form);
    return watchers;
}

// Not before the project's list of files has changed, for that is what a form will look at.
void CXTextDoc::announceItem(DISPID event, IPlixItem& other) {
    if (&other == &item() || !text::sameName(typeOf(other), "xtext")) return;
    const Bstr name(fileNameOf(other)), handler(com::get(other, &IPlixItem::get_Format));
    QTimer::singleShot(0, this, [=, this] { fire(event, {name, handler}); });
}

}
