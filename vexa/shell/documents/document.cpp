#include "vexa/shell/documents/document.h"

#include "common/tools/tool_error.h"
#include "system/files.h"
#include "system/properties.h"
#include "vexa/core/file_names.h"
#include "vexa/shell/application.h"
#include "vexa/shell/documents/outside_changes.h"
#include "vexa/shell/widgets/type_ahead.h"

namespace vexa {

CVexaDocument::CVexaDocument(IPlixItem& item) : item_(&item), path_(fullPathOf(item)) {}

CVexaDocument::~CVexaDocument() { delete view_; }

std::string CVexaDocument::title() const {
    return GetFileNameFromPath(path_, app().preferences.FileExtensionInTab) + (IsModified() ? " *" : "");
}

int CVexaDocument::GetCodePage() const { return codePageOf(*item_); }

void CVexaDocument::SetModifiedFlag(bool isModified) {
    if (std::exchange(isModified_, isModified) == isModified) return;
    app().session.enterEditing();
    app().documents.titleChanged(*this);
}

bool CVexaDocument::DoFileSave() {
    if (hasOutsideChange() && !mayReplaceOutsideChange(path_)) return file_.forget(), false;
    try {
        if (!OnSaveDocument()) return false;
    } catch (const errors::SystemError& error) {
        TypeAhead keys;
        app().user.tell(CTFileException(path_, error.code()).Format(), User::Sign::error);
        keys.giveBack();
        return false;
    }
    UpdateFileTime();
    return !isModified_; // a form whose page hangs has more to save
}

bool CVexaDocument::holdsWhatNoFileHas() const { return IsModified() || !files::exists(path_); }

bool CVexaDocument::SaveModified() {
    SyncItemState();
    if (!holdsWhatNoFileHas()) return true;
    const char* question =
        IsModified() ? "Save changes to %s?" : "%s has been deleted outside of VEXA.\nDo you want to save it again?";
    const auto answer = app().user.askOrCancel(text::format(question, path::fileNameOf(path_)));
    return answer && (!*answer || DoFileSave());
}

void CVexaDocument::RememberCaret() { app().navigation.Follow({path_, 0, 0}, 0); }

void CVexaDocument::UpdateFileTime() {
    const bool wasKept = !file_.isAdopted();
    file_.adopt(path_, mostBytes());
    if (wasKept) app().documents.titleChanged(*this);
}

void CVexaDocument::adoptFile() {
    file_.adopt();
    app().documents.titleChanged(*this);
}

bool CVexaDocument::isTooLarge() const {
    if (!files::isFile(path_) || files::size(path_) <= mostBytes()) return false;
    app().user.tell(text::format("%s is too large to be shown.", fileNameOf(*item_)));
    return true;
}

bool CVexaDocument::hasOutsideChange() const { return file_.holdsOther(path_, mostBytes()); }

bool CVexaDocument::noticeOutsideChange() {
    if (!file_.noticeChange(path_, mostBytes())) return false;
    app().documents.titleChanged(*this);
    return !file_.isAdopted();
}

}
