#include "vexa/editor/views/documents.h"

#include "system/files.h"
#include "system/properties.h"
#include "system/text.h"
#include "vexa/core/code_pages.h"
#include "vexa/editor/views/source_view.h"
#include "vexa/shell/application.h"

#include <algorithm>

namespace vexa {

namespace {

using Editor = CSourceEditCtrlBase;

bool hasLongerLine(std::string_view text, size_t limit) {
    size_t length = 0;
    return text.size() > limit && std::ranges::any_of(text, [&](char c) {
               length = c == '\n' || c == '\r' ? 0 : length + 1;
               return length > limit;
           });
}

class EditedDocument : public CVexaDocument {
public:
    bool Load() override {
        constexpr size_t mostInLine = 8 << 20; // each million characters take half a second
        if (isTooLarge()) return false;
        std::string bytes;
        try {
            bytes = files::readText(path());
        } catch (const errors::SystemError&) {
            return false;
        }
        const std::string text = decodeText(bytes, GetCodePage());
        const std::string_view shown = text::withoutByteOrderMark(text);
        if (hasLongerLine(shown, mostInLine)) {
            app().user.tell(text::format("%s has too long a line to be shown.", fileNameOf(item())));
            return false;
        }
        hasMark_ = shown.size() < text.size();
        show(shown, shown == bytes);
        if (!std::exchange(wasShown_, true) && textItem_) {
            editor().MoveCaret(com::get(*textItem_, &IPlixTextItem::get_CursorPos));
            editor().scrollToLine(com::get(*textItem_, &IPlixTextItem::get_FirstVisibleLine));
        }
        return true;
    }

    bool Reload() override {
        const int anchor = editor().GetAnchor(), caret = editor().GetCurrentPos();
        const int firstLine = editor().GetFirstVisibleLine();
        const std::string selected = editor().GetSelText();
        if (!Load()) return false;
        editor().SetSel(anchor, caret);
        if (editor().GetSelText() != selected) editor().MoveCaret(caret); // or the next key would replace other text
        editor().scrollToLine(firstLine);
        return true;
    }

    void SyncItemState() override {
        if (!textItem_) return;
        textItem_->put_FirstVisibleLine(editor().GetFirstVisibleLine());
        textItem_->put_CursorPos(editor().GetCurrentPos());
    }

    void SetReadOnly(bool isReadOnly) override { textView().SetReadOnly(isReadOnly); }
    std::string selectionOrWord() override { return editor().selectionOrWord(); }

    bool showLine(int line, LineOptions options) override {
        editor().GotoLine(line);
        options.isStep ? textView().FollowCaret() : textView().AddNavigationPoint();
        if (options.centre) textView().CentreCaretLineNearEdge();
        if (options.centre && options.animate) textView().StartCurrentLineAnimation();
        return true;
    }

    void RememberCaret() override { textView().FollowCaret(); }

    bool showPosition(int position) override {
        editor().MoveCaret(position);
        textView().CentreCaretLineNearEdge();
        return true;
    }

protected:
    explicit EditedDocument(IPlixItem& item) : CVexaDocument(item), textItem_(Ref(&item).as<IPlixTextItem>()) {}

    void takeView(CSourceViewBase* view) {
        setView(view);
        editor().edited.listen(listening_, [this](int) { SetModifiedFlag(editor().send(Editor::SCI_GETMODIFY)); });
    }
    CSourceViewBase& textView() const { return *static_cast<CSourceViewBase*>(view()); }
    Editor& editor() const { return textView().editor(); }

    virtual void show(std::string_view text, bool /*isSameAsFile*/) { editor().load(text); }
    bool wasShown_ = false;

    uint64_t mostBytes() const override { return 128 << 20; } // the editing component takes ten times the memory

    bool OnSaveDocument() override {
        const QPointer self(this);
        const std::string mark(hasMark_ ? text::byteOrderMark : "");
        const EncodedText encoded = encodeText(mark + std::string(editor().textView()), GetCodePage());
        if (!encoded.isComplete &&
            !app().user.ask(text::format("%s has characters that its encoding lacks. Save anyway?", fileNameOf(item())),
                            User::Buttons::yesNo))
            return false;
        if (!self) return false;
        files::replace(path(), encoded.bytes);
        editor().send(Editor::SCI_SETSAVEPOINT);
        SetModifiedFlag(false);
        return true;
    }

private:
    const Ref<IPlixTextItem> textItem_; // null for a form's file that is shown as text
    Listening listening_;
    bool hasMark_ = false; // stands at the file's start and not in the text, so that nothing is typed before it
};

class CTextDoc : public EditedDocument {
public:
    explicit CTextDoc(IPlixItem& item) : EditedDocument(item) { takeView(new CTextView(*this)); }
};

class CSourceDoc : public EditedDocument {
public:
    CSourceDoc(IPlixSourceItem& item, const LanguageDefinition& language) : EditedDocument(item) {
        takeView(new CSourceView(*this, item, language));
    }

    const LanguageDefinition* language() const override { return editor().language(); }
    void ClearJumpMarker() override { sourceView().ClearJumpMarker(); }
    void OnCloseDocument() override { sourceView().parseMarks().detach(!IsModified()); }

    bool showLine(int line, LineOptions options) override {
        if (options.mark)
            sourceView().MarkJumpLine(line);
        else
            ClearJumpMarker();
        return EditedDocument::showLine(line, options);
    }

private:
    CSourceView& sourceView() const { return static_cast<CSourceView&>(textView()); }

    void show(std::string_view text, bool isSameAsFile) override {
        CSourceView& view = sourceView();
        view.lineMarks().keepThrough([&] { editor().load(text); });
        view.ClearJumpMarker();
        view.markExecutionPoint();
        if (!wasShown_) view.parseMarks().attach(isSameAsFile);
    }
};

}

void installTextDocuments(CVEXAApp& application) {
    application.documents.GetTemplateByKind("text").createDocument = [](IPlixItem& item) {
        return std::make_unique<CTextDoc>(item);
    };
    for (CVexaDocTemplate& kind : application.documents.templates())
        if (const auto language = languageOfType(kind.kind))
            kind.createDocument = [language](IPlixItem& item) {
                const auto source = Ref(&item).as<IPlixSourceItem>();
                return source ? std::make_unique<CSourceDoc>(*source, app().languages[*language]) : nullptr;
            };
}

}
