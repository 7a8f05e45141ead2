#pragma once
// Reads C as it is being typed: fills a module with what it understands, marks what it doesn't, and answers the
// editor's question at the marker. What the compiler takes is read without a mark, and with the compiler's numbers.
//
// A rule gives false when the text doesn't fit it, and stands at the token where it gave up. Whoever called it fails
// too, or skips to a place where it can go on. Failures of the model are thrown, and end the parse.

#include "celko/nesting.h"
#include "celko/parser/comments.h"
#include "celko/parser/declarator.h"
#include "celko/parser/operand.h"
#include "common/c/scanner.h"
#include "common/c/struct_layout.h"
#include "common/kpp/face/parser_impl.h"

#include <unordered_set>

namespace kc {

using kpp::TToken;

class CPreProcessorLexer : public kpp::CPreProcessor {
public:
    CPreProcessorLexer();
};

class CParser final : public com::Object<IKvParserImpl>, private CPreProcessorLexer {
public:
    CParser();

    HRESULT get_Language(EKvLang* language) override { return returnValue(EKvLang_C, language); }
    HRESULT Parse(EKvParse kind, BSTR path, const char* text, ULONG_PTR length) override;

private:
    struct TReparsePoint {
        LONG line;
        uint64_t macroChanges;
    };

    // parser.cpp
    void ScanDelimiters(std::string_view text);
    void ParseText();
    void ParseModule();
    bool ParseModuleItem();
    void ParsePage();
    bool HasWorkLeft();
    bool CanResumeAt(const TToken& token) const;
    std::optional<TReparsePoint> TakeReparsePoint();
    TReparsePoint ReparsePointAt(const TToken& token) const { return {token.pos.line, macros.GetChangeCount()}; }

    // tokens.cpp
    bool Tokenize() override;
    void OnToken(const TToken&) override { ++deliveredCount_; }
    void SkipLineDirective();
    int Peek(size_t ahead = 0) { return GetToken(ahead).code; }
    bool HasTokensLeft() { return !IsCancelled() && !GetToken().IsLast(); }
    void Take();
    bool Accept(int code) { return Peek() == code && (Take(), true); }
    bool Require(int code); // marks another token
    bool Expect(int code) { return Require(code) && (Take(), true); }
    void SkipTo(std::initializer_list<int> codes, int braceDepth);
    void SkipTo(std::initializer_list<int> codes) { SkipTo(codes, braceDepth_); }
    bool BeginsStatement();
    void SkipStatement(int braceDepth, size_t start = 0);
    bool LeaveParens(int parenDepth);
    bool SkipToClosingParen();

    // includes.cpp
    void ParseInclude();
    TToken PeekInDirective();
    void CompleteIncludeName(const TToken& name);
    bool IsToBeRead(int directive, const orx::sl::String& path);
    void IncludeFile(int directive, const orx::sl::String& path);
    Ref<IKvModule> ParseBasicHeader(std::string_view path, std::string_view text);

    // names.cpp
    Ref<IKvSrcItem> FindItem(const TToken& name, bool outwards = true);
    Ref<IKvSrcItem> FindFilesItem(const TToken& name) const;
    Ref<IKvSrcItem> FindForeignStatic(const TToken& name) const;
    Ref<IKvSrcItem> FindTypeItem(const TToken& name);
    TType FindCompleteType(const TType& type);
    bool IsOwn(IKvSrcItem& item) const;
    void UseNamedType(const TType& type);
    Ref<IKvDecl> CreateBareDecl(EKvDecl kind, IKvSrcItem& item, IKvScope* scope, const TToken& name);
    Ref<IKvDecl> CreateDecl(EKvDecl kind, IKvSrcItem& item, IKvScope* scope, const TToken& name,
                            Ref<IKvDecl> original = nullptr);
    void BeginScope();
    void EndScope();
    bool InScope(auto rule);
    static Bstr NameOf(const TToken& name) { return name.text.GetView(); }

    // declarations.cpp
    bool ParseExternalDeclaration();
    bool ParseInitDeclarators(const TDeclSpec& specifiers);
    bool ParseDeclSpecifiers(TDeclSpec& specifiers);
    bool ParseTypeSpecifiers(TDeclSpec& specifiers) { return ParseDeclSpecifiers(specifiers) && specifiers.type; }
    bool StandsForType(size_t ahead);
    TType ParseTypeSpecifier(bool isBasic);
    TType ParseSimpleType();
    TType ParseStringType();
    bool IsTypeStart(size_t ahead);
    Ref<IKvSrcItem> FindEarlierItem(const CDeclarator& declarator, EKvSrcItem kind, EKvDecl declKind);
    Ref<IKvDecl> Enter(EKvDecl kind, IKvSrcItem& item, const CDeclarator& declarator, Ref<IKvDecl> original = nullptr);
    bool Declare(EStorage storage, CDeclarator& declarator, bool& isFunctionDefinition);
    bool RepeatsForeignStatic(const CDeclarator& declarator);
    bool DeclareVariable(EStorage storage, const CDeclarator& declarator);
    bool DeclareFunction(EStorage storage, CDeclarator& declarator, bool isDefinition);
    Ref<IKvFunction> CreateFunction(const CDeclarator& declarator);
    Ref<IKvDecl> InheritEvent(IKvFunction& function, const CDeclarator& declarator);
    bool ParseFunctionBody(IKvFunction& function, const std::vector<TParameter>& parameters);
    void DeclareParameter(const TParameter& parameter);

