#pragma once
// The compiler. One object compiles one file or evaluates one build condition: the files are read in order, and code
// goes into the object file while they are parsed. The first error is thrown and ends the run.

#include "bevo/code/code_generator.h"
#include "bevo/code/emission.h"
#include "bevo/diagnostics.h"
#include "bevo/object/program.h"
#include "bevo/options.h"
#include "bevo/source/preprocessor.h"
#include "common/tools/included_text.h"
#include "interfaces/mofa.h"

#include <string>
#include <unordered_map>
#include <vector>

class CBasicCompiler {
public:
    explicit CBasicCompiler(const CompilerOptions& options);
    ~CBasicCompiler();

    void CompileBasicFile();
    bool EvaluateCondition();

private:
    // compile.cpp: the files in order, and what is done with the finished object file
    void CreateObjectFile();
    void ParseDefines(bool withDebug);
    void ParsePlatformHeaders();
    void WriteObjectTables();
    void SaveObjectFile();
    enum class SourceKind { included, basic, page, directivesOnly };
    void OpenMainSource(const std::string& name, SourceKind kind);
    void OpenSource(std::string_view name, SourceKind kind);
    void ParseInclude(); // Include "a.kbh" and IncludePp "a.kh", at global scope and among statements
    void ParseLibrary(); // Library "net.kpl"

    // items.cpp: what stands outside procedures
    void ParseGlobalScope(); // items up to the end of the input
    void ParseItem(const Token& first, bool isPublic);
    void ParseDeclare(); // Declare, at global scope and among statements
    void OpenScope(int kind, ADDRESS* exit = nullptr) { program.OpenScope(kind, exit, {position, CodeSize()}); }
    void CloseScope() { program.CloseScope({position, CodeSize()}); }
    void RecordLine() { program.lines.record(position, CodeSize()); } // the current position has code from here on
    uint32_t CodeSize() const { return emitter.size(MOFA_SECTION_CODE); }

    // tokens.cpp: the parser's view of the token stream. A token stays until the next one is read.
    const Token& PeekToken(size_t ahead = 0) { return preprocessor.PeekToken(ahead); }
    const Token& NextToken();           // consumes it
    const Token& ExpectToken(int kind); // error 1006 "'%s' expected"
    const Token& ExpectName();          // error 1006 "identifier expected"
    bool AcceptToken(int kind);         // consumes the next token only when it is this

    // declarations.cpp
    void ParseDim(bool isPublic); // Dim and Declare
    OperandRef declareVariable(const Token& name, DATA_TYPE* type, bool isByRef, bool isDefinition, bool isPublic);
    OperandRef findVariable(const Token& name, DATA_TYPE* type, bool isByRef, bool isDefinition);
    void bindReference(const OperandRef& variable);
    class InitialisationCode;
    void ParseInitializer(const OperandRef& target); // {1, 2, {3, 4}}
    bool hasGapsAhead(const DATA_TYPE& type, size_t& ahead);
    const Token& ExpectNewName(); // which the innermost scope doesn't know yet
    void ParseConst();
    void ParseEnum();
    void ParseStruct();
    PlatformObject& FindOrCreateObject(const Token& name);

    // type_words.cpp
    DATA_TYPE* ParseType();
    DATA_TYPE* ParseTypeWithDimensions(const std::vector<uint32_t>& outer);
    DATA_TYPE* TypeReference(const Token& name, MOFA_DATA_TYPES required = MOFA_TYPE_UNKNOWN);
    STRING_TYPE* ParseStringCapacity();
    std::vector<uint32_t> ParseDimensions(); // "(3, 4)"; empty without parentheses
    DATA_TYPE* ArrayType(DATA_TYPE* element, const std::vector<uint32_t>& dimensions);
    int64_t ParseConstantInteger();

    // procedures.cpp
    FUNCTION& ParseHeading(); // "Sub Main", "Function area(w As Word, h As Word) As Long", "Event(3) on_key"
    FUNCTION* findProcedure(const Token& name, const PlatformObject* object, int keyword, uint32_t index);
    FUNCTION& createProcedure(int keyword, std::string name, uint32_t index, std::string_view library);
    void ParseArguments(FUNCTION& procedure, bool isRedeclaration);
    void ParseArgument(FUNCTION& procedure, size_t place, bool isRedeclaration, bool isByRef);
    bool ParsePassing(bool& isByRef); // ByRef, ByVal, ByPtr; false when there is none
    void ParseResult(FUNCTION& procedure, int keyword, bool isRedeclaration);
    Variable* NewParameter(const FUNCTION& procedure, std::string_view name, DATA_TYPE* type, bool isByRef,
                           size_t place);
    void ParseDefinition(bool isPublic);
    void declareParameter(Variable& parameter, bool isPublic);
    void ParseSyscall();
    uint32_t ParseSyscallNumber(std::string_view& library);
    uint32_t ParseNumber();
    void ParseProperty();
    SYSCALL& ParseAccessor(std::string name);
    void ParseGetter(Property& property, const std::string& name);
    void ParseSetter(Property& property, const std::string& name);

