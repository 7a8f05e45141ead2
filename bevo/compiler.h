#pragma once
// The compiler. One object compiles one file or evaluates one build condition: the files are read in order, and code
// goes into the object file while they are parsed. The first error is thrown and ends the run.

#include "bevo/diagnostics.h"
#include "bevo/lines.h"
#include "bevo/options.h"
#include "bevo/preprocessor.h"
#include "platform/com.h"
#include "platform/text.h"

#include <set>
#include <string>
#include <vector>

struct IMofaFileBase;
struct ADDRESS;
struct ARRAY_TYPE;
struct DATA_TYPE;
struct FUNCTION;
struct Scope;
struct STRING_TYPE;
struct Symbol;
struct Variable;

// "(3, 4)" after a name or a type word.
struct Dimensions {
    static constexpr size_t limit = 8;
    std::vector<uint32_t> counts; // empty without parentheses
};

class CBasicCompiler {
public:
    explicit CBasicCompiler(const CompilerOptions& options);
    ~CBasicCompiler();

    void CompileBasicFile();
    bool EvaluateCondition();

private:
    enum class Phase { none, defines, platformHeader, condition, source };

    // compile.cpp: the files in order, and what is done with the finished object file
    void CreateObjectFile();
    void ParseDefines(bool withDebug);
    void ParsePlatformHeaders();
    void RegisterPage();
    void SaveObjectFile();
    enum class SourceKind { included, basic, page, directivesOnly };
    void OpenMainSource(const std::string& name, SourceKind kind);
    void OpenSource(std::string_view name, SourceKind kind);
    void ParseInclude(); // Include "a.kbh" and IncludePp "a.kh", at global scope and among statements
    void ParseLibrary(); // Library "net.kpl"

    // What the compile sequence asks of the parser and the emitter
    void OpenGlobalScope();  // before the first input
    void ParseGlobalScope(); // items up to the end of the input
    void ParsePage(std::string_view procedureName);
    void CloseGlobalScope();
    void WriteObjectTables();
    uint32_t CodeSize(); // of the section with code: where the next instruction goes

    // tokens.cpp: the parser's view of the token stream
    Token PeekToken(size_t ahead = 0) { return preprocessor.PeekToken(ahead); }
    Token NextToken();           // consumes it
    Token ExpectToken(int kind); // error 1006 "'%s' expected"
    Token ExpectName();          // error 1006 "identifier expected"
    bool AcceptToken(int kind);  // consumes the next token only when it is this

    // support.cpp: small routines that the declarations, expressions and statements share
    Symbol* FindSymbol(const Name& name, const Scope* scope = nullptr); // without a scope: the innermost that has it
    FUNCTION* FindSyscall(std::string_view name);
    DATA_TYPE* TypeReference(const Token& name, int kind = -1);
    STRING_TYPE* StringType(uint32_t capacity);
    STRING_TYPE* ParseStringCapacity();
    DATA_TYPE* ArrayType(DATA_TYPE* element, const Dimensions& dimensions); // the element type without dimensions
    Dimensions ParseDimensions();
    static uint32_t ElementCount(const DATA_TYPE* type); // CountOf
    static uint32_t TypeSize(const DATA_TYPE* type);     // SizeOf: without the headers of strings, arrays, structures
    uint32_t AllocateVariable(Variable& variable, bool isPublic);
    void RecordLine() { lines.record(position, CodeSize()); } // the current position has code from here on
    ADDRESS* LabelReference();
    void ParseGoto();
    void ParseLabelDefinition();
    void ParseExit();
    void ParseDoEvents();

    template <class... Values>
    [[noreturn]] void RaiseError(int code, std::string_view format, const Values&... values) const {
        throwError(position, code, format, values...);
    }
    template <class... Values>
    [[noreturn]] void RaiseErrorAt(const Token& token, int code, std::string_view format,
                                   const Values&... values) const {
        throwError(token.position, code, format, values...);
    }

    const CompilerOptions& options;
    const int codeWidth = options.codeBits / 8; // bytes of a code address: 2 or 3
    const int dataWidth = options.dataBits / 8; // bytes of a data address: 2 or 4
    CPreProcessor preprocessor;
    Phase phase = Phase::none;
    SourceText commandLine;   // where errors are before anything is read: line 0
    SourcePosition position;  // of the token that began the current item or statement
    SourcePosition lastToken; // consumed in the current item; without a source when none was
    Ref<IMofaFileBase> objectFile;
    LineTable lines;
    uint32_t platformAllocSize = 0; // of the largest argument area of a syscall
    std::set<std::string, text::NameOrder> includedFiles, libraryNames;
};
