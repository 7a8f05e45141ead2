#include "common/kpp/preprocessor.h"

#include "common/orx/io/mapping.h"
#include "common/orx/io/path.h"

#include <utility>

namespace kpp {

CPreProcessor::CPreProcessor(const TScannerCallbacks& callbacks, TTokenNameCallback tokenName, bool concatenateLiterals)
    : TParser(tokenName), macros(callbacks, *this), concatenateLiterals_(concatenateLiterals) {
    macros.conditionalInArguments = [this] { return Conditional(macros.scanner) || macros.Fail(GetFailure()); };
}

bool CPreProcessor::PushSource(std::string_view name, std::string_view text, uint32_t mode) {
    return macros.PushSource(IsTokenizing() ? nullptr : &queue_, name, text, mode);
}

bool CPreProcessor::ShiftPositions(int from, int to, int column) {
    return macros.ShiftPositions(from, to, column, &queue_);
}

bool CPreProcessor::ExpandForeignMacro() {
    const TToken name = GetToken();
    const CMacro* macro = name.code == tokenIdentifier ? macros.FindMacro(name.text) : nullptr;
    if (!macro || !macro->isForeign || !macro->isReadable) return false;

    TTokenList made;
    const bool before = std::exchange(macros.usesForeignMacros, true);
    bool succeeded = macros.ExpandUse(made, *macro, *this);
    macros.usesForeignMacros = before;
    for (const TToken& token : made) // a name that is left of a macro which names itself would be replaced for ever
        succeeded = succeeded && !(token.code == tokenIdentifier && token.text == macro->name);
    if (!succeeded) {
        Recycle(made);
        AppendCopy(made, name);
    }
    queue_.InsertListHead(made);
    return succeeded;
}

void CPreProcessor::ResetInput() {
    macros.Reset();
    marker.Arm(-1, -1);
    conditionals_.clear();
}

bool CPreProcessor::Tokenize() {
    const TToken& token = PeekInput();
    switch (token.code) {
    case tokenComment:
    case tokenFiller:
        if (deliversComments) return PassToken();
        macros.NextToken(skipNothing);
        return true;
    case tokenLiteral: return concatenateLiterals_ && !token.isDelivered ? ConcatenateLiterals() : PassToken();
    case directiveIf:
    case directiveIfdef:
    case directiveIfndef:
    case directiveElif:
    case directiveElse:
    case directiveEndif: return Conditional(macros);
    case directiveDefine: return DefineDirective();
    case directiveUndef: return UndefDirective();
    case directiveInclude: return IncludeDirective();
    case directivePragma: return Pragma();
    case directiveMessage: return Message();
    case directiveError: return Fail(token, errorText, "%s", token.text.GetView());
    case tokenEnd:
        if (!conditionals_.empty() && onMissingEndif) onMissingEndif(conditionals_.back().pos);
        return PassToken();
    default: return PassToken();
    }
}

bool CPreProcessor::PassToken() {
    TToken& token = MoveToken(macros, queue_);
    Deliver(token);
    return token.code != tokenFailure;
}

void CPreProcessor::Deliver(TToken& token) {
    if (std::exchange(token.isDelivered, true) || IsComment(token.code)) return;
    marker.Classify(token);
    OnToken(token);
}

// "a" "b\n" is one literal, without escapes.
bool CPreProcessor::ConcatenateLiterals() {
    TToken& literal = MoveToken(macros, queue_);
    literal.length -= int(literal.text.GetLength());
    literal.Decode();
    if (macros.GetToken().code == tokenLiteral) {
        orx::sl::String joined = literal.text;
        for (; macros.GetToken().code == tokenLiteral; macros.NextToken()) {
            TToken next = macros.GetToken();
            next.Decode();
            joined.Append(next.text);
        }
        literal.text = joined;
    }
    literal.length += int(literal.text.GetLength());
    Deliver(literal);
    return true;
}

// A directive's next word, also when a backslash puts it on the next line.
const TToken& CPreProcessor::PeekOperand(TParser& source) {
    while (source.GetToken().code == '\\')
        source.NextToken();
    return source.GetToken();
}

const TToken* CPreProcessor::TakeOperand(TParser& source, int code) {
    const TToken& token = PeekOperand(source);
    if (token.code != code) {
        ReportExpectedError(code, &token);
        return nullptr;
    }
    source.NextToken();
    return &token;
}

// #include "name.kh" or <name.kh>
bool CPreProcessor::IncludeDirective() {
    const TToken* name = ReadIncludeName();
    return name && Include(name->text, name->code == tokenLiteral);
}

const TToken* CPreProcessor::ReadIncludeName() {
    macros.NextToken();
    includeName_ = PeekOperand(macros);
    const int code = includeName_.code == tokenIncludeLiteral ? tokenIncludeLiteral : tokenLiteral;
    return TakeOperand(macros, code) ? &includeName_ : nullptr;
}

bool CPreProcessor::Include(std::string_view name, bool quoted) {
    if (macros.scanner.GetDepth() >= maxIncludeDepth) {
        SetPpError(errorIncludeDepth, "%d", maxIncludeDepth);
        return FailInclude();
    }
    const orx::sl::String path = FindIncludeFile(name, quoted);
    return !path.IsEmpty() && (RegisterInclude(path).once || PushFile(path) || FailInclude());
}

orx::sl::String CPreProcessor::FindIncludeFile(std::string_view name, bool quoted) {
    const orx::sl::String beside = quoted ? macros.GetCurrentFilePath() : "";
    const orx::sl::String path = orx::io::SearchFile(name, beside, &includeDirectories, true);
    if (path.IsEmpty()) {
        SetPpError(errorIncludeNotFound, "%s", name);
        FailInclude();
    }
    return path;
}

TIncludeEntry& CPreProcessor::RegisterInclude(std::string_view path) {
    TIncludeTable::Entry* entry = includes.FindOrInsert(path);
    if (!entry) throw std::bad_alloc();
    entry->value.path = entry->key;
    return entry->value;
}

bool CPreProcessor::PushFile(std::string_view path) {
    if (macros.scanner.IsOpen(path)) {
        SetPpError(errorText, "%s", orx::sl::FormatString("file '%s' includes itself", path).GetView());
        return false;
    }
    orx::io::MappedFile file;
    if (!file.Open(path)) return false;
    included_.add(file.GetView().size());
    if (included_.isEndless()) {
        SetPpError(errorText, "%s", IncludedText::complaint);
        return false;
    }
    return PushSource(path, file.GetView());
}

bool CPreProcessor::FailInclude() { return IsTokenizing() && Fail(includeName_); }

bool CPreProcessor::Pragma() {
    macros.NextToken();
    const TToken& word = PeekOperand(macros);
    switch (word.code) {
    case pragmaOnce: return PragmaOnce();
    case pragmaPack: return PragmaPack();
    case pragmaMessage: return Message();
    default: return Fail(word, errorUnknownPragma);
    }
}

// A text that nobody has included is not marked.
bool CPreProcessor::PragmaOnce() {
    if (TIncludeTable::Entry* entry = includes.Find(macros.GetToken().pos.file)) entry->value.once = true;
    macros.NextToken();
    return true;
}

// pack(2)
bool CPreProcessor::PragmaPack() {
    macros.NextToken();
    if (!TakeOperand(macros, '(')) return false;
    const TToken* value = TakeOperand(macros, tokenInteger);
    if (!value) return false;
    if (value->integer != 1 && value->integer != 2 && value->integer != 4)
        return Fail(*value, errorAlignment, "%d", value->integer);
    packing = value->integer;
    return TakeOperand(macros, ')');
}

// message("a" "b"), also without the parentheses
bool CPreProcessor::Message() {
    macros.NextToken();
    const bool parenthesized = PeekOperand(macros).code == '(';
    if (parenthesized) macros.NextToken();
    const TSrcPos pos = PeekOperand(macros).pos;
    std::string message;
    do {
        const TToken* literal = TakeOperand(macros, tokenLiteral);
        if (!literal) return false;
        message += literal->text;
    } while (PeekOperand(macros).code == tokenLiteral);
    text::print("%s(%d): message: %s\n", pos.file.GetView(), pos.line + 1, message);
    return !parenthesized || TakeOperand(macros, ')');
}

}
