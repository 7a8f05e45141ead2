#include "common/kpp/parser.h"

namespace kpp {

static const TToken noToken;

static bool isSignificant(int code, ESkipMode mode) {
    return !IsComment(code) || mode == skipNothing || (mode == keepComments && code == tokenComment);
}

TParser::~TParser() {
    Recycle(queue_);
    Recycle(current_);
}

const TToken& TParser::Search(size_t ahead, ESkipMode mode) {
    for (TTokenList::Node* node = nullptr;;) {
        if (node == queue_.GetTail()) Fill();
        node = node ? node->GetNext() : queue_.GetHead();
        const TToken& token = node->value;
        if (token.IsLast() || (isSignificant(token.code, mode) && ahead-- == 0)) return token;
    }
}

void TParser::Fill() {
    const size_t count = queue_.GetCount();
    tokenizing_ = true;
    while (queue_.GetCount() == count) {
        failed_ = false;
        if (!Tokenize()) AppendFailure();
    }
    tokenizing_ = false;
}

void TParser::AppendFailure() {
    if (!queue_.IsEmpty() && queue_.GetTail()->value.code == tokenFailure) {
        orx::err::SetError(queue_.GetTail()->value.error);
    } else if (failed_) {
        AppendToken(*failure_);
    } else { // nobody has said where
        TToken& token = AppendMadeUp(queue_, tokenFailure);
        token.error = orx::err::GetLastError();
        token.text = token.error.GetDescription();
        GetPos(token.pos);
    }
}

void TParser::NextToken(ESkipMode mode) {
    for (;;) {
        if (queue_.IsEmpty()) Fill();
        Recycle(current_);
        if (Head().IsLast()) {
            AppendCopy(current_, Head());
            return;
        }
        ++consumed_;
        if (isSignificant(MoveToken(*this, current_).code, mode)) return;
    }
}

const TToken& TParser::GetCurrentToken() const { return current_.IsEmpty() ? noToken : current_.GetHead()->value; }

orx::sl::String TParser::GetTokenName(int code) const {
    return tokenName_ ? tokenName_(code) : orx::sl::FormatString("%d", code);
}

const TToken* TParser::ExpectToken(int code) {
    const TToken& token = GetToken();
    if (token.code == code) return &token;
    ReportExpectedError(code, &token);
    return nullptr;
}

bool TParser::ReportExpectedError(int expected, const TToken* found) {
    if (!found) found = &GetToken();
    const auto name = [&](int code) { return tokenName_ ? tokenName_(code) : orx::sl::FormatString("#%d", code); };
    SetParseError(errorExpected, "%s%s", name(expected).GetView(), name(found->code).GetView());
    // The ";" that a file lacks at its end is missing there, not in the one that goes on.
    const TToken& last = GetCurrentToken();
    const bool isBehindFile = !last.IsLast() && last.pos.file != found->pos.file && found->code != tokenFailure;
    return Fail(expected == ';' && isBehindFile ? last : *found);
}

bool TParser::Fail(const TToken& at) {
    if (!failure_) failure_ = std::make_unique<TToken>();
    *failure_ = at;
    failed_ = true;
    if (at.code == tokenFailure) {
        orx::err::SetError(at.error);
    } else {
        failure_->code = tokenFailure;
        failure_->text = orx::err::GetLastErrorDescription();
        SetNestedParseError(at.pos);
        failure_->error = orx::err::GetLastError();
    }
    return false;
}

const TToken& TParser::GetFailure() const { return failure_ ? *failure_ : noToken; }

void TParser::Reset() {
    Recycle(queue_);
    consumed_ = 0;
    ResetInput();
}

TToken& TParser::AppendToken(const TToken& token) { return AppendCopy(queue_, token); }

TToken& TParser::AppendMadeUp(TTokenList& list, int code) {
    TToken& token = AppendCopy(list, noToken);
    token.code = code;
    return token;
}

void TParser::AppendLiteral(TTokenList& list, const orx::sl::String& decodedText) {
    TToken& literal = AppendMadeUp(list, tokenLiteral);
    literal.flags = flagDecoded;
    literal.text = decodedText;
}

void TParser::DropEndToken(TTokenList& list) {
    if (!list.IsEmpty() && list.GetTail()->value.code == tokenEnd) spare_.TakeAsHead(list, list.GetTail());
}

}
