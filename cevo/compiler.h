#pragma once
// The C front end. It reads its own preprocessed tokens once, by recursive descent, and keeps no syntax tree: each rule
// makes its types, variables and three-address code in a module of the module model, which also checks the operands and
// folds the constants. A function is lowered to P-code as soon as its body ends.
//
// The public steps give false and leave the thread's last error. Inside, an error is thrown as a CompileError.

#include "cevo/errors.h"
#include "cevo/grammar/records.h"
#include "cevo/options.h"
#include "common/c/tokens.h"
#include "common/kpp/preprocessor.h"

#include <unordered_set>

namespace cevo {

using kpp::TSrcPos;
using kpp::TToken;

class CCompiler final : public kpp::CPreProcessor {
public:
    CCompiler();
    ~CCompiler() override;

    bool Initialize(const TCompilerOptions& options);
    bool CompileSource(std::string_view name, std::string_view text, bool isHtml);
    bool CompileFile(std::string_view path, bool isHtml);
    bool IncludeBasicHeader(std::string_view name, bool quoted);
    bool CompileIncluded(); // what Include or IncludeBasicHeader has brought
    Ref<IKvObjFile> CreateObjFile(std::string_view sourcePath, bool isHtml); // null after an error

    std::string definesText; // the command line's "#define" lines, for the BASIC headers

private:
    // One level of a rule that can contain itself.
    class Nesting {
    public:
        static constexpr size_t deepest = 1024;
        explicit Nesting(CCompiler& compiler) : depth_(compiler.nestingDepth_) { Check(++depth_); }
        ~Nesting() { --depth_; }
        static void Check(size_t depth) {
            if (depth > deepest) Raise(errorSyntax, "nesting is too deep");
        }

    private:
        size_t& depth_;
    };

    // compiler.cpp
    template <class Step> static bool Succeeds(Step step) {
        try {
            step();
            return true;
        } catch (const CompileError&) {
            return false;
        }
    }
    bool GetPos(TSrcPos& pos) override;
    bool FailAtNextToken();
    Ref<IKvModule> CreateModule();
    void FetchManagers();
    int Peek(size_t ahead = 0) { return GetToken(ahead).code; }
    bool Accept(int code);
    const TToken& Expect(int code); // and leave it
    const TToken& Take(int code);

    // back_end.cpp
    std::string TypeText(IKvType& type);
    [[noreturn]] void ReportTypeError(ECompilerError code, IKvType& target, IKvType& source);
    BSTR FileOf(const TSrcPos& pos);
    Type SimpleType(EKvType kind);
    Type StringType(uint32_t capacity);
    Value CreateValue();
    Value ValueOf(const Constant& constant);
    Value ValueOf(const Variable& variable);
    Constant IntegerConstant(int64_t number);
    Value CreateTemporary(const Type& type);
    Value CopyAs(const Type& type, const Value& value);
    Value NoValue(); // what a void function gives
    static void RequireValue(const Value& value);
    static Type TypeOf(const Value& value);
    void Move(const Value& target, const Value& source);
    void Convert(const Value& value, const Type& type);
    Value Settled(Value value);
    Block CreateBlock(std::string_view name);
    Block CurrentBlock();
    void SetCurrentBlock(const Block& block, LONG flags = 0);
    void PlaceBlock(const Block& block);    // next in the code; only jumps lead there
    void FallIntoBlock(const Block& block); // the same, and the code so far goes on there
    void Jump(const Block& block);
    void JumpIf(bool truth, const Value& condition, const Block& block);
    void EmitLineInfo();
    void EmitLineInfo(const TSrcPos& pos);
    void BeginNoEmit();
    void EndNoEmit();
    Function StdFunction(EKvStdFunc which);
    void LowerFunction(std::string_view name);
    void PrintCode(std::string_view name);
    [[noreturn]] void ReportLoweringError();

