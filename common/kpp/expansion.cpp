// What a use of a macro stands for. Its arguments are expanded first; then they take the places of the parameters, and
// the result is read again for macros.

#include "common/kpp/macros.h"
#include "system/host.h"
#include "system/path.h"

#include <algorithm>
#include <utility>

namespace kpp {

// One expansion; its tokens are the macro's body with the arguments put in.
class CMacroProcessor::CMacroInstance : public TParser {
public:
    CMacroInstance(CMacroProcessor& processor, const CMacro& macro, const CMacroInstance* enclosing)
        : TParser(&processor), macro(macro), enclosing(enclosing), use_(*processor.use_) {
        ++use_.depth;
    }
    ~CMacroInstance() override {
        --use_.depth;
        for (TTokenList& argument : arguments)
            Recycle(argument);
    }

    bool RepeatsEnclosing() const;
    std::string_view NameOfLoop() const;
    void AppendAsWritten(TTokenList& output);
    bool GetPos(TSrcPos& pos) override {
        pos = use_.name.pos;
        return true;
    }

    const CMacro& macro;
    const CMacroInstance* const enclosing; // the one whose tokens this use was read from, and so on outwards
    std::vector<TTokenList> arguments;

protected:
    bool Tokenize() override;

private:
    void Substitute(const TToken& token, bool stringize, TTokenList& piece);
    orx::sl::String Stringize(const TTokenList& argument);
    bool Concatenate(TToken& left, TToken& right);
    // Text counts too: "#define f(a) f(a##a)" fills any memory with few tokens.
    void CountText(size_t bytes) { use_.tokensMade += bytes / 16; }
    bool IsTooLarge() const { return use_.tokensMade > maxTokens; }

