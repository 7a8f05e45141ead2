#pragma once
// The parser: it walks a text once, enters what is declared there into the module, and on its way answers the
// editor's question at the marker. It makes no code.
//
// Half-typed text is its normal input. A rule that gives false has left the token that it can't use, and its caller
// decides how much is skipped; every loop consumes a token or ends. Only failures of the module are thrown.

#include "basko/parser/constant.h"
#include "basko/parser/model.h"
#include "basko/source/preprocessor.h"
#include "common/kpp/face/parser_impl.h"

#include <unordered_set>

namespace kb {

// A name that is being declared: "count", or "serial.speed" with an owner.
struct TDeclText {
    Bstr name;
    TSrcPos start;
    TSrcPos last; // of the last identifier
    int lastLength = 0;
    Ref<IKvObject> owner;
    bool isAtMarker = false;
};

// One of "a, ByRef b(4) As Byte".
struct TDeclContext {
    enum EPassing { byValue, byReference, byPointer };

    TDeclText text;
    EPassing passing = byValue;
    std::vector<uint32_t> dimensions;
    Ref<IKvType> type{};
    Ref<IKvVariable> variable{};
    std::string comment{};
};
using TDeclarators = std::vector<TDeclContext>;

// "Syscall(37, "x.kpl") lamp.level(channel As Byte) As Byte"
struct THeader {
    int keyword = tokenEnd;
    TSrcPos position;
    LONG syscall = -1, event = -1;
    std::string tdl; // the library that a system call needs
    TDeclarators arguments;
    bool hasParentheses = false;
    Ref<IKvFunctionType> type;
    Ref<IKvFunction> function; // null without a name
};

struct TOperand {
    Ref<IKvType> type{};
    Ref<IKvSrcItem> item{}; // that it names
    TMaybeConstant value{};

    bool Names(EKvSrcItem kind) const { return item && KindOf(*item) == kind; }
};

class CParser final : public com::Object<IKvParserImpl> {
public:
    HRESULT get_Language(EKvLang* language) override { return returnValue(EKvLang_Basic, language); }
    HRESULT Parse(EKvParse kind, BSTR path, const char* text, ULONG_PTR length) override;

private:
    static constexpr int maxNesting = 500; // of expressions, initialisers and blocks

    // parser.cpp: the three kinds of parse
    void ScanDelimiters(BSTR path, std::string_view text);
    void ParseText();
    void ParseModuleItems();
    void AddReparsePoint(const TToken& first);
    bool ParseModuleItem();
    void ParseAssistFallback();
    bool ParseInclude();
    void ParseLibrary();
    void AddLibrary(std::string_view name);

    // reading.cpp: the token stream, and how to get on behind what has failed
    const TToken& Peek(size_t ahead = 0) { return scanner_->GetToken(ahead); }
    int NextCode() { return Peek().code; }
    const TToken& Consume(); // stays until the next one is consumed
    bool Accept(int code);
    bool IsOnThisLine(); // the next token, with the one consumed last
    bool IsFinished() { return Peek().IsLast() || IsCancelled(); }
    bool AtEndOfSubOrFunction();
    bool AtProcedureBoundary();
    bool SkipPast(int code);
    bool SkipToEnd(int keyword);
    bool FindEndOfSubOrFunction();
    bool ParseClosingWord(int code, const TSrcPos& opener);
    bool ParseEnd(int keyword, const TSrcPos& opener);
    std::string ParseTrailingComment();

    // scopes.cpp
    void BeginScope(const TSrcPos& position);
    void EndScope();
    Ref<IKvDecl> FindDecl(IKvScope& from, BSTR name) const;
    Ref<IKvSrcItem> FindItem(BSTR name) const;
    Ref<IKvDecl> CreateDecl(EKvDecl kind, IKvSrcItem& item, IKvScope* scope, const TDeclText& name,
                            std::string_view comment);
    Ref<IKvObject> FindOrCreateObject(BSTR name);
    void Use(IKvSrcItem& item) { com::check(module->Use(&item)); }

    // Replaces the next name by C's macro, when it means nothing else here.
    bool NamesForeignMacro() {
        return scanner_->HasForeignMacros() && NextCode() == tokenIdentifier &&
               !FindItem(Bstr(Peek().text.GetView())) && scanner_->ExpandForeignMacro();
    }

    // declarations.cpp
    std::optional<TDeclText> TakeName();
    std::optional<TDeclText> ParseDeclName();
    bool ParseDeclaratorList(TDeclarators& list, TDeclContext::EPassing passing = TDeclContext::byValue);
    std::optional<TDeclContext::EPassing> ParsePassing();
    void DeclareVariables(EKvVariable kind, EKvDecl declKind, TDeclarators& list);
    bool ParseVariables(EKvVariable kind, EKvDecl declKind);
    void ParseNewValue(const TOperand& target);
    bool ParseInitializer();
    bool ParseConst();
    bool ParseDim();
    bool ParseDeclare();
    bool ParseObject();

