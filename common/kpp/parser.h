#pragma once
// The token queue that scanner, macro processor and preprocessor have in common: a grammar reads them all alike.

#include "common/kpp/errors.h"

#include <memory>

namespace kpp {

enum ESkipMode { skipComments, keepComments, skipNothing };

using TTokenNameCallback = orx::sl::String (*)(int code);

class TParser {
public:
    explicit TParser(TTokenNameCallback tokenName = nullptr) : tokenName_(tokenName), spare_(ownSpare_) {}
    // A parser that works for another one has that one's token names and spare tokens, and must not outlive it.
    explicit TParser(const TParser* owner) : tokenName_(owner->tokenName_), spare_(owner->spare_) {}
    virtual ~TParser();
    TParser(const TParser&) = delete;
    TParser& operator=(const TParser&) = delete;

    // The token so many places ahead, or the end or failure that comes before it. The reference is good until the token
    // behind it has been consumed too, or a text is pushed; copy a token to keep it.
    const TToken& GetToken(size_t ahead = 0, ESkipMode mode = skipComments) {
        if (!ahead && !queue_.IsEmpty() && !IsComment(Head().code)) return Head();
        return Search(ahead, mode);
    }
    void NextToken(ESkipMode mode = skipComments); // the end and a failure are never consumed
    const TToken& GetCurrentToken() const;         // the one that was consumed last
    size_t GetConsumedCount() const { return consumed_; }
    TSrcPos GetTokenPos() { return GetToken().pos; }
    orx::sl::String GetTokenName(int code) const;

    // The next token, not consumed; null with "expected ';' before 'while'" when it is another.
    const TToken* ExpectToken(int code);
    bool ReportExpectedError(int expected, const TToken* found = nullptr);

    // Gives the last error the token's position, and returns false. At a failure, its own error is the last one again:
    // that says more than what the grammar missed.
    bool Fail(const TToken& at);
    template <class... Arguments>
    bool Fail(const TToken& at, EPpError code, const char* format = "", const Arguments&... arguments) {
        SetPpError(code, format, arguments...);
        return Fail(at);
    }
    // What failed last, as a token: it has the place for a mark, and the message without a position as its text.
    const TToken& GetFailure() const;

    void Reset(); // no tokens and no input
    TToken& AppendToken(const TToken& token = {});

    virtual bool GetPos(TSrcPos& pos) = 0; // where it reads; false without input

protected:
    // Appends any number of tokens to the queue. After false, the queue ends with a failure.
    virtual bool Tokenize() = 0;
    virtual void ResetInput() {}
    virtual void OnToken(const TToken&) {} // sees each token that enters the queue of a scanner or a preprocessor

    // Tokens are moved from list to list and used again, which spares the allocator and the strings' counters.
    TToken& AppendSpare(TTokenList& list) { // with what its last use left in it
        return spare_.IsEmpty() ? AppendClearedToken(list) : MoveToken(spare_, list);
    }
    TToken& AppendCopy(TTokenList& list, const TToken& token) { return AppendSpare(list) = token; }
    TToken& AppendMadeUp(TTokenList& list, int code);
    void AppendLiteral(TTokenList& list, const orx::sl::String& decodedText);
    static TToken& MoveToken(TTokenList& from, TTokenList& to) { // the first, which must be there
        TTokenList::Node* node = from.GetHead();
        to.TakeAsTail(from, node);
        return node->value;
    }
    static TToken& MoveToken(TParser& from, TTokenList& to) { return MoveToken(from.queue_, to); }
    void Recycle(TTokenList& list) { spare_.InsertListHead(list); }
    void RecycleFirst(TTokenList& list) { spare_.TakeAsHead(list, list.GetHead()); }
    void DropEndToken(TTokenList& list);
    bool IsTokenizing() const { return tokenizing_; }

    TTokenList queue_;

private:
    TToken& Head() { return queue_.GetHead()->value; }
    const TToken& Search(size_t ahead, ESkipMode mode);
    void Fill();
    void AppendFailure();

    TTokenNameCallback tokenName_;
    TTokenList ownSpare_;
    TTokenList& spare_;
    TTokenList current_; // one token, or none yet
    std::unique_ptr<TToken> failure_;
    size_t consumed_ = 0;
    bool tokenizing_ = false;
    bool failed_ = false; // since Tokenize was called
};

}
