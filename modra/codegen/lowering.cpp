// Instructions that become simpler instructions: moves, operators, concatenations and offsets.

#include "common/pcode/instructions.h"
#include "modra/codegen/generator.h"
#include "modra/codegen/moves/move_manager.h"
#include "modra/codegen/moves/mover.h"
#include "modra/codegen/operators/operator_manager.h"
#include "modra/codegen/tac.h"
#include "modra/codegen/temporaries.h"
#include "modra/items/constants.h"
#include "modra/items/function.h"
#include "modra/items/objects.h"
#include "modra/module/module.h"
#include "modra/types/type.h"

namespace modra {

CKvMoveTac::CKvMoveTac(Mover& mover, CKvVariable& target, const Value& source)
    : TacWithOperands(EKvTac_Move, mover.stage(), &target, source), mover_(mover) {}

void CKvMoveTac::Compile(CKvModule& module, CKvBasicBlock&) {
    module.generator.prepareForWriting(*destination_);
    mover_.generate(*destination_, operands_[0]);
}

CKvUnOpTac::CKvUnOpTac(UnaryOperator& op, CKvVariable& target, const Value& operand)
    : TacWithOperands(EKvTac_UnOp, op.stage(), &target, operand), operator_(op) {}

void CKvUnOpTac::Compile(CKvModule&, CKvBasicBlock&) { operator_.generate(*destination_, operands_[0]); }

// `1 + y` is `y + 1`.
CKvBinOpTac::CKvBinOpTac(BinaryOperator& op, CKvVariable& target, const Value& left, const Value& right)
    : TacWithOperands(EKvTac_BinOp, op.stage(), &target, left, right), operator_(op) {
    if (left.isConstant() && op.isCommutative()) std::swap(operands_[0], operands_[1]);
}

void CKvBinOpTac::Compile(CKvModule&, CKvBasicBlock&) { operator_.generate(*destination_, operands_[0], operands_[1]); }

CKvRelOpTac::CKvRelOpTac(RelationalOperator& op, const Value& left, const Value& right)
    : TacWithOperands(EKvTac_RelOp, op.stage(), nullptr, left, right), operator_(op) {}

void CKvRelOpTac::Compile(CKvModule&, CKvBasicBlock&) { operator_.generate(operands_[0], operands_[1]); }

// `x = a + b + c` copies a into x and appends b and c; `x = x + b` only appends.
void CKvStrCatTac::Compile(CKvModule& module, CKvBasicBlock& block) {
    MergeFollowing(block);
    if (operands_[0].variable() != destination_) module.moves.move(*destination_, operands_[0]);
    for (const Value& piece : std::span(operands_).subspan(1))
        module.generator.createStdCall(EKvStdFunc_strcat, nullptr, {*destination_, piece});
}

void CKvStrCatTac::MergeFollowing(CKvBasicBlock& block) {
    while (CKvTac* longer = onlyReader(EKvTac_StrCat)) {
        const std::span<const Value> morePieces = longer->operands().subspan(1);
        if (!canJoinIn(*longer->destination(), morePieces)) return;
        for (const Value& piece : morePieces)
            AddOperand(piece);
        absorb(*longer, block);
    }
    if (CKvTac* move = onlyReader(EKvTac_Move); move && canJoinIn(*move->destination())) absorb(*move, block);
}

// A system call has no address, and sees no variable but its own.
static bool runsProgram(const CKvProperty& property) { return property.getter && property.getter->address; }

// The target is written before the later pieces are read: `x = "a" + x` needs its temporary, and so does whatever may
// be x under another name, or read it in the program's own getter.
bool CKvStrCatTac::canJoinIn(CKvVariable& target, std::span<const Value> morePieces) const {
    if (isReference(target) || canMoveRef(*destination_->type, *target.type) == EKvCanMoveRef_None) return false;
    if (isTemporary(target) && !target.constructedIn) return true; // nothing can refer to it yet
    const auto mayBeTarget = [&](const Value& piece) {
        if (piece.isProperty()) return runsProgram(*piece.item->as<CKvProperty>());
        const CKvVariable* variable = piece.variable();
        return variable && (isReference(*variable) || overlap(*variable, target));
    };
    return std::ranges::none_of(std::span(operands_).subspan(1), mayBeTarget) &&
           std::ranges::none_of(morePieces, mayBeTarget);
}

void CKvOffsTac::Compile(CKvModule& module, CKvBasicBlock& block) {
    MergeFollowing(module, block);
    CKvCodeGenMgr& generator = module.generator;
    CKvVariable& base = *operands_[0].variable();
    const Value& offset = operands_[1];
    if (offset.isConstant() && toLong(offset.constant) == 0) {
        generator.createRegLoadVariable(base, EKvReg_A, addressMode(base));
    } else {
        generator.createRegLoadAddrOffs(base, offset);
        generator.createOpcode(pcode::ADD);
    }
    generator.createRegSetResult(*destination_);
}

// `p->a.b` adds one number.
void CKvOffsTac::MergeFollowing(CKvModule& module, CKvBasicBlock& block) {
    while (CKvTac* inner = onlyReader(EKvTac_Offs)) {
        Value& offset = operands_[1];
        const Value& further = inner->operands()[1];
        if (!offset.isConstant() || !further.isConstant() || !isReference(*destination_)) return;
        // Whatever their signs: in `p[-1][1UL]` the sum is negative, which is no overflow.
        const bool isLong = offset.type->size == 4 || further.type->size == 4;
        const int64_t sum = int64_t(toLong(offset.constant)) + toLong(further.constant);
        offset = module.constants.intValue(sum, isLong ? EKvIntFlag_Long : 0);
        absorb(*inner, block);
    }
}

}
