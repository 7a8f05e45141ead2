#include "bevo/compiler.h"

#include <ranges>

// Every use of a label is an address of its own; the linker joins those with the same name.
ADDRESS& CBasicCompiler::LabelReference() {
    const Token name = ExpectName();
    if (Program::FindSymbol(*name.name)) RaiseError(1014, "'%s' is not a label", name.text);
    return code.NewCodeAddress(name.text);
}

// Goto give_up
void CBasicCompiler::ParseGoto() {
    NextToken();
    const Name* name = PeekToken().name;
    ADDRESS& target = LabelReference();
    code.Jump(target);
    gotos[name].push_back({&target, nextLocal});
}

// give_up:
void CBasicCompiler::ParseLabelDefinition() {
    const Name* name = PeekToken().name;
    ADDRESS& label = LabelReference();
    NextToken();
    if (const auto earlier = gotos.extract(name))
        for (const Goto& jump : earlier.mapped())
            SetUpSkippedVariables(jump, label);
    emitter.DefineLabel(label);
}

// Without the header that its Dim gives it, a string or an array would reach into other variables. So a Goto that
// passes such a Dim leads to the label by way of code that makes up for it.
void CBasicCompiler::SetUpSkippedVariables(const Goto& jump, ADDRESS& label) {
    if (jump.target->tag.procedure != label.tag.procedure) return;
    OperandList skipped;
    for (const Scope* scope : program.openScopes | std::views::drop(1))
        for (const Symbol* symbol = scope->lastSymbol; symbol; symbol = symbol->previous) {
            if (!symbol->value || !symbol->value->isVariable()) continue;
            const Variable& variable = *symbol->value->variable;
            const AddressTag& tag = variable.address->tag;
            const bool isPassed = tag.kind == AddressTag::local && tag.number >= jump.nextLocal;
            if (isPassed && !variable.isByRef() && variable.type->hasHeader()) skipped.push_back(symbol->value);
        }
    if (skipped.empty()) return;

    code.Jump(label);
    jump.target->tag.name = "!skipped_dim";
    emitter.DefineLabel(*jump.target);
    for (const OperandRef& variable : skipped)
        code.InitVariable(variable);
}
