#include "modra/codegen/moves/mover.h"

#include "common/pcode/instructions.h"
#include "modra/codegen/generator.h"
#include "modra/codegen/moves/move_manager.h"
#include "modra/codegen/operators/operator_manager.h"
#include "modra/codegen/temporaries.h"
#include "modra/items/function_manager.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

namespace modra {

namespace {

// One assignment while its code is made.
struct Assignment {
    CKvModule& module;
    CKvVariable& target;
    const Value& source;
    CKvTypeRoot& to = required(target.type).modify(EKvModifyType_Move);
    CKvTypeRoot& from = required(source.type).modify(EKvModifyType_Move);
    CKvCodeGenMgr& generator = module.generator;

    void store() const { generator.createRegStoreVariable(target, valueMode(target)); }
    // target = function(source)
    void convert(EKvStdFunc function) const { generator.createStdCall(function, &target, {source}); }
    // function(target, source, count)
    void copy(EKvStdFunc function, uint32_t count) const {
        generator.createStdCall(function, nullptr, {target, source, module.constants.uintValue(count)});
    }
    void loadReadOnly(EKvStdFunc function, const Constant& data) const {
        generator.createLoadRData(function, target, module.constants.createRData(data));
    }
};

template <EKvTacStage Stage> struct CKvMoveImplT {
    static constexpr EKvTacStage stage = Stage;
};

// The load extends what is shorter, the store cuts off what is longer.
struct CKvMove_reg : CKvMoveImplT<EKvTacStage_Mid> {
    static void generate(const Assignment& move) {
        const bool needsPair = move.to.size == 4 && move.module.dataAddressSize == 2;
        move.generator.createRegLoad(move.source, needsPair ? EKvReg_AB : EKvReg_A);
        move.store();
    }
};

// An integer that a register holds, and that is 0 just when the number is.
Value signOfTruth(const Assignment& move) {
    const uint32_t width = move.module.dataAddressSize;
    const bool isFloat = move.from.kind == EKvType_Float;
    if (!isFloat && move.from.size <= width) return move.source;
    const CKvOperatorMgr& operators = move.module.operators;
    CKvTypeRoot& word = move.module.types.simple(width == 4 ? EKvType_UInt32 : EKvType_UInt16);
    Value top = operators.partOf(move.source, move.from.size - width, word);
    if (isFloat) { // -0 is 0
        const uint32_t withoutSign = width == 4 ? 0x7FFFFFFF : 0x7FFF;
        top = operators.apply(EKvBinOp_And, top, move.module.constants.uintValue(withoutSign));
    }
    if (move.from.size == width) return top;
    return operators.apply(EKvBinOp_Or, top, operators.partOf(move.source, 0, word));
}

// x | -x has its top bit set unless x is 0: no jump can be made any more.
struct CKvMove_truth : CKvMoveImplT<EKvTacStage_Hi> {
    static void generate(const Assignment& move) {
        CKvCodeGenMgr& generator = move.generator;
        generator.createRegLoad(signOfTruth(move), EKvReg_B);
        generator.createRegLoad(move.module.constants.intValue(0), EKvReg_A);
        generator.createOpcode(pcode::SUB);
        generator.createOpcode(pcode::OR);
        generator.createRegLoad(move.module.constants.uintValue(8 * move.module.dataAddressSize - 1), EKvReg_B);
        generator.createOpcode(pcode::SHR);
        move.store();
    }
};

// A short number is handed over in register B.
struct CKvMove_i_f : CKvMoveImplT<EKvTacStage_Hi> {
    static void generate(const Assignment& move) {
        if (move.from.size == 4) return move.convert(move.from.isSigned() ? EKvStdFunc_ltof : EKvStdFunc_ultof);
        move.generator.createRegLoad(move.source, EKvReg_B);
        move.generator.createStdCall(move.from.isSigned() ? EKvStdFunc_stofi : EKvStdFunc_stof, &move.target);
    }
};

struct CKvMove_f_i : CKvMoveImplT<EKvTacStage_Hi> {
    static void generate(const Assignment& move) {
        move.convert(move.to.size == 4 ? EKvStdFunc_ftol : EKvStdFunc_ftoi);
    }
};

struct CKvMove_i_str : CKvMoveImplT<EKvTacStage_Hi> {
    static void generate(const Assignment& move) {
        if (move.from.size == 4) return move.convert(move.from.isSigned() ? EKvStdFunc_lstri : EKvStdFunc_lstr);
        move.convert(move.from.isSigned() ? EKvStdFunc_stri : EKvStdFunc_str);
    }
};

struct CKvMove_str_i : CKvMoveImplT<EKvTacStage_Hi> {
    static void generate(const Assignment& move) { move.convert(move.to.size == 4 ? EKvStdFunc_lval : EKvStdFunc_val); }
};

struct CKvMove_f_str : CKvMoveImplT<EKvTacStage_Hi> {
    static void generate(const Assignment& move) { move.convert(EKvStdFunc_fstr); }
};

struct CKvMove_str_f : CKvMoveImplT<EKvTacStage_Hi> {
    static void generate(const Assignment& move) { move.convert(EKvStdFunc_fval); }
};

struct CKvMove_str : CKvMoveImplT<EKvTacStage_Hi> {
    static void generate(const Assignment& move) {
        if (move.source.isConstant()) return move.loadReadOnly(EKvStdFunc_strload, move.source.constant);
        move.generator.createStdCall(EKvStdFunc_strcpy, nullptr, {move.target, move.source});
    }
};

// The bytes of an array or structure become a string's characters, but for the zero at the end of a literal.
struct CKvMove_bin_str : CKvMoveImplT<EKvTacStage_Hi> {
    static void generate(const Assignment& move) {
        if (!move.source.isConstant())
            return move.copy(EKvStdFunc_bin2str, std::min(move.from.size, CKvStringType::longest));
        std::string_view characters = move.source.constant.bytes;
        if (move.from.isCharArray() && characters.ends_with('\0')) characters.remove_suffix(1);
        move.loadReadOnly(EKvStdFunc_strload, move.module.constants.stringValue(characters, characters.size()));
    }
};

// And back, filled up with zeros.
struct CKvMove_str_bin : CKvMoveImplT<EKvTacStage_Hi> {
    static void generate(const Assignment& move) {
        if (move.to.isHeaderInit()) ThrowError(errors::notSupported, "It's unsafe to assign strings to non-POD types");
        if (!move.source.isConstant())
            return move.copy(EKvStdFunc_str2bin, std::min(move.to.size, CKvStringType::longest));
        Constant image(move.to);
        charactersOf(move.source.constant).copy(image.bytes.data(), image.bytes.size());
        move.loadReadOnly(EKvStdFunc_load, image);
    }
};

struct CKvMove_str_ptr : CKvMoveImplT<EKvTacStage_Hi> {
    static void generate(const Assignment& move) {
        CKvOperatorMgr& operators = move.module.operators;
        const Value first = operators.partOf(move.source, headerSize, move.module.types.simple(EKvType_Int8));
        move.module.moves.move(move.target, operators.apply(EKvUnOp_Addr, first));
    }
};

struct CKvMove_arr_ptr : CKvMoveImplT<EKvTacStage_Mid> {
    static void generate(const Assignment& move) {
        CKvVariable* array = move.source.variable();
        if (!array) ThrowError(errors::notSupported, "invalid pointer assignment");
        move.generator.createRegLoadVariable(*array, EKvReg_A, addressMode(*array));
        move.store();
    }
};

// !objcpy(target, source), if the system has to tell how much there is to copy.
bool copiesPassedArray(const Assignment& move) {
    const CKvVariable* source = move.source.variable();
    if (!source || !(isPassedArray(move.target) || isPassedArray(*source))) return false;
    CKvFunction* copier = move.module.functions.platformFunction(u"!objcpy");
    if (copier) move.generator.createCall(*copier, nullptr, {move.target, move.source});
    return copier;
}

// As many bytes as the smaller side has. A register is loaded and stored by each side's own size.
struct CKvMove_memcpy : CKvMoveImplT<EKvTacStage_Hi> {
    static void generate(const Assignment& move) {
        if (copiesPassedArray(move)) return;
        const uint32_t count = std::min(move.to.size, move.from.size);
        if (move.to.size == move.from.size && (count == 1 || count == 2 || count == 4))
            CKvMove_reg::generate(move);
        else if (move.source.isConstant())
            move.loadReadOnly(EKvStdFunc_load, move.source.constant);
        else
            move.copy(EKvStdFunc_memcpy, count);
    }
};

template <class Move> class CKvMoveT final : public Mover {
public:
    explicit CKvMoveT(Owner& owner) : Mover(owner) {}

    EKvTacStage stage() const override { return Move::stage; }
    void generate(CKvVariable& target, const Value& source) const override {
        Move::generate({module(), target, source});
    }
};

}

HRESULT Mover::CodeGenMove(IKvVariable* target, IKvCodeGenValue* source) {
    return com::guard([&] { generate(required(owner().link(own(target))), required(own(source))); });
}

class MoverSet {
public:
    explicit MoverSet(Owner& owner) : owner_(owner) {}

