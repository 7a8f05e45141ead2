// Labels, and the gotos to them. A string gets its capacity where it is declared. Without one it would write over its
// neighbours, so a goto that passes such a declaration makes up for it.

#include "cevo/compiler.h"

#include <algorithm>

namespace cevo {

// Both lists begin with the variables of the scopes that they share.
static std::span<const Variable> passedOver(const std::vector<Variable>& atGoto, const std::vector<Variable>& atLabel) {
    return {std::ranges::mismatch(atGoto, atLabel).in2, atLabel.end()};
}

// goto name;
void CCompiler::ParseGoto() {
    NextToken();
    TLabel& label = GetLabel(Take(kpp::tokenIdentifier));
    Take(';');
    if (label.isPlaced) return ConstructAndJump(passedOver(ConstructedVariables(), label.constructed), label.block);
    label.waiting.push_back({CreateBlock("!_goto"), ConstructedVariables()});
    Jump(label.waiting.back().block);
}

// name:
void CCompiler::ParseLabel() {
    TLabel& label = GetLabel(GetToken());
    if (std::exchange(label.isPlaced, true)) Raise(errorRedefinition, GetToken().text);
    label.constructed = ConstructedVariables();
    EmitLineInfo();
    for (const TJumpPoint& arrival : std::exchange(label.waiting, {}))
        LeadToLabel(arrival, label);
    FallIntoBlock(label.block);
    NoteEntryPoint();
    NextToken();
    NextToken();
}

// Nearly always there is nothing to do on the way, and the goto jumps straight to the label.
void CCompiler::LeadToLabel(const TJumpPoint& arrival, const TLabel& label) {
    const std::span<const Variable> passed = passedOver(arrival.constructed, label.constructed);
    if (passed.empty()) return void(check(arrival.block->put_ProxyTargetBlock(label.block.get())));
    Jump(label.block);
    PlaceBlock(arrival.block);
    ConstructAndJump(passed, label.block);
}

void CCompiler::ConstructAndJump(std::span<const Variable> variables, const Block& target) {
    for (const Variable& variable : variables)
        CheckHResult(typeOf(*variable)->ConstructVariable(variable.get(), generator_.get()));
    Jump(target);
}

// In the order of their declarations.
std::vector<Variable> CCompiler::ConstructedVariables() const {
    std::vector<Variable> all;
    for (const TOpenScope& scope : scopes_)
        all.insert(all.end(), scope.withHeaders.begin(), scope.withHeaders.end());
    return all;
}

TLabel& CCompiler::GetLabel(const TToken& name) {
    auto* entry = labels_.FindOrInsert(name.text);
    if (!entry) throw std::bad_alloc();
    if (!entry->value.block) {
        entry->value.pos = name.pos;
        entry->value.block = com::get(*CreateLabel(name.text), &IKvLabel::get_BasicBlock);
    }
    return entry->value;
}

// "!again@main": private, since two files may each have a static function of that name.
Ref<IKvLabel> CCompiler::CreateLabel(std::string_view name) {
    return com::get(*generator_, &IKvCodeGenMgr::CreateLabel, Bstr(text::format("!%s@%s", name, nameOf(*function_))));
}

}
