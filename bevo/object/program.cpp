#include "bevo/object/program.h"

Scope& Program::OpenScope(int kind, ADDRESS* exit, const Scope::Anchor& begin) {
    Scope& scope = scopes.emplace_back();
    scope.kind = kind;
    scope.exit = exit;
    scope.begin = begin;
    openScopes.push_back(&scope);
    return scope;
}

void Program::CloseScope(const Scope::Anchor& end) {
    Scope& closing = scope();
    closing.end = end;
    while (Symbol* symbol = closing.lastSymbol) {
        closing.lastSymbol = symbol->previous;
        symbol->name->symbol = symbol->hidden;
        symbol->value = nullptr;
        symbol->previous = std::exchange(unusedSymbols_, symbol);
    }
    openScopes.pop_back();
}

Symbol& Program::declare(Name& name, Symbol::Kind kind) {
    Symbol& symbol = unusedSymbols_ ? *unusedSymbols_ : symbols_.emplace_back();
    if (unusedSymbols_) unusedSymbols_ = unusedSymbols_->previous;
    symbol.kind = kind;
    symbol.scope = &scope();
    symbol.name = &name;
    symbol.hidden = std::exchange(name.symbol, &symbol);
    symbol.previous = std::exchange(scope().lastSymbol, &symbol);
    return symbol;
}

void Program::declareAgain(const Symbol& symbol) {
    Symbol& again = declare(*symbol.name, symbol.kind);
    again.value = symbol.value;
    if (symbol.kind == Symbol::namesObject) again.object = symbol.object;
    if (symbol.kind == Symbol::namesProcedure) again.procedure = symbol.procedure;
    if (symbol.kind == Symbol::namesType) again.type = symbol.type;
}

void Program::declareValue(Name& name, const OperandRef& value) { declare(name, Symbol::namesValue).value = value; }
