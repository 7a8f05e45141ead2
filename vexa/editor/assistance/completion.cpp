#include "vexa/editor/assistance/completion.h"

#include "common/model/lists.h"
#include "system/properties.h"
#include "vexa/core/preferences.h"
#include "vexa/editor/assistance/completion_entries.h"

namespace vexa {

static bool isNameCharacter(char character) { return std::isalnum(uint8_t(character)) || character == '_'; }

static bool isPathCharacter(char character) { return !std::strchr("<>:|?*\"\r\n", character); }

Completion::Completion(CSourceEditCtrlBase& editor, const Questions& questions, const CodeAssistSettings& settings)
    : editor_(editor), questions_(questions), settings_(settings) {
    editor.changing.listen(listening_, [this](const CSourceEditCtrlBase::Change& change) {
        if (change.range.start < start_) close();
    });
    editor.edited.listen(listening_, [this](int) {
        followCaret();
        if (isOpen()) popup_->filter(prefix());
    });
}

void Completion::expectAnswer(LONG flags) {
    const bool mayReplaceMore = flags & ask::byCommand || editor_.send(CSourceEditCtrlBase::SCI_GETOVERTYPE);
    lengthToKeep_ = mayReplaceMore ? 0 : editor_.GetLength() - editor_.GetCurrentPos();
}

void Completion::ShowAutoComplete(IKvAutoComplete* answer, LONG flags) {
    close();
    if (!answer) return;
    kind_ = com::get(*answer, &IKvAutoComplete::get_AutoCompleteKind);
    start_ = questions_.startOf(*answer);
    if (kind_ == EKvAutoComplete_Word) start_ = wordStart(start_); // that answer is for the caret
    if (!isWanted(flags) || !isCaretInWord()) return;

    const EKvLang language = editor_.language()->kind;
    std::vector<CompletionEntry> entries = entriesFor(*answer, *editor_.language());
    const std::string typed = editor_.GetText({start_, wordEnd()});
    std::erase_if(entries, [&](const CompletionEntry& entry) { // the half of a structure's name counts as one
        return entry.image == CodeImage::type && entry.item && entry.name == typed &&
               questions_.isOnlyMentionedAt(start_, *entry.item);
    });
    CompletionList list(std::move(entries), language, otherWordsFor(*answer, language));
    if (const CompletionEntry* only = flags & ask::alwaysList ? nullptr : list.singleMatch(prefix()))
        insert(*only, true);
    else if (list.size() > 0)
        open(std::move(list), flags & ask::byCommand);
}

// The parser names a structure also where a whole one is to be assigned, and offers words everywhere.
bool Completion::isWanted(LONG flags) const {
    const std::string before = editor_.GetText({std::max(0, start_ - 2), start_});
    if (kind_ == EKvAutoComplete_Struct) return before.ends_with('.') || before == "->";
    return kind_ != EKvAutoComplete_Word || flags & ask::byCommand;
}

int Completion::wordStart(int position) const {
    while (isNameCharacter(editor_.GetCharAt(position - 1)))
        --position;
    return position;
}

// The typed word may touch the next one, which has to stay.
int Completion::wordEnd() const {
    const auto belongs = kind_ == EKvAutoComplete_IncludeList ? isPathCharacter : isNameCharacter;
    const int limit = editor_.GetLength() - lengthToKeep_;
    int end = start_;
    while (end < limit && belongs(editor_.GetCharAt(end)))
        ++end;
    return end;
}

bool Completion::isCaretInWord() const {
    return start_ <= editor_.GetCurrentPos() && editor_.GetCurrentPos() <= wordEnd();
}

void Completion::open(CompletionList list, bool isAskedFor) {
    if (!popup_)
        popup_ = std::make_unique<CVexaAutoCompleteCtrl>(
            &editor_, *editor_.language(),
            [this](const CompletionEntry& entry) { insert(entry, settings_.AutoCompleteOverwrite); });
    const QPoint corner = editor_.viewport()->mapToGlobal(editor_.PointFromPosition(start_));
    popup_->open(std::move(list), prefix(), {corner, QSize(0, editor_.TextHeight())}, isAskedFor);
}

void Completion::close() {
    if (isOpen()) popup_->dismiss();
}

void Completion::followCaret() {
    if (isOpen() && !isCaretInWord()) close();
}

void Completion::insert(const CompletionEntry& entry, bool replacesWholeWord) {
    close();
    const TextRange word{start_, replacesWholeWord ? wordEnd() : editor_.GetCurrentPos()};
    const bool isTypedOut = isSameWord(editor_.language()->kind, editor_.GetText(word), entry.name);
    const std::string_view parentheses = isTypedOut ? "" : parenthesesFor(entry);
    const int opener = parentheses.empty() ? 0 : lengthOfOpenerAt(word.end);
    const std::string text = entry.name + std::string(opener ? "" : parentheses);
    const auto moveBehind = [&] {
        const int end = word.start + int(text.size()) + opener;
        editor_.MoveCaret(end + (kind_ == EKvAutoComplete_IncludeList && editor_.GetCharAt(end) == '"'));
    };
    if (isTypedOut) return moveBehind();
    const bool isInserted = editor_.edit([&] {
        editor_.ReplaceRange(word, text);
        moveBehind();
    });
    if (isInserted && (opener || text.ends_with('('))) onCallOpened();
}

// " (" of a call whose name is chosen anew; 0 for none.
int Completion::lengthOfOpenerAt(int position) const {
    int end = position;
    while (editor_.GetCharAt(end) == ' ')
        ++end;
    return editor_.GetCharAt(end) == '(' ? end + 1 - position : 0;
}

std::string_view Completion::parenthesesFor(const CompletionEntry& entry) const {
    const auto function = entry.item.as<IKvFunction>();
    if (!function) return "";
    if (!itemsOf(com::get(*function, &IKvFunction::get_ArgumentList)).empty()) return "(";
    return codeLanguageOf(editor_.language()->kind) == EKvLang_C ? "()" : "";
}

}
