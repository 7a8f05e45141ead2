#include "modra/codegen/moves/move_rules.h"

#include "modra/types/derived_types.h"

namespace modra {

namespace {

CKvTypeRoot& pointee(CKvTypeRoot& pointer) { return pointer.as<CKvPointerType>()->base; }
CKvTypeRoot& element(CKvTypeRoot& array) { return array.as<CKvArrayType>()->base; }

EKvCanMove implicitIf(bool isSafe) { return isSafe ? EKvCanMove_Implicit : EKvCanMove_Explicit; }

bool pointAlike(CKvTypeRoot& target, const CKvTypeRoot& source) {
    if (target.kind == EKvType_Void || source.kind == EKvType_Void) return true;
    if (target.kind == EKvType_String && source.kind == EKvType_String) return true;
    // enum Colour* p = &colour; the address is one of the base type.
    return target.compare(source) == 0 || target.modify(EKvModifyType_EnumToInt).compare(source) == 0;
}

// unsigned char bytes[4] = "abc";
bool takesElements(const CKvTypeRoot& target, const CKvTypeRoot& source) {
    return target.compare(source) == 0 || (target.kind == EKvType_UInt8 && source.kind == EKvType_Int8);
}

// void clear(int (&first)[4]); int all[8]; clear(all);
bool beginsWith(CKvTypeRoot& array, CKvTypeRoot& shorter) {
    return array.size >= shorter.size && takesElements(element(shorter), element(array));
}

}

Sort sortOf(const CKvTypeRoot& type) {
    switch (type.kind) {
    case EKvType_Float: return Sort::real;
    case EKvType_String: return Sort::string;
    case EKvType_Pointer: return Sort::pointer;
    case EKvType_Array: return Sort::array;
    case EKvType_Struct:
    case EKvType_Union: return Sort::structure;
    default: return type.isInteger() ? Sort::integer : Sort::other;
    }
}

EKvCanMove canMove(CKvTypeRoot& target, CKvTypeRoot& source) {
    using enum Sort;
    CKvTypeRoot &to = target.modify(EKvModifyType_Move), &from = source.modify(EKvModifyType_Move);
    switch (pairOf(from, to)) {
    case pairOf(integer, integer):
    case pairOf(integer, real):
    case pairOf(integer, string):
    case pairOf(real, integer):
    case pairOf(real, string):
    case pairOf(string, integer):
    case pairOf(string, real):
    case pairOf(string, string):
    case pairOf(string, array):
    case pairOf(string, structure):
    case pairOf(array, string):
    case pairOf(structure, string): return EKvCanMove_Implicit;
    case pairOf(integer, pointer): return EKvCanMove_OnlyIfNull;
    case pairOf(pointer, integer): return EKvCanMove_Explicit;
    case pairOf(pointer, pointer): return implicitIf(pointAlike(pointee(to), pointee(from)));
    case pairOf(string, pointer): return implicitIf(to.isCharPointer() || pointee(to).kind == EKvType_UInt8);
    case pairOf(array, pointer): return implicitIf(pointee(to).compare(element(from)) == 0);
    case pairOf(array, array): return takesElements(element(to), element(from)) ? EKvCanMove_Implicit : EKvCanMove_None;
    default: return to.compare(from) == 0 ? EKvCanMove_Implicit : EKvCanMove_None;
    }
}

EKvCanMoveRef canMoveRef(CKvTypeRoot& target, CKvTypeRoot& source) {
    using enum Sort;
    CKvTypeRoot &to = target.modify(EKvModifyType_MoveRef), &from = source.modify(EKvModifyType_MoveRef);
    switch (pairOf(from, to)) {
    case pairOf(integer, integer):
        if (to.size == from.size) return EKvCanMoveRef_Implicit;
        return to.size < from.size ? EKvCanMoveRef_OnlyIfConst : EKvCanMoveRef_None;
    case pairOf(string, string): return EKvCanMoveRef_Implicit;
    case pairOf(array, array): return beginsWith(from, to) ? EKvCanMoveRef_Implicit : EKvCanMoveRef_None;
    default: return to.kind == EKvType_Void || to.compare(from) == 0 ? EKvCanMoveRef_Implicit : EKvCanMoveRef_None;
    }
}

}
