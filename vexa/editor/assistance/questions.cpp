#include "vexa/editor/assistance/questions.h"

#include "system/calls.h"
#include "system/object.h"
#include "system/text.h"
#include "vexa/editor/text/indentation.h"
#include "vexa/shell/application.h"

namespace vexa {

namespace {

// Gives a text once: then the file is read as before.
class EvenReader : public com::Object<IKvReader> {
public:
    EvenReader(std::string text, IKvBrowserFile& file)
        : text_(std::move(text)), file_(file), next_(com::get(file, &IKvBrowserFile::get_Reader)) {}

    HRESULT Read(IKvBuffer* buffer) override {
        file_.put_Reader(next_.get());
        return buffer ? buffer->Write(text_.data(), text_.size()) : com::fail(E_POINTER);
    }

private:
    const std::string text_;
    IKvBrowserFile& file_;
    const Ref<IKvReader> next_;
};

}

constexpr int flagBits = 3;

static LONG flagsOf(LONG context) { return context & ((1 << flagBits) - 1); }

Questions::Questions(CSourceEditCtrlBase& editor, IPlixItem* item) : editor_(editor), item_(item) {
    editor.changing.listen(listening_, [this](const CSourceEditCtrlBase::Change& change) { noteChange(change.range); });
    app().browser.parseComplete.listen(listening_, [this] { known_.reset(); });
    listenForAnswers();
}

Ref<IKvBrowserFile> Questions::file() const { return item_ ? browserFileOf(*item_) : nullptr; }

void Questions::send(EKvCodeAssist kind, int position, LONG flags) {
    if (editor_.isEmbedded()) return askAboutExpression(kind, position);
    const Ref<IKvBrowserFile> source = file();
    if (!source) return;
    static ULONG count = 0;
    const LONG context = LONG(++count << flagBits) | flags;
    open_[kind] = {context, position};
    const auto [line, column] = lineAndColumnOf(position);
    com::check(source->AsyncCodeAssist(kind, line, column, Variant(context)));
}

// An expression is parsed as the body of a procedure.
std::string_view Questions::wrapping() const {
    if (!editor_.isEmbedded()) return "%s";
    return codeLanguageOf(editor_.language()->kind) == EKvLang_C ? "void w(){%s}" : "sub w %s end sub";
}

void Questions::askAboutExpression(EKvCodeAssist kind, int position) {
    const auto answerOf = [&](auto method) {
        const auto [line, column] = lineAndColumnOf(position);
        return com::call(*app().browser, method, codeLanguageOf(editor_.language()->kind),
                         Bstr(text::format(wrapping(), editor_.textView())), line, column);
    };
    if (kind == EKvCodeAssist_QuickInfo) onQuickInfo(answerOf(&IKvBrowser::GetQuickInfo).get(), 0);
    if (kind == EKvCodeAssist_AutoComplete) onCompletion(answerOf(&IKvBrowser::GetAutoComplete).get(), 0);
}

void Questions::cancel(EKvCodeAssist kind) {
    if (std::exchange(open_[kind], std::nullopt)) com::check(app().browser->CancelCodeAssist(kind));
}

// A completion stays good while its word is typed on.
void Questions::noteChange(TextRange range) {
    known_.reset();
    for (size_t kind = 0; kind < open_.size(); ++kind)
        if (open_[kind] && (kind != EKvCodeAssist_AutoComplete || range.start < open_[kind]->position))
            open_[kind]->isOutdated = true;
}

std::optional<Questions::Question> Questions::take(EKvCodeAssist kind, const VARIANT& context) {
    if (!open_[kind] || context.vt != VT_I4 || context.lVal != open_[kind]->context) return {};
    return std::exchange(open_[kind], std::nullopt);
}

void Questions::listenForAnswers() {
    CodeBrowser& browser = app().browser;
    browser.quickInfo.listen(listening_, [this](IKvQuickInfo* answer, const VARIANT& context) {
        if (const auto question = take(EKvCodeAssist_QuickInfo, context); question && !question->isOutdated)
            app().attempt([&] { onQuickInfo(answer, flagsOf(question->context)); });
    });
    browser.autoComplete.listen(listening_, [this](IKvAutoComplete* answer, const VARIANT& context) {
        if (const auto question = take(EKvCodeAssist_AutoComplete, context); question && !question->isOutdated)
            app().attempt([&] { onCompletion(answer, flagsOf(question->context)); });
    });
    // Who types faster than the parser reads still gets the tip.
    browser.argumentTip.listen(listening_, [this](IKvArgumentTip* answer, const VARIANT& context) {
        if (const auto question = take(EKvCodeAssist_ArgumentTip, context))
            app().attempt([&, flags = flagsOf(question->context)] {
                if (question->isOutdated)
                    send(EKvCodeAssist_ArgumentTip, editor_.GetCurrentPos(), flags);
                else
                    onArgumentTip(answer, flags);
            });
    });
}

Ref<IKvQuickInfo> Questions::quickInfoAt(int position) {
    if (known_ && known_->position == position) return known_->answer;
    const Ref<IKvBrowserFile> source = file();
    if (!source) return nullptr;
    const auto [line, column] = lineAndColumnOf(position);
    known_ = {position, com::call(*source, &IKvBrowserFile::GetQuickInfo, line, column)};
    return known_->answer;
}

// Which end belongs to a block the parser tells by their columns, and a tab is one. So this question, which reads the
// text first of all, gets it with an indentation of blanks.
Ref<IKvSnippet> Questions::snippetAt(int position) const {
    const Ref<IKvBrowserFile> source = file();
    if (!source) return nullptr;
    const int line = editor_.LineFromPosition(position);
    const int column = editor_.GetLineIndentation(line) + position - editor_.GetLineIndentPosition(line);

    const std::string evenText = withBlankIndentation(editor_.textView(), editor_.GetTabWidth());
    com::check(source->put_Reader(com::make<EvenReader>(evenText, *source).get()));
    return com::call(*source, &IKvBrowserFile::GetSnippet, line, column);
}

std::pair<int, int> Questions::lineAndColumnOf(int position) const {
    const int line = editor_.LineFromPosition(position);
    return {line, position - editor_.PositionFromLine(line) + (line == 0 ? int(wrapping().find('%')) : 0)};
}

int Questions::positionOf(IKvSrcPos& place) const {
    const int line = com::get(place, &IKvSrcPos::get_Line);
    const int column = com::get(place, &IKvSrcPos::get_Col) - (line == 0 ? int(wrapping().find('%')) : 0);
    const TextRange range = editor_.rangeOfLine(std::clamp(line, 0, editor_.GetLineCount() - 1));
    return range.start + std::clamp(column, 0, range.length());
}

int Questions::startOf(IKvCodeAssist& answer) const {
    return positionOf(*com::get(answer, &IKvCodeAssist::get_SrcPos));
}

bool Questions::isOnlyMentionedAt(int position, IKvSrcItem& item) const {
    const Ref<IKvDecl> decl = com::get(item, &IKvSrcItem::get_PrimaryDecl);
    return decl && com::get(*decl, &IKvDecl::get_Kind) == EKvDecl_Declaration &&
           positionOf(*com::get(*decl, &IKvDecl::get_SrcPos)) == position;
}

TextRange Questions::rangeOf(IKvQuickInfo& answer) const {
    const int start = startOf(answer);
    return {start, std::max(start, positionOf(*com::get(answer, &IKvQuickInfo::get_EndSrcPos)))};
}

}
