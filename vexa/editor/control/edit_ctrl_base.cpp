#include "vexa/editor/control/edit_ctrl_base.h"

#include "vexa/editor/component/lexer_host.h"
#include "vexa/editor/control/scroll_bar_overlay.h"
#include "vexa/shell/application.h"

namespace vexa {

CSourceEditCtrlBase::CSourceEditCtrlBase(const LanguageDefinition* language, Place place)
    : language_(language), place_(place), matchMarks_(new CScrollBarOverlay(*this, Qt::green)) {
    AllowZoom(false);
    send(SCI_SETEOLMODE, SC_EOL_LF);
    send(SCI_SETENDATLASTLINE, false);
    if (language) {
        lexer_ = std::make_unique<LexerHost>(*this, language->lexerName);
        const auto ApplyKeywordSets = [this] { lexer_->setKeywords(language_->keywordLists); };
        ApplyKeywordSets();
        app().languages.keywordsChanged.listen(listening_, ApplyKeywordSets);
    }

    send(SCI_SETMODEVENTMASK, SC_MOD_BEFOREINSERT | SC_MOD_BEFOREDELETE);
    connect(this, &QsciScintillaBase::SCN_MODIFIED, this, [this](int position, int kind, const char*, int length) {
        noteChange({bool(kind & SC_MOD_BEFOREINSERT), {position, position + length}});
    });
    connect(this, &QsciScintillaBase::SCN_UPDATEUI, this, &CSourceEditCtrlBase::forgetHitLeft);
    editTimer_.setSingleShot(true);
    editTimer_.callOnTimeout([this] { finishEdit(); });
    braces_.watchEditor();
    ApplySettings();
}

CSourceEditCtrlBase::~CSourceEditCtrlBase() { disconnect(this, nullptr, this, nullptr); }

void CSourceEditCtrlBase::load(std::string_view text) {
    const size_t end = text.find_first_of("\r\n");
    const std::string_view first = end == text.npos ? "\n" : text.substr(end, 2);
    send(SCI_SETEOLMODE, first == "\r\n" ? SC_EOL_CRLF : first[0] == '\r' ? SC_EOL_CR : SC_EOL_LF);
    send(SCI_SETUNDOCOLLECTION, false);
    SetText(text);
    send(SCI_SETUNDOCOLLECTION, true);
    send(SCI_EMPTYUNDOBUFFER);
    send(SCI_SETSAVEPOINT);
    finishEdit();
}

std::string_view CSourceEditCtrlBase::lineEnd() const {
    const long mode = send(SCI_GETEOLMODE);
    return mode == SC_EOL_CRLF ? "\r\n" : mode == SC_EOL_CR ? "\r" : "\n";
}

std::string CSourceEditCtrlBase::withOwnLineEnds(std::string_view text) const {
    std::string converted;
    for (size_t index = 0; index < text.size(); ++index) {
        if (text.substr(index, 2) == "\r\n") continue;
        converted += text[index] == '\r' || text[index] == '\n' ? lineEnd() : text.substr(index, 1);
    }
    return converted;
}

// While the user is asked, the document may close.
bool CSourceEditCtrlBase::CanEdit() {
    const QPointer self(this);
    bool isAllowed = false;
    app().attempt([&, ask = mayEdit] { isAllowed = ask(); });
    return self && isAllowed && !GetReadOnly();
}

bool CSourceEditCtrlBase::edit(const std::function<void()>& changes) {
    if (!CanEdit()) return false;
    {
        const UndoGroup oneStep(*this);
        changes();
    }
    finishEdit();
    return true;
}

void CSourceEditCtrlBase::noteChange(const Change& change) {
    ++version_;
    if (!firstChange_) editTimer_.start(0);
    firstChange_ = std::min(firstChange_.value_or(INT_MAX), change.range.start);
    changing(change);
}

void CSourceEditCtrlBase::finishEdit() {
    if (!firstChange_) return;
    const int line = LineFromPosition(*std::exchange(firstChange_, std::nullopt));
    editTimer_.stop();
    fitLineNumbers();
    app().attempt([&] { edited(line); });
}

void CSourceEditCtrlBase::perform(unsigned message) {
    if (!CanEdit()) return;
    send(message);
    finishEdit();
}

// A locked file offers what it would do once it is unlocked.
bool CSourceEditCtrlBase::askAsIfWritable(unsigned message) {
    const Writable forNow(*this);
    return send(message);
}

// "Sub on_sys_timer()\n\t$' code$\nEnd Sub\n"
bool CSourceEditCtrlBase::InsertTextBlock(std::string_view block) {
    return edit([&] {
        const int last = GetLineCount() - 1;
        const char* gap = !isBlank(last) ? "\n\n" : last > 0 && !isBlank(last - 1) ? "\n" : "";
        std::string text = withOwnLineEnds(gap + std::string(block));
        TextRange chosen{int(text.size()), int(text.size())};
        if (const size_t first = text.find('$'), second = text.rfind('$'); first != second) {
            text.erase(second, 1).erase(first, 1);
            chosen = {int(first), int(second) - 1};
        }
        const int end = GetLength();
        InsertText(end, text);
        SetSel(end + chosen.start, end + chosen.end);
    });
}

}
