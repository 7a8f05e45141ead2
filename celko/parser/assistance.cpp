// The answers that the grammar offers on its way past the marker.

#include "celko/parser/parser.h"

namespace kc {

void CParser::OfferQuickInfo(IKvSrcItem& item, const TToken& name) {
    if (name.IsAtMarker()) SetQuickInfoItem(&item, name.pos, name);
}

// When the next token is being typed: the members of the value, or what it can be compared with.
bool CParser::OfferTypedCompletion(const TOperand& value) {
    if (codeAssist != EKvCodeAssist_AutoComplete) return false;
    const TToken& token = GetToken();
    if (!token.IsAtMarker() && token.marker != kpp::markerFirstAfter) return false;

    const Ref<IKvObject> object = value.item.as<IKvObject>();
    const TType type =
        FindCompleteType(Modified(PlainType(value.type), EKvModifyType_Indirect | EKvModifyType_FullDereference));
    const EKvAutoComplete kind = object ? EKvAutoComplete_Object : CompletionFor(type);
    if (kind == EKvAutoComplete_None) return false;
    CKvAutoComplete* answer = PrepareAutoComplete(kind, token.IsAtMarker() ? token.pos : GetMarkerPos());
    answer->object = object;
    answer->type = type;
    return true;
}

// Only for a type whose values have names.
void CParser::OfferValueList(const TType& type) {
    if (const EKvType kind = KindOf(type); kind == EKvType_Bool || IsEnumeration(kind)) OfferTypedCompletion({type});
}

// A scope has begun or ended at the token. Words are completed from the innermost one around the marker.
void CParser::FollowScope(const TToken& at) {
    const bool beginsBeforeMarker = at.IsBeforeMarker() || at.marker == kpp::markerInside;
    if (autoComplete && beginsBeforeMarker && !at.IsLast()) autoComplete->scope = currentScope;
}

// A call that ends before the marker has no tip, whether it ends well or not.
void CParser::CloseArgumentTip() {
    if (!argumentTip) return;
    SkipToClosingParen();
    if (GetToken().IsBeforeMarker() && !GetToken().IsLast()) argumentTip = nullptr;
}

// When the marker stands at the end of what was taken so far. In the text, "@" is where the caret goes.
CKvSnippet* CParser::OfferSnippet() {
    if (codeAssist != EKvCodeAssist_Snippet || GetCurrentToken().pos.line != markerLine) return nullptr;
    const kpp::EMarkerRelation next = GetToken().marker;
    return next == kpp::markerAtStart || next == kpp::markerFirstAfter ? PrepareSnippet() : nullptr;
}

// For an enumeration it has a case for each member.
void CParser::OfferSwitchSnippet(const TType& type) {
    CKvSnippet* body = OfferSnippet();
    if (!body) return;
    const char* caret = "@";
    body->text = "\n{";
    if (const auto enumeration = PlainType(type).as<IKvEnumType>())
        for (const Ref<IKvEnumMember>& member : itemsOf(com::get(*enumeration, &IKvEnumType::get_MemberList)))
            body->text += text::format("\ncase %s:\n\t%s\n\tbreak;\n", com::get(*member, &IKvEnumMember::get_Name),
                                       std::exchange(caret, ""));
    body->text += text::format("\ndefault:\n\t%s\n}", caret);
}

}
