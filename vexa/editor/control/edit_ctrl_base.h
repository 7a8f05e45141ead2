#pragma once
// The surface on which text is edited: keys, braces, indentation, searching, and the colours of its language.
//
// Reports of finished changes cost the component time in proportion to the text before them, so only its notices before
// a change are taken (`changing`), and all else is done once, when the edit is over (`edited`).

#include "vexa/core/languages.h"
#include "vexa/core/text_kinds.h"
#include "vexa/editor/component/scintilla_ctrl.h"
#include "vexa/editor/control/braces.h"
#include "vexa/editor/text/text_search.h"

#include <QTimer>

namespace vexa {

class CScrollBarOverlay;
class LexerHost;

namespace indicator {
enum { match, definitionLink, closer, error, hit };
}
namespace margin {
enum { symbols, codeStrip = 2, lineNumbers };
constexpr int codeStripStyle = 38; // of the lines of a page that hold code
}

class CSourceEditCtrlBase : public CScintillaCtrl {
public:
    // An embedded editor holds an expression in a dialog: it has no file and no margins, and the font of the windows.
    enum class Place { view, embedded };
    struct Change {
        bool isInsertion;
        TextRange range; // that will be deleted, or that the new text will take
    };
    enum class ReplaceStep { selected, notFound, replacedAndFound, replacedLast };

    // Plain text has no language.
    explicit CSourceEditCtrlBase(const LanguageDefinition* language, Place place = Place::view);
    ~CSourceEditCtrlBase() override;

    const LanguageDefinition* language() const { return language_; }
    bool isPage() const { return language_ && language_->kind != codeLanguageOf(language_->kind); }
    bool isSource() const { return language_ && !isPage(); }
    bool isEmbedded() const { return place_ == Place::embedded; }

    // In place of all text; Undo does not lead behind it. Its first line end becomes that of new lines.
    void load(std::string_view text);
    std::string_view lineEnd() const;
    std::string withOwnLineEnds(std::string_view text) const;

    // Everything that changes the text for the user goes through here. It asks `mayEdit`, and after a refusal does
    // nothing and gives false. The changes are one step for Undo.
    bool edit(const std::function<void()>& changes);
    std::function<bool()> mayEdit = [] { return true; };
    Notification<const Change&> changing;         // listeners must not change the text
    Notification<int /*first line*/> edited;      // also by `load`
    uint64_t version() const { return version_; } // grows with every change

    void Cut() { perform(SCI_CUT); }
    void Undo() { perform(SCI_UNDO); }
    void Redo() { perform(SCI_REDO); }
    bool CanUndo() { return askAsIfWritable(SCI_CANUNDO); }
    bool CanRedo() { return askAsIfWritable(SCI_CANREDO); }
    // At the end, behind an empty line. What stands between two "$" is selected.
    bool InsertTextBlock(std::string_view block);

    // transfer.cpp
    void Paste();
    bool CanPaste() const;

    // finding.cpp. They go round the text once, and select what they find.
    bool FindNext(std::string_view text, TextSearch::Options options);
    bool FindPrevious(std::string_view text, TextSearch::Options options);
    // These two give nothing when the user won't have the text changed.
    std::optional<ReplaceStep> FindNextForReplace(std::string_view text, std::string_view replacement,
                                                  TextSearch::Options options);
    std::optional<int> ReplaceAll(std::string_view text, std::string_view replacement, TextSearch::Options options,
                                  bool inSelection);
    // With the search bar's options. The text is remembered for all editors.
    void HighlightMatches(std::string_view text);
    void highlightLastMatches();

    // appearance.cpp
    void ApplySettings();
    void SetReadOnlyLook(bool isReadOnly); // and the state
    QColor paper() const;
    void styleUpTo(int position);
    TextKind kindOfCharacterAt(int position); // script in plain text
    bool isInComment(int position);           // the character there
    int codeBefore(int position);             // where its last character stands; -1: nowhere

protected:
    // For code assistance. A key that changes text comes here only when that is allowed; true keeps it from the editor.
    virtual bool PreTranslateKey(QKeyEvent&) { return false; }
    virtual bool hasSomethingToClose() const { return false; } // then Esc is the editor's, and stops no session
    // A character, Tab or '\n' was typed, its brace is completed, and `edited` has been told.
    virtual void OnCharAdded(char) {}

    // input.cpp
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    // Where the text can't be changed, Tab asks as a letter does.
    bool focusNextPrevChild(bool) override { return false; }
    void inputMethodEvent(QInputMethodEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

    // transfer.cpp
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    bool canInsertFromMimeData(const QMimeData* source) const override;
    QByteArray fromMimeData(const QMimeData* source, bool& isRectangular) const override;
    QMimeData* toMimeData(const QByteArray& text, bool isRectangular) const override;

    Braces braces_{*this};

private:
    bool CanEdit();
    void noteChange(const Change& change);
    void finishEdit();
    void perform(unsigned message);
    bool askAsIfWritable(unsigned message);

    bool takeCommandKey(const QKeyEvent& event);
    void type(char character, const std::function<void()>& insert);
    bool mayOpenBlock(int position, int below);
    void breakLine();
    void endComposing();

    bool receive(const std::function<void()>& insert);

    std::optional<TextRange> nextHit(const TextSearch& search, int from) const;
    std::vector<TextRange> selectedRanges() const;
    bool selectHit(std::optional<TextRange> hit);
    void forgetHitLeft();
    void forgetHit();
    bool isAtMatch() const;

    void applyStyles();
    void applyIndicators();
    void applyMargins();
    void fitLineNumbers();

    const LanguageDefinition* const language_;
    const Place place_;
    std::unique_ptr<LexerHost> lexer_;
    CScrollBarOverlay* const matchMarks_;
    std::optional<TextRange> framedHit_;
    QString composed_, ended_; // with an input method: now, and by the last click
    bool looksReadOnly_ = false;
    size_t lineNumberDigits_ = 0;
    mutable std::string received_; // what was last pasted or dropped, with its zero bytes
    bool isInOtherEditor_ = false; // what was last dragged
    bool isSelecting_ = false;     // until the mouse moves without a button

    uint64_t version_ = 0;
    std::optional<int> firstChange_; // of the edit that is under way
    QTimer editTimer_;               // ends an edit that began elsewhere
    Listening listening_;
};

}
