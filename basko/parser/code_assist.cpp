// When the rules of the grammar have an answer for the editor, and what it holds.

#include "basko/parser/parser.h"

namespace kb {

void CParser::OfferQuickInfo(IKvSrcItem& item, const TDeclText& name) {
    if (name.isAtMarker) SetQuickInfoItem(&item, name.start, name.last, name.lastLength);
}

void CParser::OfferQuickInfo(IKvSrcItem& item, const TSrcPos& start, const TToken& name) {
    if (name.IsAtMarker()) SetQuickInfoItem(&item, start, name);
}

// Where the completed word begins, if it is the next token or goes before it.
std::optional<TSrcPos> CParser::CompletionPosition() {
    if (codeAssist != EKvCodeAssist_AutoComplete) return {};
    if (Peek().IsAtMarker()) return Peek().pos;
    if (Peek().marker == kpp::markerFirstAfter) return GetMarkerPos();
    return {};
}

void CParser::OfferTypeList() {
    if (const std::optional<TSrcPos> position = CompletionPosition())
        PrepareAutoComplete(EKvAutoComplete_TypeList, *position);
}

// The operand's members, or the values of its type. False when that is not the answer.
bool CParser::OfferExpectedType(const TOperand& operand) {
    const std::optional<TSrcPos> position = CompletionPosition();
    if (!position) return false;
    if (operand.Names(EKvSrcItem_Object)) {
        PrepareAutoComplete(EKvAutoComplete_Object, *position)->object = operand.item.as<IKvObject>();
        return true;
    }
    const Ref<IKvType> type = ValueTypeOf(operand.type);
    const EKvAutoComplete kind = CompletionFor(type);
    if (kind == EKvAutoComplete_None) return false;
    PrepareAutoComplete(kind, *position)->type = type;
    return true;
}

// At the "(" of a call. Each call has a tip of its own, for the outer one comes back when the inner one has ended.
Ref<CKvArgumentTip> CParser::OfferArgumentTip(IKvFunction& function) {
    if (!IsNextBeforeMarker()) return nullptr;
    argumentTip = nullptr;
    return PrepareArgumentTip(&function, Peek().pos);
}

// A string that is open at the end of the text is still being typed.
bool CParser::IsNextBeforeMarker() { return !Peek().IsLast() && Peek().IsBeforeMarker(); }

// The marker stands right behind what has been read, and no indented line follows, which would be the block's body.
bool CParser::SnippetAllowed(const TSrcPos& opener) {
    if (codeAssist != EKvCodeAssist_Snippet || last_.line != markerLine) return false;
    if (OperatorOf(last_.code) != basic::Operator::none) return false; // "If a Or" goes on in the next line
    const TToken& next = Peek();
    if (next.marker != kpp::markerAtStart && next.marker != kpp::markerFirstAfter) return false;
    if (!next.IsLast() && next.pos.line > opener.line && next.pos.column > opener.column) return false;
    return !snippet || snippet->text.empty();
}

void CParser::OfferSnippet(const TSrcPos& opener, std::string_view text) {
    if (!SnippetAllowed(opener)) return;
    PrepareSnippet()->text = text;
    snippetOpener_ = opener;
}

// An enumeration gets a Case for each member.
void CParser::OfferSelectSnippet(const TSrcPos& opener, const TOperand& selector) {
    if (!SnippetAllowed(opener)) return;
    const auto enumeration = ValueTypeOf(selector.type).as<IKvEnumType>();
    if (!enumeration) return OfferSnippet(opener, "\ncase else:\n\t@\nend select");
    std::string cases;
    for (const Ref<IKvEnumMember>& member : itemsOf(com::get(*enumeration, &IKvEnumType::get_MemberList)))
        cases += text::format(cases.empty() ? "\ncase %s:\n\t@" : "\ncase %s:\n\t",
                              com::get(*member, &IKvEnumMember::get_Name));
    OfferSnippet(opener, cases + "\nend select");
}

// What the heading lacks, and for a definition the end of the body.
void CParser::OfferHeaderSnippet(EKvDecl kind, const THeader& header) {
    if (!SnippetAllowed(header.position)) return;
    const bool isDefinition = kind == EKvDecl_Definition;
    const bool hasResult = KindOf(ValueTypeOf(header.type)) != EKvType_Void;
    const std::string parentheses = header.hasParentheses || !header.arguments.empty() || hasResult ? "" : "()";
    if (header.keyword == keywordFunction && !hasResult)
        OfferSnippet(header.position, parentheses + (isDefinition ? " as @@\n\t\nend function" : " as @@"));
    else if (isDefinition)
        OfferSnippet(header.position, parentheses + (hasResult ? "\n\t@\nend function" : "\n\t@\nend sub"));
}

void CParser::WithdrawSnippet(const TSrcPos& opener) {
    const TSrcPos& own = snippetOpener_;
    if (snippet && opener.line == own.line && opener.column == own.column && opener.file == own.file)
        snippet->text.clear();
}

bool CParser::IsAnswerPending() const {
    if (parseKind != EKvParse_CodeAssist) return false;
    switch (codeAssist) {
    case EKvCodeAssist_QuickInfo: return !quickInfo;
    case EKvCodeAssist_ArgumentTip: return !argumentTip;
    case EKvCodeAssist_AutoComplete: return !autoComplete;
    default: return false;
    }
}

}
