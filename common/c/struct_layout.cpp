#include "common/c/struct_layout.h"

#include "common/c/typing.h"

#include "system/properties.h"

#include <algorithm>

namespace kc {

BitFieldFault CheckBitField(IKvType& type, int64_t width) {
    if (!com::get(type, &IKvType::get_IsIntegerType)) return BitFieldFault::notInteger;
    if (sizeOf(type) > 2) return BitFieldFault::typeTooLarge;
    if (width > int64_t(sizeOf(type) * 8)) return BitFieldFault::tooManyBits;
    return width < 1 ? BitFieldFault::noBits : BitFieldFault::none;
}

StructLayout::StructLayout(IKvTypeMgr& types, IKvStructType& structure)
    : types_(types), structure_(structure), kind_(com::get(structure, &IKvType::get_Type)) {
    com::check(structure.put_Size(kind_ == EKvType_StructB ? basicHeaderSize : 0));
}

Ref<IKvStructMember> StructLayout::AddMember(BSTR name, IKvType& type, int packing) {
    return Place(name, type, NextOffset(type, packing));
}

Ref<IKvStructMember> StructLayout::AddBitField(BSTR name, IKvType& type, uint32_t width, int packing) {
    if (!FitsInUnit(type, width)) {
        unitType_ = &type;
        unitOffset_ = NextOffset(type, packing);
        nextBit_ = 0;
    }
    Ref<IKvBitFieldType> field;
    com::check(types_.GetBitFieldType(&type, nextBit_, width, field.put()));
    nextBit_ += width;
    return Place(name, *field, unitOffset_);
}

void StructLayout::Complete(int packing) {
    com::check(structure_.put_Size(std::max<ULONG_PTR>(AlignedSize(structure_, packing), 1)));
    com::check(structure_.Complete());
}

ULONG_PTR StructLayout::NextOffset(IKvType& type, int packing) const {
    if (kind_ == EKvType_Union) return 0;
    return kind_ == EKvType_StructB ? sizeOf(structure_) : AlignedSize(type, packing);
}

// The size so far, rounded up for something of that type.
ULONG_PTR StructLayout::AlignedSize(IKvType& type, int packing) const {
    const ULONG_PTR step = std::clamp<ULONG_PTR>(com::get(type, &IKvType::get_AlignFactor), 1, ULONG_PTR(packing));
    return (sizeOf(structure_) + step - 1) / step * step;
}

Ref<IKvStructMember> StructLayout::Place(BSTR name, IKvType& type, ULONG_PTR offset) {
    Ref<IKvStructMember> member;
    com::check(structure_.AddMember(name, &type, offset, member.put()));
    return member;
}

bool StructLayout::FitsInUnit(IKvType& type, uint32_t width) const {
    return kind_ != EKvType_Union && unitType_ && com::get(type, &IKvType::Compare, unitType_.get()) == 0 &&
           nextBit_ + width <= sizeOf(type) * 8;
}

}
