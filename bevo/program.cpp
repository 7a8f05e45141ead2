#include "bevo/program.h"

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
    for (Symbol* symbol = closing.lastSymbol; symbol; symbol = symbol->previous) {
        symbol->name->symbol = symbol->hidden;
        symbol->value = nullptr;
    }
    openScopes.pop_back();
}

Symbol& Program::declare(Name& name, Symbol::Kind kind) {
    Symbol& symbol = symbols_.emplace_back();
    symbol.kind = kind;
    symbol.scope = &scope();
    symbol.name = &name;
    symbol.hidden = std::exchange(name.symbol, &symbol);
    symbol.previous = std::exchange(scope().lastSymbol, &symbol);
    return symbol;
}

void Program::declareValue(Name& name, const OperandRef& value) { declare(name, Symbol::namesValue).value = value; }
