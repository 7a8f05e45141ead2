#pragma once
// What a file declares: its types, procedures, objects and variables, and the scopes that make names mean something.
// The object file's tables are written from this.

#include "bevo/object/lines.h"
#include "bevo/parser/symbols.h"
#include "bevo/pool.h"
#include "bevo/source/names.h"
#include "system/text.h"

#include <deque>
#include <memory>
#include <set>
#include <string>
#include <vector>

class Program {
public:
    // Scopes of statements and procedures are named by their keyword.
    static constexpr int globalScope = 1;
    Scope& OpenScope(int kind, ADDRESS* exit, const Scope::Anchor& begin);
    void CloseScope(const Scope::Anchor& end);
    bool isGlobal() const { return openScopes.size() == 1; }
    Scope& scope() const { return *openScopes.back(); }

    // The innermost declaration of the name, or null.
    static Symbol* FindSymbol(const Name& name) { return name.symbol; }
    // The name in the innermost scope only.
    Symbol* findInScope(const Name& name) const {
        return name.symbol && name.symbol->scope == &scope() ? name.symbol : nullptr;
    }
    Symbol& declare(Name& name, Symbol::Kind kind); // hides outer ones until the scope closes
    void declareAgain(const Symbol& symbol);        // of a scope that has closed
    void declareValue(Name& name, const OperandRef& value);

    TypeTable types;
    StorageArea globals{false}, locals{true};
    Pool<Variable> variables;
    Pool<Scope> scopes;
    std::vector<Scope*> openScopes; // the innermost last
    std::vector<std::unique_ptr<NORMAL_FUNCTION>> functions;
    std::deque<SYSCALL> syscalls;
    std::deque<Property> properties;
    std::deque<PlatformObject> objects;
    NORMAL_FUNCTION* current = nullptr; // whose body is being compiled
    bool hasGlobalReference = false;    // by which any procedure may see another one's variables

    LineTable lines;
    using Names = std::set<std::string, text::NameOrder>;
    Names includedFiles, libraries;
    uint32_t platformAllocSize = 0; // of the largest argument area of a system call

private:
    Pool<Symbol> symbols_;
    Symbol* unusedSymbols_ = nullptr; // of closed scopes
};