    TUse& use_;
};

static bool sameTokens(const TTokenList& a, const TTokenList& b) {
    if (a.GetCount() != b.GetCount()) return false;
    auto other = b.begin();
    for (const TToken& token : a) {
        if (token != *other) return false;
        ++other;
    }
    return true;
}

bool CMacroProcessor::CMacroInstance::RepeatsEnclosing() const {
    for (const CMacroInstance* outer = enclosing; outer; outer = outer->enclosing)
        if (&outer->macro == &macro && std::ranges::equal(outer->arguments, arguments, sameTokens)) return true;
    return false;
}

// It may be any macro that passes the limit. To blame is one whose text leads back to it, or else the one that was
// used.
std::string_view CMacroProcessor::CMacroInstance::NameOfLoop() const {
    for (const CMacroInstance* inner = this; inner; inner = inner->enclosing)
        for (const CMacroInstance* outer = inner->enclosing; outer; outer = outer->enclosing)
            if (&outer->macro == &inner->macro) return inner->macro.name.GetView();
    return use_.name.text.GetView();
}

// With "#define f(x) (n++, f(x))", the inner f is a call of the function, and stays one wherever it is read again.
void CMacroProcessor::CMacroInstance::AppendAsWritten(TTokenList& output) {
    TToken& name = AppendMadeUp(output, tokenIdentifier);
    name.text = macro.name;
    name.isExpanded = true;
    if (!macro.isFunctionLike) return;
    AppendMadeUp(output, '(');
    for (TTokenList& argument : arguments) {
        if (&argument != &arguments.front()) AppendMadeUp(output, ',');
        output.InsertListTail(argument);
    }
    AppendMadeUp(output, ')');
}

bool CMacroProcessor::CMacroInstance::Tokenize() {
    bool stringizes = false, concatenates = false;
    bool hasLeftOperand = false; // beside an empty argument, "##" joins nothing
    for (const TToken& token : macro.body) {
        if (token.code == tokenStringize) {
            stringizes = true;
        } else if (token.code == tokenConcatenate) {
            concatenates = hasLeftOperand;
        } else {
            TTokenList piece;
            Substitute(token, std::exchange(stringizes, false), piece);
            hasLeftOperand = concatenates || !piece.IsEmpty();
            if (std::exchange(concatenates, false) && !piece.IsEmpty() &&
                Concatenate(queue_.GetTail()->value, piece.GetHead()->value))
                RecycleFirst(piece);
            queue_.InsertListTail(piece);
            if (IsTooLarge()) return Fail(use_.name, errorMacroLoop, "%s", NameOfLoop());
        }
    }
    AppendSpare(queue_).code = tokenEnd;
    return true;
}

void CMacroProcessor::CMacroInstance::Substitute(const TToken& token, bool stringize, TTokenList& piece) {
    if (token.code != tokenArgument) {
        AppendCopy(piece, token);
    } else if (stringize) {
        AppendLiteral(piece, Stringize(arguments[size_t(token.integer)]));
    } else {
        for (const TToken& given : arguments[size_t(token.integer)])
            AppendCopy(piece, given);
    }
    use_.tokensMade += std::max<size_t>(piece.GetCount(), 1); // an empty argument takes time too
    for (const TToken& made : piece)                          // literals are joined later on
        if (made.code == tokenLiteral) CountText(made.text.GetLength());
}

// "p + q"
orx::sl::String CMacroProcessor::CMacroInstance::Stringize(const TTokenList& argument) {
    orx::sl::String text;
    for (TToken token : argument) {
        if (!text.IsEmpty()) text.Append(' ');
        const size_t before = text.GetLength();
        token.Decode();
        if (!token.text.IsEmpty())
            text.Append(token.text);
        else if (!token.spelling.IsEmpty())
            text.Append(token.spelling);
        else if (token.code == tokenInteger)
            text.AppendFormat("%d", token.integer);
        else if (token.code != tokenLiteral)
            text.Append(token.code < 256 ? orx::sl::FormatString("%c", token.code) : GetTokenName(token.code));
        CountText(text.GetLength() - before);
        ++use_.tokensMade;
        if (IsTooLarge()) break;
    }
    return text;
}

// Two names, or two literals; any other pair stays as it is.
bool CMacroProcessor::CMacroInstance::Concatenate(TToken& left, TToken& right) {
    if (left.code != right.code || (left.code != tokenIdentifier && left.code != tokenLiteral)) return false;
    if (left.code == tokenLiteral) {
        left.Decode();
        right.Decode();
    }
    orx::sl::String joined = left.text;
    joined.Append(right.text);
    CountText(joined.GetLength());
    left.text = joined;
    left.spelling = {};
    left.isExpanded = false;
    return true;
}

static void placeAtUse(TToken& token, const TToken& name) {
    token.pos = name.pos;
    token.row = name.row;
    token.length = name.length;
    token.flags = (token.flags & ~layoutFlags) | (name.flags & flagNested);
    token.marker = name.marker;
    token.isDelivered = name.isDelivered;
    token.isExpanded = true;
}

bool CMacroProcessor::ExpandUse(TTokenList& output, const CMacro& macro, TParser& source, bool isInCondition) {
    TTokenList name, made;
    TUse use{AppendCopy(name, source.GetToken()), isInCondition};
    TUse* const outer = std::exchange(use_, &use); // a condition among the arguments has uses of its own
    const bool succeeded = ExpandMacro(made, macro, source, nullptr);
    use_ = outer;

    if (succeeded && !made.IsEmpty()) {
        for (TToken& token : made)
            placeAtUse(token, use.name);
        made.GetHead()->value.flags |= use.name.flags & flagGapBefore;
        made.GetTail()->value.flags |= source.GetCurrentToken().flags & flagBlankAfter;
        output.InsertListTail(made);
    }
    Recycle(made);
    Recycle(name);
    return succeeded;
}

// The source's next token is the macro's name.
bool CMacroProcessor::ExpandMacro(TTokenList& output, const CMacro& macro, TParser& source,
                                  const CMacroInstance* chain) {
    source.NextToken();
    if (macro.predefined != userMacro) {
        AppendPredefined(output, macro.predefined);
        return true;
    }
    if (macro.isFunctionLike && source.GetToken().code != '(') {
        AppendCopy(output, source.GetCurrentToken()).flags &= ~layoutFlags;
        return true;
    }

    if (!macro.isReadable) {
        const orx::sl::String message =
            orx::sl::FormatString("the value of '%s' means nothing here", macro.name.GetView());
        return Fail(use_->name, errorText, "%s", message.GetView());
    }
    CMacroInstance instance(*this, macro, chain);
    if (use_->depth > maxDepth) return Fail(use_->name, errorMacroLoop, "%s", instance.NameOfLoop());
    if (macro.isFunctionLike && !CollectArguments(instance, source)) return false;
    if (instance.RepeatsEnclosing()) {
        instance.AppendAsWritten(output);
        return true;
    }
    while (instance.GetToken().code != tokenEnd)
        if (!ExpandNext(output, instance, &instance)) return false;
    return true;
}

// In a macro's text it is an ordinary name.
static bool isDefined(const TToken& token) {
    return token.code == tokenDefined || (token.code == tokenIdentifier && token.text == "defined");
}

// "defined X" or "defined(X)"
bool CMacroProcessor::EvaluateDefined(TTokenList& output, TParser& source) {
    const auto take = [&](int code) {
        if (source.GetToken().code != code) return ReportExpectedError(code, &source.GetToken());
        source.NextToken();
        return true;
    };
    source.NextToken();
    const bool isParenthesized = source.GetToken().code == '(' && take('(');
    if (!take(tokenIdentifier)) return false;
    const TToken name = source.GetCurrentToken();
    if (isParenthesized && !take(')')) return false;
    TToken& value = AppendMadeUp(output, tokenInteger);
    value.integer = IsDefined(name.text);
    value.pos = name.pos;
    value.length = name.length;
    return true;
}

// Moves one token of the source to the output, or what it stands for.
bool CMacroProcessor::ExpandNext(TTokenList& output, TParser& source, const CMacroInstance* chain) {
    const TToken& token = source.GetToken(0, skipNothing);
    if (token.code == tokenFailure) return Fail(token);
    if (use_->isInCondition && isDefined(token)) return EvaluateDefined(output, source);
    if (const CMacro* macro = MacroOf(token)) return ExpandMacro(output, *macro, source, chain);
    MoveToken(source, output).flags &= ~layoutFlags;
    return true;
}

// "(a, g(b, c), )" has three arguments, "()" none.
bool CMacroProcessor::CollectArguments(CMacroInstance& instance, TParser& source) {
    std::vector<TTokenList>& arguments = instance.arguments;
    arguments.reserve(instance.macro.parameters.size());
    source.NextToken();
    for (int nesting = 0;;) {
        const TToken& token = source.GetToken(0, skipNothing);
        const int code = token.code;
        if (code == tokenEnd) return FailWithName(errorEndInMacro, instance.macro);
        if (code == ')' && nesting == 0) break;
        if (code == directiveDefine || code == directiveUndef) return ReportExpectedError(')', &token);
        if (IsConditional(code)) {
            if (!conditionalInArguments()) return false;
        } else if (IsComment(code)) {
            source.NextToken(skipNothing);
        } else {
            if (arguments.empty()) arguments.emplace_back();
            nesting += (code == '(') - (code == ')');
            if (code == ',' && nesting == 0) {
                arguments.emplace_back();
                source.NextToken();
            } else if (!ExpandNext(arguments.back(), source, instance.enclosing)) {
                return false;
            }
        }
    }
    source.NextToken();
    return arguments.size() == instance.macro.parameters.size() || FailWithName(errorArgumentCount, instance.macro);
}

bool CMacroProcessor::FailWithName(EPpError code, const CMacro& macro) {
    return Fail(use_->name, code, "%s", macro.name.GetView());
}

static std::tm currentTime() {
    const std::time_t seconds = Host::current().time() / 1'000'000'000;
    std::tm utc{};
    gmtime_r(&seconds, &utc);
    return utc;
}

// "Dec 06 2026", in any locale
static std::string dateText(const std::tm& time) {
    constexpr std::string_view months = "JanFebMarAprMayJunJulAugSepOctNovDec";
    return text::format("%s %02d %d", months.substr(size_t(time.tm_mon) * 3, 3), time.tm_mday, time.tm_year + 1900);
}

static std::string timeText(const std::tm& time) {
    return text::format("%02d:%02d:%02d", time.tm_hour, time.tm_min, time.tm_sec);
}

void CMacroProcessor::AppendPredefined(TTokenList& output, EPredefinedMacro which) {
    const TSrcPos& pos = use_->name.pos;
    switch (which) {
    case macroFile: AppendLiteral(output, pos.file); break;
    case macroFileName: AppendLiteral(output, path::fileNameOf(pos.file)); break;
    case macroFunction: AppendLiteral(output, functionName ? functionName() : "__FUNCTION__"); break;
    case macroLine: AppendMadeUp(output, tokenInteger).integer = pos.line + 1; break;
    case macroDate: AppendLiteral(output, dateText(currentTime())); break;
    case macroTime: AppendLiteral(output, timeText(currentTime())); break;
    case userMacro: break;
    }
}

}