    // basic_headers.cpp
    bool Tokenize() override;
    bool ParseHeaderInclude();
    bool IncludeDirectivesOnly(std::string_view name, bool quoted);
    bool RegisterIncludeOnce(std::string_view path);
    void ImportBasicHeader(std::string_view path);
    void ParseBasicHeader(IKvModule& header, std::string_view path);
    void PushModuleMacros(IKvModule& header, size_t first);
    void RaisePlatformSize(ULONG_PTR size) { platformSize_ = std::max(platformSize_, size); }

    // object_file.cpp
    void FillHeader(IKvObjFile& file);
    void FillSections(IKvObjFile& file);
    void FillSourceInfo(IKvObjFile& file, std::string_view sourcePath);
    void AddPageFileEntry(IKvObjFile& file, std::string_view sourcePath);

    // grammar/scopes.cpp
    IKvScope& CurrentScope() { return *scopes_.back().scope; }
    bool IsGlobalScope() const { return scopes_.size() == 1; }
    TOpenScope& OpenScope();
    void CloseScope();
    Item FindItem(BSTR name, bool traverseUp);
    Type FindType(const TToken& name);
    void AddDeclaration(EKvDecl kind, IKvSrcItem& item, const TSrcPos& pos);

    // grammar/declarations.cpp
    void ParseTranslationUnit();
    bool ParseDeclaration(bool isOptional);
    TDeclSpec ParseDeclSpecifiers(bool isOptional = false);
    bool LacksSemicolon();
    Type ParseTypeSpecifier(const TDeclSpec& spec);
    Type ParseBuiltinType();
    Type ParseStringCapacity();
    bool Declare(EStorage storage, const TDeclarator& declarator);
    Item FindRedeclared(const TDeclarator& declarator, bool traverseUp);
    Item FindFilesOwn(EKvSrcItem kind, const TDeclarator& declarator);
    void CheckRedeclaration(IKvSrcItem& item, EKvSrcItem kind, EStorage storage, const TDeclarator& declarator);
    Item OwnItem(const Item& item);
    Item CreateItem(EKvSrcItem kind, EStorage storage, const TDeclarator& declarator);
    Function CreateFunction(const TDeclarator& declarator);
    void RequireComplete(IKvType& type);

    // grammar/declarators.cpp
    TDeclarator ParseDeclarator(const TDeclSpec& spec, bool allowsParentheses = true);
    void ParseDeclarator(TDeclarator& declarator, bool allowsParentheses);
    void ParsePointerPart(TDeclarator& declarator);
    void ParseDeclModifiers(TDeclarator& declarator);
    void AddBasicModifier(uint32_t& modifiers);
    void ParseCallConvModifier(TDeclarator& declarator);
    void ParseSyscallArguments(TDeclarator& declarator);
    LONG ParseIndex();
    void ParseDeclaredName(TDeclarator& declarator);
    TDerivation ParseArraySuffix(bool isFirst);
    TDerivation ParseParameterList();
    bool ParseParameter(TDerivation& list);
    Type ParseTypeName();
    bool IsTypeNameAhead(size_t ahead);

    // grammar/derived_types.cpp
    void MakeType(TDeclarator& declarator, const TDeclSpec& spec);
    Type PointerType(EKvType kind, IKvType& base);
    Type ArrayType(EKvType kind, IKvType& element, uint32_t count);
    Type FunctionType(IKvType& result, const std::vector<TParameter>& parameters, EKvCallConv convention);
    void RequireStorable(IKvType& type);
    void RequireConstructible(IKvType& type);
    uint64_t CountConstructions(IKvType& type, uint64_t limit);
    static void RequireNoReference(IKvType& type);
    void RequireBasicLayout(IKvType& type);

    // grammar/tagged_types.cpp
    Type ParseTag(EKvType kind, const char* unnamed, const char* complaint);
    Type ParseStructSpecifier(uint32_t modifiers);
    void ParseStructMembers(IKvStructType& structure, kc::StructLayout& layout);
    static void RequireNewNames(IKvStructType& structure, const TDeclarator& member);
    Ref<IKvStructMember> ParseBitField(IKvStructType& structure, kc::StructLayout& layout, const TDeclarator& member);
    Type ParseEnumSpecifier();
    int64_t ParseEnumMember(IKvEnumType& enumeration, int64_t value);
    void RequireNewConstant(const TToken& name, const Constant& value);