    // expressions.cpp
    OperandRef ParseExpression() { return code.SettleCondition(ParseCondition()); }
    OperandRef ParseCondition(int loosest = 1); // may leave its verdict in the flags, for a jump that follows at once
    OperandRef ParseOperator(OperandRef left, int operation, int level);
    OperandRef ParseBehindConstant(const OperandRef& left, int operation, int level);
    OperandRef ParsePrefixed();
    OperandRef ParsePostfix();
    OperandRef ParsePrimary();
    OperandRef ParseName();
    OperandRef ParseCall(FUNCTION& procedure);
    OperandRef ParseSizeOf();
    OperandRef ParseCountOf();

    // statements.cpp
    void ParseStatements(bool isSingleLine = false);
    void ParseStatement(const Token& first);
    void ParseBlock(int kind, ADDRESS* exit = nullptr, bool isSingleLine = false);
    void CloseIncludedScope(const Token& include);
    void ParseIf();
    void ParseSingleLineIf(const Token& then, ADDRESS& isFalse);
    void ParseSelect();
    void ParseCaseValues(const OperandRef& selector, ADDRESS*& next, uint32_t& caseNumber);
    void ParseFor();
    bool ParseWhile(bool isBelowDo = false);
    void ParseDo();
    bool MustHaveEffect(const Token& first) const;
    void ParseAssignment();
    void ParseNewValue(const OperandRef& target); // 1, {1, 2} or Ref x
    void ParseStoredValue(const OperandRef& target);
    void ParseExit();
    void ParseDoEvents();
    ADDRESS& DefineHere(std::string_view name);

    // labels.cpp
    struct Goto {
        ADDRESS* target;
        uint32_t nextLocal; // variables from this number on are declared behind it
    };
    ADDRESS& LabelReference();
    void ParseGoto();
    void ParseLabelDefinition();
    void SetUpSkippedVariables(const Goto& jump, ADDRESS& label);

    // pages.cpp
    void ParsePage(std::string_view procedureName);
    void ParseHtmlBlock(); // text of the page
    void FinishHtml();
    bool hasPageCode() const; // that no marker leads to yet
    void EmitMarker();
    void EndPageCode(std::string_view routine, uint32_t textStart);

    template <class... Values>
    [[noreturn]] void RaiseError(int code, std::string_view format, const Values&... values) const {
        throwError(position, code, format, values...);
    }
    template <class... Values>
    [[noreturn]] void RaiseErrorAt(const Token& token, int code, std::string_view format,
                                   const Values&... values) const {
        throwError(token.position, code, format, values...);
    }

    // Keeps deeply nested source from using up the stack.
    class Nesting {
    public:
        explicit Nesting(CBasicCompiler& compiler) : depth_(compiler.nesting) {
            if (++depth_ > limit) compiler.RaiseError(1006, "nesting is too deep (%d levels max)", limit);
        }
        ~Nesting() { --depth_; }
        Nesting(const Nesting&) = delete;

    private:
        static constexpr int limit = 1500;
        int& depth_;
    };

    const CompilerOptions& options;
    const std::string replacedFile; // what the output replaces; looked for once, which takes long where there is none
    CPreProcessor preprocessor;
    bool inPlatformHeader = false;
    SourceText commandLine;                 // where errors are before anything is read: line 0
    SourcePosition position;                // of the token that began the current item or statement
    Token lastToken;                        // consumed in the current item; without a source when none was
    const SourceText* itemSource = nullptr; // where the current item outside procedures began
    int nesting = 0;
    Ref<IMofaFileBase> objectFile;

    IncludedText included;
    Emitter emitter;
    Program program;
    CodeGenerator code;
    std::unordered_map<const Name*, std::vector<Goto>> gotos; // by label, until that is defined
    uint32_t nextLocal = 1;                                   // numbers the variables of procedures
    uint32_t pageCodeStart = 0; // where the code begins that no marker of the page leads to yet
};
