#include "modra/items/constants.h"

#include "common/model/value.h"
#include "modra/items/addresses.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

#include <utility>

namespace modra {

constexpr size_t longestString = 255;

HRESULT CKvConstItem::get_Value(IKvValue** result) { return give(value, result); }

// The old value stays as it is: other constants may share it.
HRESULT CKvConstItem::put_Value(IKvValue* argument) {
    return com::guard([&] { value = argument == value ? value : keep(owner(), argument); });
}

HRESULT CKvRData::get_Value(IKvValue** result) { return give(&value, result); }
HRESULT CKvRData::get_Address(IKvAddress** result) { return give(&address, result); }

EKvType smallestKindFor(int64_t number) {
    if (std::in_range<int8_t>(number)) return EKvType_Int8;
    if (std::in_range<uint8_t>(number)) return EKvType_UInt8;
    if (std::in_range<int16_t>(number)) return EKvType_Int16;
    if (std::in_range<uint16_t>(number)) return EKvType_UInt16;
    return std::in_range<int32_t>(number) ? EKvType_Int32 : EKvType_UInt32;
}

CKvConstMgr::CKvConstMgr(Owner& owner)
    : Part(owner), items(owner), rdata(owner), nothing_(owner, Constant(module().types.simple(EKvType_Void))),
      zero_(owner, intValue(0)), one_(owner, intValue(1)) {}

Constant CKvConstMgr::intValue(int64_t number, LONG flags) const {
    const bool isUnsigned = flags & EKvIntFlag_Unsigned;
    const int64_t cut = isUnsigned ? int64_t(uint32_t(number)) : int64_t(int32_t(number));
    if (flags & EKvIntFlag_RangeCheck && cut != number) ThrowError(errors::invalidOperation, "integer overflow");
    const EKvType longKind = isUnsigned ? EKvType_UInt32 : EKvType_Int32;
    return Constant(module().types.simple(flags & EKvIntFlag_Long ? longKind : smallestKindFor(cut)), &cut);
}

Constant CKvConstMgr::floatValue(float number) const { return Constant(module().types.simple(EKvType_Float), &number); }

// "ab" is 61 62 00.
Constant CKvConstMgr::literalValue(std::string_view characters, bool isUnsigned) const {
    Constant literal(module().types.literalType(uint32_t(characters.size()), isUnsigned));
    characters.copy(literal.bytes.data(), literal.bytes.size());
    return literal;
}

// "ab" of at most 10 characters is 02 0A 61 62.
Constant CKvConstMgr::stringValue(std::string_view characters, size_t maxLength) const {
    characters = characters.substr(0, longestString);
    Constant string;
    string.type = &module().types.stringType(uint32_t(characters.size()));
    string.bytes = {char(characters.size()), char(std::min(maxLength, longestString))};
    string.bytes += characters;
    return string;
}

CKvConstItem& CKvConstMgr::createItem(TextView name, KeptValue* value) {
    auto& item = owner().make<CKvConstItem>(owner().text(name), value ? *value : nothing_);
    items.add(&item);
    return item;
}

CKvRData& CKvConstMgr::createRData(const Constant& constant) {
    auto& data = owner().make<CKvRData>(constant, module().addresses.create(EKvAddress_RData, owner().text(u"rdata")));
    rdata.add(&data);
    return data;
}

HRESULT CKvConstMgr::Clear() {
    items.clear();
    return S_OK;
}

HRESULT CKvConstMgr::get_ConstItemList(IKvConstItemList** result) { return give(&items, result); }

HRESULT CKvConstMgr::CreateConstItem(IKvSrcItem*, BSTR name, IKvValue* value, IKvConstItem** result) {
    return com::guard([&] { return giveIfWanted(&createItem(terminatedText(name), keep(owner(), value)), result); });
}

HRESULT CKvConstMgr::get_RDataList(IKvRDataList** result) { return give(&rdata, result); }

HRESULT CKvConstMgr::CreateRData(IKvValue* value, IKvRData** result) {
    return com::guard([&] { return giveIfWanted(&createRData(value ? Constant(*value) : Constant()), result); });
}

HRESULT CKvConstMgr::get_Zero(IKvValue** result) { return give(&zero_, result); }
HRESULT CKvConstMgr::get_One(IKvValue** result) { return give(&one_, result); }

HRESULT CKvConstMgr::CreateValue(IKvType* type, const void* data, IKvValue** result) {
    return com::guard([&] { return giveIfWanted(com::make<CKvValue>(type, data).get(), result); });
}

HRESULT CKvConstMgr::CreateIntValue(LONG number, IKvValue** result) { return CreateIntValueEx(number, 0, result); }

HRESULT CKvConstMgr::CreateUIntValue(LONG number, IKvValue** result) {
    return CreateIntValueEx(number, EKvIntFlag_Unsigned, result);
}

HRESULT CKvConstMgr::CreateIntValueCheckOverflow(int64_t number, IKvValue** result) {
    return CreateIntValueEx(number, EKvIntFlag_RangeCheck, result);
}

HRESULT CKvConstMgr::CreateUIntValueCheckOverflow(int64_t number, IKvValue** result) {
    return CreateIntValueEx(number, EKvIntFlag_RangeCheck | EKvIntFlag_Unsigned, result);
}

HRESULT CKvConstMgr::CreateIntValueEx(int64_t number, LONG flags, IKvValue** result) {
    return com::guard([&] { return giveValue(intValue(number, flags), result); });
}

HRESULT CKvConstMgr::CreateFloatValue(float number, IKvValue** result) {
    return com::guard([&] { return giveValue(floatValue(number), result); });
}

static std::string_view charactersAt(const char* characters, ULONG_PTR length) {
    if (uint32_t(length) == KV_NONE) return characters ? characters : "";
    if (uint32_t(length) == 0) return "";
    return {&required(characters), uint32_t(length)};
}

HRESULT CKvConstMgr::CreateLiteralValue(const char* characters, ULONG_PTR length, VARIANT_BOOL isUnsigned,
                                        IKvValue** result) {
    return com::guard([&] { return giveValue(literalValue(charactersAt(characters, length), isUnsigned), result); });
}

HRESULT CKvConstMgr::CreateStringValue(const char* characters, ULONG_PTR length, IKvValue** result) {
    return CreateStringValueEx(characters, length, length, result);
}

HRESULT CKvConstMgr::CreateStringValueEx(const char* characters, ULONG_PTR length, ULONG_PTR maxLength,
                                         IKvValue** result) {
    return com::guard(
        [&] { return giveValue(stringValue(charactersAt(characters, length), uint32_t(maxLength)), result); });
}

}
