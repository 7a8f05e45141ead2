// The answers to the question that the editor asks at the marker.

#include "common/kpp/face/parser_impl.h"
#include "common/model/kinds.h"

bool IKvParserImpl::CaptureAssistToken(const kpp::TToken& token) {
    if (codeAssist == EKvCodeAssist_None || codeAssist == EKvCodeAssist_Snippet) return false;
    const kpp::TToken& reference = capturedTokens.IsEmpty() ? token : capturedTokens.GetTail()->value;
    // The lines of included and injected texts are not those that the marker counts in.
    if (reference.pos.line != markerLine || token.flags & kpp::flagNested) return false;
    return capturedTokens.InsertTail(token) != nullptr;
}

bool IKvParserImpl::AppendAssistEndToken() {
    if (capturedTokens.IsEmpty()) return false;
    const kpp::TToken& last = capturedTokens.GetTail()->value;
    kpp::TToken end;
    end.pos = {last.pos.file, INT32_MAX, INT32_MAX};
    end.marker = last.IsBeforeMarker() ? kpp::markerFirstAfter : kpp::markerLater;
    return capturedTokens.InsertTail(end) != nullptr;
}

template <class Answer> Answer& IKvParserImpl::Prepare(Ref<Answer>& answer, const kpp::TSrcPos& position) {
    if (!answer) answer = com::make<Answer>();
    answer->module = module;
    answer->scope = currentScope;
    answer->position->set(text::widen(position.file), position.line, position.column);
    return *answer;
}

void IKvParserImpl::FillQuickInfo(EKvQuickInfo kind, const kpp::TSrcPos& start, const kpp::TSrcPos& last,
                                  int lastLength) {
    Prepare(quickInfo, start).kind = kind;
    quickInfo->end->set(text::widen(last.file), last.line, last.column + lastLength);
}

bool IKvParserImpl::PrepareQuickInfo(EKvQuickInfo kind, const kpp::TSrcPos& start, const kpp::TSrcPos& last,
                                     int lastLength) {
    if (codeAssist != EKvCodeAssist_QuickInfo) return false;
    FillQuickInfo(kind, start, last, lastLength);
    return true;
}

void IKvParserImpl::SetQuickInfoItem(IKvSrcItem* item, const kpp::TSrcPos& start, const kpp::TSrcPos& last,
                                     int lastLength) {
    if (PrepareQuickInfo(EKvQuickInfo_SrcItem, start, last, lastLength)) quickInfo->item = item;
}

void IKvParserImpl::SetQuickInfoItem(IKvSrcItem* item, const kpp::TSrcPos& start, const kpp::TToken& last) {
    SetQuickInfoItem(item, start, last.pos, last.length);
}

CKvArgumentTip* IKvParserImpl::PrepareArgumentTip(IKvFunction* function, const kpp::TSrcPos& parenthesis) {
    if (codeAssist != EKvCodeAssist_ArgumentTip) return nullptr;
    Prepare(argumentTip, parenthesis).function = function;
    argumentTip->argumentIndex = 0;
    return argumentTip.get();
}

CKvAutoComplete* IKvParserImpl::PrepareAutoComplete(EKvAutoComplete kind, const kpp::TSrcPos& position) {
    if (codeAssist != EKvCodeAssist_AutoComplete) return nullptr;
    Prepare(autoComplete, position).kind = kind;
    return autoComplete.get();
}

EKvAutoComplete IKvParserImpl::CompletionFor(const Ref<IKvType>& type) {
    const EKvType kind = KindOf(type);
    if (kind == EKvType_Bool) return EKvAutoComplete_Bool;
    if (IsEnumeration(kind)) return EKvAutoComplete_Enum;
    return IsStructure(kind) ? EKvAutoComplete_Struct : EKvAutoComplete_None;
}

CKvSnippet* IKvParserImpl::PrepareSnippet() {
    return codeAssist == EKvCodeAssist_Snippet ? &Prepare(snippet, GetMarkerPos()) : nullptr;
}