    // grammar/objects.cpp
    Ref<IKvObject> FindOrCreateObject(BSTR name);
    void ParseObjectDecl();
    void ParseProperty();
    Function ParseAccessor();

    // grammar/variables.cpp
    void DefineVariable(const Variable& variable, const TDeclarator& declarator, bool isStatic);
    Block GuardStaticInitializer();
    void MakeStatic(IKvVariable& variable);
    void ParseInitializer(const Variable& variable, const Type& type);
    void CheckInitializerType(IKvType& type, const Value& value);
    static uint32_t TextSizeOf(const Value& value);
    void WarnOfCut(IKvType& string, uint32_t size);

    // grammar/aggregates.cpp
    void ParseAutoSizeInitializer(const Variable& variable, IKvType& type);
    void ParseConstAggregate(TImage& image, IKvType& type, uint32_t offset);
    void ParseElement(TImage& image, IKvType& type, uint32_t offset, ECompilerError refusal);
    void AppendBlank(TImage& image, IKvType& type);
    void WriteHeaders(TImage& image, IKvType& type, uint32_t offset);
    static bool IsTextFor(IKvType& type, const Value& value);
    void InitializeWithText(const Variable& variable, IKvType& array, const Value& text);
    void MoveImage(const Variable& variable, const TImage& image);

    // grammar/functions.cpp
    void ParseFunctionBody(const Function& function, const TDeclarator& declarator, bool isStatic);
    void BeginBody(const Function& function);
    void AllocateFrame(const std::vector<TParameter>& parameters, bool isStatic);
    void ReturnAtEnd();
    void EndBody();
    void RecordCallee(IKvFunction& callee);

    // grammar/statements.cpp
    void ParseStatement();
    void ParseInOwnScope(const Block& breakTarget = {}, const Block& continueTarget = {});
    void ParseCompound();
    void ParseDeclarationOrExpression();
    void ParseExpressionStatement();
    Value ParseParenthesized();
    void LeaveBranches(const TSrcPos& condition);
    void ParseIf();
    void ParseWhile();
    void ParseDo();
    void ParseFor();
    void ParseBreak();
    void ParseContinue();
    void JumpOut(Block TOpenScope::* target, ECompilerError lack);
    void ParseReturn();
    void ParseDoevents();

    // grammar/labels.cpp
    void ParseGoto();
    void ParseLabel();
    void LeadToLabel(const TJumpPoint& arrival, const TLabel& label);
    void ConstructAndJump(std::span<const Variable> variables, const Block& target);
    std::vector<Variable> ConstructedVariables() const;
    TLabel& GetLabel(const TToken& name);
    Ref<IKvLabel> CreateLabel(std::string_view name);

    // grammar/switches.cpp
    void ParseSwitch();
    Value ParseSwitchValue();
    Ref<IKvRData> EmitDispatch(const TSwitch& record, const Value& value);
    void EmitJumpTable(const TSwitch& record, IKvRData& table, const Block& lead, const Block& end);
    TSwitch* SwitchOfCurrentScope();
    void NoteEntryPoint();
    void ParseCase();
    void ParseDefault();
    Block BeginSection(TSwitch& record, std::string_view name);

    // grammar/expressions.cpp
    Value ParseExpression();
    Value ParseAssignment();
    bool LiesInCopy(IKvCodeGenValue& value);
    void RequirePlace(IKvCodeGenValue& target);
    void Assign(const Value& target, const Value& source);
    void Update(const Value& target, EKvBinOp operation, const Value& right);
    Value ParseBinary(int lowestLevel = 1);
    void Calculate(const Value& left, EKvBinOp operation, const Value& right); // left = left * right
    void ExtendChain(const Value& chain, bool isOr, int level);
    Constant ParseConstExpression();
    int64_t ParseIntConstExpression();