    // declarators.cpp
    bool ParseTypedDeclarator(const TDeclSpec& specifiers, CDeclarator& declarator, bool isAbstract = false);
    bool ParseDeclarator(CDeclarator& declarator, bool isAbstract);
    bool ParsePointerPart(CDeclarator& declarator);
    bool ParseQualifiers(CDeclarator& declarator);
    bool ParseQualifierNumber(std::optional<LONG>& number);
    bool ParseDeclaredName(CDeclarator& declarator);
    bool ParseSuffixes(CDeclarator& declarator);
    bool ParseArraySuffix(TModifier& array, bool mayBeOpen);
    bool ParseParameterList(std::vector<TParameter>& parameters);
    TType ParseTypeName();

    // named_types.cpp
    Ref<IKvNamedType> ParseTag(EKvType kind, const TToken& keyword);
    Ref<IKvNamedType> CreateNamedType(EKvType kind, const TToken& tag);
    Ref<IKvNamedType> MentionNamedType(IKvSrcItem& item, const TToken& tag);
    TType ParseEnumSpecifier();
    bool ParseEnumerators(IKvEnumType& type);
    bool IsTaken(const TToken& name, int64_t value);
    void AddEnumerator(IKvEnumType& type, const TToken& name, int64_t value);
    TType ParseStructSpecifier(bool isBasic);
    bool ParseStructBody(IKvStructType& type);
    bool ParseStructMember(IKvStructType& type, StructLayout& layout, bool& isOver);
    void AddStructMember(IKvStructType& type, StructLayout& layout, const CDeclarator& declarator);
    void DeclareAdoptedMembers(IKvStructType& type, IKvStructType& unnamed);

    // objects.cpp
    bool ParseObjects();
    Ref<IKvObject> DeclareObject(const TToken& name, EKvDecl kind);
    bool ParseProperty();
    bool ParseAccessor(Ref<IKvFunction>& getter, Ref<IKvFunction>& setter);

    // initializers.cpp
    bool ParseInitializer(TType& type);
    bool ParseBraces(auto parseElement);
    bool ParseBracedList(TType& array);
    bool ParseAggregateInitializer(const TType& aggregate);
    void SetElementCount(TType& array, ULONG_PTR count);

    // statements.cpp
    bool ParseStatement();
    void PassStatement();
    bool ParseSubstatement();
    bool ParseDeclarationOrExpression();
    bool ParseExpressionStatement();
    bool ParseCompoundStatement(bool isSwitchBody = false);
    bool ParseBlockContents(bool isSwitchBody = false);
    bool ParseCondition(TOperand& value);
    bool ParseCondition();
    bool ParseIf();
    bool ParseDo();
    bool ParseFor();
    bool ParseForClauses();
    bool ParseSwitch();
    void BeginSwitchSection();
    bool ParseCaseLabel();
    bool ParseReturn();

    // expressions.cpp
    std::optional<int64_t> ParseConstantInteger();
    bool ParseExpression(TOperand& value);
    bool ParseAssignment(TOperand& value);
    bool ParseConditional(TOperand& value);
    bool ParseInfix(TOperand& value, int lowestPrecedence);
    bool ParseUnary(TOperand& value);
    bool ParsePrefixed(EKvUnOp operation, TOperand& value);
    bool ParseCast(TOperand& value);
    bool ParseSizeof(TOperand& value);
    bool ParsePostfix(TOperand& value);
    bool ParseIndex(TOperand& value);
    bool ParseMemberAccess(TOperand& value, const kpp::TSrcPos& start);
    Ref<IKvSrcItem> FindStructMember(const TType& type, const TToken& name);
    bool ParseCall(TOperand& value);
    bool ParseArguments(IKvFunctionType& type);
    bool ParsePrimary(TOperand& value);
    TOperand Resolve(const TToken& name);
    TOperand ParseLiterals();
    bool ParseInner(bool (CParser::*rule)(TOperand&), TOperand& value);
    TOperand ErrorZero();

    // assistance.cpp
    void OfferQuickInfo(IKvSrcItem& item, const TToken& name);
    bool OfferTypedCompletion(const TOperand& value);
    void OfferValueList(const TType& type);
    void FollowScope(const TToken& at);
    void CloseArgumentTip();
    CKvSnippet* OfferSnippet();
    void OfferSwitchSnippet(const TType& type);

    std::optional<CEvaluator> evaluator_;
    CComments comments_;
    size_t deliveredCount_ = 0;
    int braceDepth_ = 0;                               // "{" less "}" of all tokens that were taken
    int parenDepth_ = 0;                               // and "(" less ")"
    std::optional<TReparsePoint> commentReparsePoint_; // of the first comment since the last token that was taken

    // Where names are declared and sought. It is the current scope, but not a structure's: members hide nothing.
    Ref<IKvScope> nameScope_;
    std::vector<Ref<IKvModule>> basicHeaders_;

    Ref<IKvFunction> function_; // whose body this is
    std::unordered_set<IKvFunction*> callees_;
    std::optional<TOperand> switchValue_;
    bool isInStringLength_ = false; // ">" ends the expression
    bool hasErrorZero_ = false;     // a 0 stands for something that has its mark already

    CNesting expressions_, statements_, declarators_, structures_, initializers_;
};

// From the next token to the one at which the rule ends or gives up.
bool CParser::InScope(auto rule) {
    const Ref<IKvScope> outer = nameScope_;
    BeginScope();
    const bool succeeded = rule();
    EndScope();
    nameScope_ = outer;
    return succeeded;
}

}
