#pragma once
// The making of values, named constants, and blocks of read-only data.

#include "modra/items/item.h"
#include "modra/items/value.h"

namespace modra {

class CKvAddress;

class CKvConstItem final : public IKvSrcItemImpl<IKvConstItem, EKvSrcItem_Const> {
public:
    // The item's type is the value's, until somebody sets another.
    CKvConstItem(Owner& owner, Text name, KeptValue& value)
        : IKvSrcItemImpl(owner, name, value.type()), value(&value) {}

    KeptValue* value;

    HRESULT get_Value(IKvValue** result) override;
    HRESULT put_Value(IKvValue* argument) override;
};
inline CKvConstItem* own(IKvConstItem* item) { return static_cast<CKvConstItem*>(item); }

class CKvRData final : public Part<IKvRData> {
public:
    CKvRData(Owner& owner, const Constant& constant, CKvAddress& address)
        : Part(owner), value(owner, constant), address(address) {}

    KeptValue value;
    CKvAddress& address;

    HRESULT get_Value(IKvValue** result) override;
    HRESULT get_Address(IKvAddress** result) override;
};
inline CKvRData* own(IKvRData* data) { return static_cast<CKvRData*>(data); }

// The first of Int8, UInt8, Int16, UInt16 and Int32 that holds the number; beyond them UInt32.
EKvType smallestKindFor(int64_t number);

class CKvConstMgr final : public Part<IKvConstMgr> {
public:
    explicit CKvConstMgr(Owner& owner);

    List<IKvConstItemList, CKvConstItem> items;
    List<IKvRDataList, CKvRData> rdata;

    Constant intValue(int32_t number) const { return intValue(number, 0); }
    Constant uintValue(uint32_t number) const { return intValue(number, EKvIntFlag_Unsigned); }
    // With EKvIntFlag_RangeCheck it may fail with "integer overflow".
    Constant intValue(int64_t number, LONG flags) const;
    Constant floatValue(float number) const;
    Constant literalValue(std::string_view characters, bool isUnsigned) const;
    // Both lengths are limited to 255. The type has room for the characters only.
    Constant stringValue(std::string_view characters, size_t maxLength) const;

    CKvConstItem& createItem(TextView name, KeptValue* value);
    CKvRData& createRData(const Constant& constant = {});

    HRESULT Clear() override;
    HRESULT get_ConstItemList(IKvConstItemList** result) override;
    HRESULT CreateConstItem(IKvSrcItem* parent, BSTR name, IKvValue* value, IKvConstItem** result) override;
    HRESULT get_RDataList(IKvRDataList** result) override;
    HRESULT CreateRData(IKvValue* value, IKvRData** result) override;
    HRESULT get_Zero(IKvValue** result) override;
    HRESULT get_One(IKvValue** result) override;
    HRESULT CreateValue(IKvType* type, const void* data, IKvValue** result) override;
    HRESULT CreateIntValue(LONG number, IKvValue** result) override;
    HRESULT CreateUIntValue(LONG number, IKvValue** result) override;
    HRESULT CreateIntValueCheckOverflow(int64_t number, IKvValue** result) override;
    HRESULT CreateUIntValueCheckOverflow(int64_t number, IKvValue** result) override;
    HRESULT CreateIntValueEx(int64_t number, LONG flags, IKvValue** result) override;
    HRESULT CreateFloatValue(float number, IKvValue** result) override;
    HRESULT CreateLiteralValue(const char* characters, ULONG_PTR length, VARIANT_BOOL isUnsigned,
                               IKvValue** result) override;
    HRESULT CreateStringValue(const char* characters, ULONG_PTR length, IKvValue** result) override;
    HRESULT CreateStringValueEx(const char* characters, ULONG_PTR length, ULONG_PTR maxLength,
                                IKvValue** result) override;

private:
    KeptValue nothing_; // of the constants that are made without a value
    KeptValue zero_;
    KeptValue one_;
};

}