    // types.cpp
    Ref<IKvType> SimpleType(EKvType kind) { return com::call(*typeMgr, &IKvTypeMgr::GetSimpleType, kind); }
    Ref<IKvType> StringType(size_t capacity) { return com::call(*typeMgr, &IKvTypeMgr::GetStringType, capacity); }
    Ref<IKvType> ArrayType(Ref<IKvType> element, const std::vector<uint32_t>& dimensions);
    Ref<IKvType> ParseTypeReference();
    Ref<IKvType> ParseTypeName();
    Ref<IKvType> ParseNamedType(size_t words);
    std::vector<uint32_t> ParseArrayDims();
    Ref<IKvNamedType> NewNamedType(EKvType kind, BSTR name);
    bool ParseEnum();
    bool ParseEnumMember(IKvEnumType& type, int64_t& value);
    bool ParseType();
    bool ParseStructMembers(IKvStructType& type);

    // procedures.cpp
    bool ParseSubOrFunction();
    bool ParseFunctionHeader(EKvDecl kind, THeader& header);
    bool ParseFunctionDeclaration();
    void ParseKeywordAndNumber(THeader& header);
    bool ParseArgumentList(THeader& header, bool mayLackParentheses);
    void ParseFunctionType(THeader& header);
    void DeclareFunction(EKvDecl kind, THeader& header, const TDeclText& name);
    Ref<IKvDecl> FindEarlierDecl(const TDeclText& name);
    void ReservePlatformSize(IKvFunctionType& syscall);
    bool ParseProperty();
    Ref<IKvFunction> ParseAccessor(const char16_t* name);
    void RecordCallee(IKvFunction& callee, IKvFunctionType& type);

    // statements.cpp
    int PeekOpener();
    bool IsOpen(int opener);
    bool ParseStatementBlock(bool isSingleLine = false);
    bool ParseStatements(bool isSingleLine = false);
    bool ParseStatement();
    bool ParseExpressionStatement();
    bool ParseExit();
    bool ParseIf();
    bool ParseSingleLineIf();
    bool ParseSelect();
    bool ParseCase(const TOperand& selector);
    bool ParseFor();
    bool ParseWhile();
    bool ParseDo();
    bool ParseLoopCondition();

    // expressions.cpp
    TOperand ParseExpression();
    std::optional<int64_t> ParseConstantInteger();
    bool ParseAndLevel(TOperand& operand);
    bool ParseXorLevel(TOperand& operand);
    bool ParseComparison(TOperand& operand);
    bool ParseShiftLevel(TOperand& operand);
    bool ParseAdditive(TOperand& operand);
    bool ParseMultiplicative(TOperand& operand);
    bool ParseLevel(basic::Level level, bool (CParser::*parseOperand)(TOperand&), TOperand& left);
    void Combine(basic::Operator operation, TOperand& left, const TOperand& right);
    bool ParseUnary(TOperand& operand);
    bool ParsePostfix(TOperand& operand);
    TOperand ParsePrimary();
    TOperand Placeholder() { return {SimpleType(EKvType_Int16)}; } // for whatever is unknown
    TOperand LookupIdentifier(const TToken& name);
    TOperand ParseSizeOf();
    TOperand ParseCountOf();
    void ParseCall(TOperand& operand);
    TMaybeConstant ParseCallArguments(IKvFunctionType& type, const Ref<CKvArgumentTip>& tip);
    void ParseIndexList(TOperand& operand);
    bool ParseMember(TOperand& operand, const TSrcPos& start);

    // code_assist.cpp
    void OfferQuickInfo(IKvSrcItem& item, const TDeclText& name);
    void OfferQuickInfo(IKvSrcItem& item, const TSrcPos& start, const TToken& name);
    std::optional<TSrcPos> CompletionPosition();
    void OfferTypeList();
    bool OfferExpectedType(const TOperand& operand);
    Ref<CKvArgumentTip> OfferArgumentTip(IKvFunction& function);
    bool IsNextBeforeMarker();
    bool SnippetAllowed(const TSrcPos& opener);
    void OfferSnippet(const TSrcPos& opener, std::string_view text);
    void OfferSelectSnippet(const TSrcPos& opener, const TOperand& selector);
    void OfferHeaderSnippet(EKvDecl kind, const THeader& header);
    void WithdrawSnippet(const TSrcPos& opener);
    bool IsAnswerPending() const;

    // Counts a level of something that holds itself, so that no text can use up the stack.
    class CNesting {
    public:
        explicit CNesting(int& depth) : depth_(depth) { ++depth_; }
        ~CNesting() { --depth_; }
        CNesting(const CNesting&) = delete;

    private:
        int& depth_;
    };

    std::optional<CPreProcessorLexer> scanner_; // a fresh one for each text
    struct {
        int code = tokenEnd;
        int line = -1;
        uint64_t row = 0;
    } last_; // of the token that was consumed last, comments aside

    Ref<IKvFunction> currentFunction_;
    std::unordered_set<IKvFunction*> callees_; // of the current function
    struct TBlock {
        int opener, column;
    };
    std::vector<TBlock> openBlocks_; // of the current function, outermost first
    size_t scopeLimit_ = 0;
    int expressionDepth_ = 0, initializerDepth_ = 0;
    int lastReparsePoint_ = 0;
    bool hasNoTdl_ = false; // "__notdl" has been defined
    TSrcPos snippetOpener_; // the construct that has offered the snippet
    CPayloadSizes payloadSizes_;
};

}
