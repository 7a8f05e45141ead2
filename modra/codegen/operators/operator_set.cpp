#include "modra/codegen/operators/operator_set.h"

#include "modra/codegen/moves/move_rules.h"
#include "modra/module/module.h"

namespace modra {

using enum Sort;

static void checkOperation(LONG kind, LONG count) {
    if (kind < 0 || kind >= count) throw com::ComError(E_INVALIDARG);
}

// clang-format off
OperatorSet::Integers::Integers(Owner& owner, Width width)
    : unary{{owner, EKvUnOp_Minus, width}, {owner, EKvUnOp_Not, width}},
      binary{{owner, EKvBinOp_Add, width}, {owner, EKvBinOp_Sub, width}, {owner, EKvBinOp_Mul, width},
             {owner, EKvBinOp_Div, width}, {owner, EKvBinOp_Mod, width},
             {owner, EKvBinOp_Shl, width}, {owner, EKvBinOp_Shr, width},
             {owner, EKvBinOp_And, width}, {owner, EKvBinOp_Xor, width}, {owner, EKvBinOp_Or, width}},
      signedDivisions{{owner, EKvBinOp_Div, width, true}, {owner, EKvBinOp_Mod, width, true}},
      comparisons{{owner, EKvRelOp_Eq, width}, {owner, EKvRelOp_Ne, width},
                  {owner, EKvRelOp_Lt, width}, {owner, EKvRelOp_Le, width},
                  {owner, EKvRelOp_Gt, width}, {owner, EKvRelOp_Ge, width}},
      signedOrderings{{owner, EKvRelOp_Lt, width, true}, {owner, EKvRelOp_Le, width, true},
                      {owner, EKvRelOp_Gt, width, true}, {owner, EKvRelOp_Ge, width, true}} {}

OperatorSet::OperatorSet(Owner& owner)
    : module_(*owner.module()), i16_(owner, Width::i16), i32_(owner, Width::i32), floatMinus_(owner),
      floatBinary_{{owner, EKvBinOp_Add}, {owner, EKvBinOp_Sub}, {owner, EKvBinOp_Mul}, {owner, EKvBinOp_Div}},
      floatComparisons_{{owner, EKvRelOp_Eq}, {owner, EKvRelOp_Ne}, {owner, EKvRelOp_Lt},
                        {owner, EKvRelOp_Le}, {owner, EKvRelOp_Gt}, {owner, EKvRelOp_Ge}},
      join_(owner),
      stringComparisons_{{owner, EKvRelOp_Eq}, {owner, EKvRelOp_Ne}, {owner, EKvRelOp_Lt},
                         {owner, EKvRelOp_Le}, {owner, EKvRelOp_Gt}, {owner, EKvRelOp_Ge}},
      address_(owner), indirection_(owner), forward_(owner), backward_(owner), distance_(owner),
      arrayIndex_(owner), pointerIndex_(owner), stringIndex_(owner) {}
// clang-format on

BinaryOperator& OperatorSet::Integers::select(EKvBinOp kind, bool isSigned) {
    const bool divides = kind == EKvBinOp_Div || kind == EKvBinOp_Mod;
    return divides && isSigned ? signedDivisions[kind - EKvBinOp_Div] : binary[kind];
}

RelationalOperator& OperatorSet::Integers::select(EKvRelOp kind, bool isSigned) {
    return kind >= EKvRelOp_Lt && isSigned ? signedOrderings[kind - EKvRelOp_Lt] : comparisons[kind];
}

UnaryOperator* OperatorSet::select(EKvUnOp kind, const CKvTypeRoot& operand) {
    checkOperation(kind, EKvUnOp__Count);
    switch (kind) {
    case EKvUnOp_Minus:
        if (operand.kind == EKvType_Float) return &floatMinus_;
        [[fallthrough]];
    case EKvUnOp_Not: return operand.isInteger() ? &integersOf(operand.size).unary[kind] : nullptr;
    case EKvUnOp_Addr: return operand.kind != EKvType_Void ? &address_ : nullptr;
    case EKvUnOp_Indir: return operand.kind == EKvType_Pointer ? &indirection_ : nullptr;
    default: return nullptr;
    }
}

BinaryOperator* OperatorSet::indexing(const CKvTypeRoot& indexed) {
    switch (indexed.kind) {
    case EKvType_Array:
    case EKvType_ArrayB: return &arrayIndex_;
    case EKvType_Pointer: return &pointerIndex_;
    case EKvType_String: return &stringIndex_;
    default: return nullptr;
    }
}

BinaryOperator* OperatorSet::select(EKvBinOp kind, const CKvTypeRoot& left, const CKvTypeRoot& right) {
    checkOperation(kind, EKvBinOp__Count);
    if (kind == EKvBinOp_Idx) return right.isInteger() ? indexing(left) : nullptr;
    switch (pairOf(left, right)) {
    case pairOf(integer, integer):
        return &integersOf(std::max(left.size, right.size)).select(kind, isSignedPair(left, right));
    case pairOf(integer, real):
    case pairOf(real, integer):
    case pairOf(real, real): return kind <= EKvBinOp_Div ? &floatBinary_[kind] : nullptr;
    case pairOf(string, string):
    case pairOf(string, array):
    case pairOf(array, string):
    case pairOf(array, array): return kind == EKvBinOp_Add ? &join_ : nullptr;
    case pairOf(pointer, integer):
    case pairOf(array, integer):
        if (kind == EKvBinOp_Sub) return &backward_;
        [[fallthrough]];
    case pairOf(integer, pointer):
    case pairOf(integer, array): return kind == EKvBinOp_Add ? &forward_ : nullptr;
    case pairOf(pointer, pointer): return kind == EKvBinOp_Sub ? &distance_ : nullptr;
    default: return nullptr;
    }
}

RelationalOperator* OperatorSet::select(EKvRelOp kind, const CKvTypeRoot& left, const CKvTypeRoot& right) {
    checkOperation(kind, EKvRelOp__Count);
    switch (pairOf(left, right)) {
    case pairOf(integer, integer):
        return &integersOf(std::max(left.size, right.size)).select(kind, isSignedPair(left, right));
    case pairOf(integer, real):
    case pairOf(real, integer):
    case pairOf(real, real): return &floatComparisons_[kind];
    case pairOf(string, string):
    case pairOf(string, array):
    case pairOf(array, string): return &stringComparisons_[kind];
    case pairOf(integer, pointer):
    case pairOf(pointer, integer):
        if (kind != EKvRelOp_Eq && kind != EKvRelOp_Ne) return nullptr;
        [[fallthrough]];
    case pairOf(pointer, pointer): return &integersOf(module_.dataAddressSize).comparisons[kind];
    default: return nullptr;
    }
}

}