    Mover* select(CKvTypeRoot& target, const Value& source) {
        using enum Sort;
        if (!source.isConstant() && becomesTruth(*source.type, target)) return &truth_;
        const CKvTypeRoot &to = target.modify(EKvModifyType_Move), &from = source.type->modify(EKvModifyType_Move);
        switch (pairOf(from, to)) {
        case pairOf(integer, integer):
        case pairOf(integer, pointer):
        case pairOf(pointer, integer):
        case pairOf(pointer, pointer):
        case pairOf(real, real): return &reg_;
        case pairOf(integer, real): return &integerToFloat_;
        case pairOf(real, integer): return &floatToInteger_;
        case pairOf(integer, string): return &integerToString_;
        case pairOf(string, integer): return &stringToInteger_;
        case pairOf(real, string): return &floatToString_;
        case pairOf(string, real): return &stringToFloat_;
        case pairOf(string, string): return &string_;
        case pairOf(array, string):
        case pairOf(structure, string): return &bytesToString_;
        case pairOf(string, array):
        case pairOf(string, structure): return &stringToBytes_;
        case pairOf(string, pointer): return &stringToPointer_;
        case pairOf(array, pointer): return &arrayToPointer_;
        case pairOf(array, array): return &bytes_;
        default: return to.compare(from) == 0 ? &bytes_ : nullptr;
        }
    }

private:
    Owner& owner_;
    CKvMoveT<CKvMove_reg> reg_{owner_};
    CKvMoveT<CKvMove_truth> truth_{owner_};
    CKvMoveT<CKvMove_i_f> integerToFloat_{owner_};
    CKvMoveT<CKvMove_f_i> floatToInteger_{owner_};
    CKvMoveT<CKvMove_i_str> integerToString_{owner_};
    CKvMoveT<CKvMove_str_i> stringToInteger_{owner_};
    CKvMoveT<CKvMove_f_str> floatToString_{owner_};
    CKvMoveT<CKvMove_str_f> stringToFloat_{owner_};
    CKvMoveT<CKvMove_str> string_{owner_};
    CKvMoveT<CKvMove_bin_str> bytesToString_{owner_};
    CKvMoveT<CKvMove_str_bin> stringToBytes_{owner_};
    CKvMoveT<CKvMove_str_ptr> stringToPointer_{owner_};
    CKvMoveT<CKvMove_arr_ptr> arrayToPointer_{owner_};
    CKvMoveT<CKvMove_memcpy> bytes_{owner_};
};

MoverSet& createMovers(Owner& owner) { return owner.make<MoverSet>(); }

Mover* selectMover(MoverSet& movers, CKvTypeRoot& target, const Value& source) { return movers.select(target, source); }

}