    // grammar/conditionals.cpp
    Value ParseConditional();
    Value ParseDecidedBranches(bool takesFirst);
    Value ParseBranches(const Value& condition);
    Type BranchType(const Value& branch);

    // grammar/operands.cpp
    Value ParseCastExpression();
    Value ParseUnary();
    Value ParsePlus();
    Value NoVariable(const Value& value);
    Value ParseUnaryOperator(EKvUnOp operation);
    Value ParseSizeof();
    void Step(const Value& value, int token);
    Value ParsePostfix();
    void ParseSubscriptSuffix(const Value& value);
    void ParseMemberSuffix(const Value& value);
    bool IsPassed(IKvCodeGenValue& value, EKvType kind) const;
    bool GivesPartsOfCopy(IKvCodeGenValue& value);
    void NotePartOfCopy(IKvCodeGenValue& part);
    Value ParseStepSuffix(const Value& value);
    Value ParsePrimary();
    Value ParseName();
    void NoteUse(const Value& value, std::string_view name);
    Constant ParseInteger();
    Constant ParseStringSequence(bool isUnsigned = false);

    // grammar/calls.cpp
    Value ParseCallSuffix(const Value& callee);
    std::vector<Value> ParseArguments(IKvFunction& function);
    bool LacksRoom(IKvType& parameter, IKvCodeGenValue& text);
    std::vector<TPassedCopy> PassCopies(IKvFunction& function, std::vector<Value>& arguments);
    bool IsChangedAsCopy(IKvType& parameter, const Value& argument);
    void BringBack(const TPassedCopy& passed);

    // grammar/pages.cpp
    void CompilePage(std::string_view path);
    Function BeginHtmlPage(std::string_view path);
    void ParseHtmlPage();
    void ParseHtmlText();
    void EndPageCode(bool isLast);
    void EmitGotoHtml(bool isLast);
    void MarkPageCodeStart();
    ULONG_PTR LastTacOf(IKvBasicBlock& block) { return com::get(block, &IKvBasicBlock::get_LastTac); }

    TCompilerOptions options_;
    Ref<IClassFactory> moduleFactory_;
    Ref<IKvLangFormatter> formatter_;
    Ref<IKvModule> module_;
    std::vector<Ref<IKvModule>> basicHeaders_;
    Ref<IKvCodeGenMgr> generator_;
    Ref<IKvDeclMgr> decls_;
    Ref<IKvMoveMgr> moves_;
    Ref<IKvOperatorMgr> operators_;
    Ref<IKvTypeMgr> types_;
    Ref<IKvConstMgr> constants_;
    Ref<IKvVariableMgr> variables_;
    Ref<IKvFunctionMgr> functions_;
    Ref<IKvScopeMgr> scopeMgr_;
    Ref<IKvFileMgr> files_;

    ULONG_PTR platformSize_ = 0; // the largest frame of a system call
    ULONG_PTR localSize_ = 0;    // and of a function

    std::vector<TOpenScope> scopes_;  // the global one first
    std::vector<IKvType*> openTypes_; // whose bodies are being read
    size_t nestingDepth_ = 0;
    int noEmitDepth_ = 0;
    bool marksLines_ = true;
    bool hasOwnLine_ = false;        // the last block's closing brace
    bool isInAngleBrackets_ = false; // ">" is no operator
    Variable partOfCopy_;            // the last member or element of one
    orx::sl::String file_;           // of the last position that the model was told
    Bstr fileName_;

    // The body that is being read.
    Function function_;
    std::unordered_set<IKvFunction*> callees_;
    std::unordered_set<IKvVariable*> passedElements_; // of arrays that were passed by reference
    orx::sl::HashTable<orx::sl::String, TLabel> labels_;

    // A page: its text so far, and where the code behind that text begins.
    std::string pageText_;
    Block textBlock_;
    ULONG_PTR textPosition_ = 0;
    int markerCount_ = 0;
};

}
