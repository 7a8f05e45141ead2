#pragma once
// A mover makes the code of one kind of assignment: through a register, or by a standard function. It has no state.

#include "modra/codegen/value.h"

namespace modra {

class Mover : public Part<IKvMove> {
public:
    // The pass in which its instruction is lowered.
    virtual EKvTacStage stage() const = 0;
    virtual void generate(CKvVariable& target, const Value& source) const = 0;

    HRESULT get_TacStage(EKvTacStage* result) final { return returnValue(stage(), result); }
    HRESULT CodeGenMove(IKvVariable* target, IKvCodeGenValue* source) final;

protected:
    explicit Mover(Owner& owner) : Part(owner) {}
    ~Mover() = default;
};
inline Mover* own(IKvMove* mover) { return static_cast<Mover*>(mover); }

// A module's movers.
class MoverSet;
MoverSet& createMovers(Owner& owner);
// Null where there is none.
Mover* selectMover(MoverSet& movers, CKvTypeRoot& target, const Value& source);

}
