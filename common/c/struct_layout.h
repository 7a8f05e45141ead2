#pragma once
// Where the members of a structure or union lie. The compiler and the language service must give the same numbers.
//
//   StructLayout layout(types, structure);
//   layout.AddMember(name, type, packing);   layout.AddBitField(name, type, 3, packing);   layout.Complete(packing);
//
// `packing` is the preprocessor's at that place of the source. A failure of the model is thrown.

#include "interfaces/modra.h"

namespace kc {

constexpr int defaultPacking = 1;
constexpr uint32_t basicHeaderSize = 2; // stands before the members of BASIC's structures and arrays

enum class BitFieldFault { none, notInteger, typeTooLarge, tooManyBits, noBits };
BitFieldFault CheckBitField(IKvType& type, int64_t width);

class StructLayout {
public:
    StructLayout(IKvTypeMgr& types, IKvStructType& structure); // which has no members yet

    // Gives no member for a structure or union without a name: that brings its own.
    Ref<IKvStructMember> AddMember(BSTR name, IKvType& type, int packing);
    Ref<IKvStructMember> AddBitField(BSTR name, IKvType& type, uint32_t width, int packing); // one without a fault
    void Complete(int packing);

private:
    ULONG_PTR NextOffset(IKvType& type, int packing) const;
    ULONG_PTR AlignedSize(IKvType& type, int packing) const;
    Ref<IKvStructMember> Place(BSTR name, IKvType& type, ULONG_PTR offset);
    bool FitsInUnit(IKvType& type, uint32_t width) const;

    IKvTypeMgr& types_;
    IKvStructType& structure_;
    const EKvType kind_;

    // The integer that the last bit field lies in. Later ones join it, even behind other members.
    Ref<IKvType> unitType_;
    ULONG_PTR unitOffset_ = 0;
    uint32_t nextBit_ = 0;
};

}
