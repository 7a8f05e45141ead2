#include "vexa/debugger/values/value_parsing.h"

#include "system/bytes.h"
#include "system/properties.h"
#include "system/text.h"
#include "vexa/debugger/values/types.h"

#include <bit>
#include <clocale>

namespace vexa {

namespace {

// Takes the prefix off the text.
int DetectNumberBase(std::string_view& text) {
    const std::string_view prefix = text.substr(0, 2);
    const int base = text::sameName(prefix, "0x") || text::sameName(prefix, "&h") ? 16
                     : text::sameName(prefix, "&b")                               ? 2
                                                                                  : 10;
    if (base != 10) text.remove_prefix(2);
    return base;
}

struct Number {
    uint64_t value;
    bool hasDigits;
};

Number convert(std::string_view text, int base, bool isSigned) {
    const std::string digits(text);
    char* end = nullptr;
    const uint64_t value =
        isSigned ? uint64_t(std::strtoll(digits.c_str(), &end, base)) : std::strtoull(digits.c_str(), &end, base);
    return {value, end != digits.c_str()};
}

// A prefix alone is 0.
bool parseInteger(std::string_view text, bool isSigned, std::vector<BYTE>& buffer) {
    const int base = DetectNumberBase(text);
    const Number number = convert(text, base, isSigned);
    if (!number.hasDigits && base == 10) return false;
    storeNumber(number.value, buffer);
    return true;
}

bool parseReal(std::string_view text, std::vector<BYTE>& buffer) {
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    const std::string digits(text);
    char* end = nullptr;
    const float value = strtof_l(digits.c_str(), &end, plain);
    if (end == digits.c_str()) return false;
    storeNumber(std::bit_cast<uint32_t>(value), buffer);
    return true;
}

bool storeInBitField(uint64_t value, IKvBitFieldType& type, std::vector<BYTE>& buffer) {
    const EKvType base = KindOf(baseTypeOf(&type).get());
    if (base < EKvType_Int8 || base > EKvType_UInt16) return false;
    const uint64_t offset = com::get(type, &IKvBitFieldType::get_BitOffset),
                   count = com::get(type, &IKvBitFieldType::get_BitCount);
    if (offset + count > 8 * std::min(buffer.size(), sizeof(uint32_t))) return false;
    const uint64_t mask = ((uint64_t(1) << count) - 1) << offset;
    storeNumber((numberOf(buffer) & ~mask) | (value << offset & mask), buffer);
    return true;
}

bool ParseBitFieldValue(std::string_view text, IKvBitFieldType& type, std::vector<BYTE>& buffer) {
    const int base = DetectNumberBase(text);
    const Number number = convert(text, base, false);
    return number.hasDigits && storeInBitField(number.value, type, buffer);
}

}

bool ParseValueForType(std::string_view text, IKvType& type, std::vector<BYTE>& buffer) {
    switch (KindOf(&type)) {
    case EKvType_Int8:
    case EKvType_Int16:
    case EKvType_Int32:
    case EKvType_Enum: return parseInteger(text, true, buffer);
    case EKvType_UInt8:
    case EKvType_UInt16:
    case EKvType_UInt32:
    case EKvType_Pointer: return parseInteger(text, false, buffer);
    case EKvType_BitField: return ParseBitFieldValue(text, *Ref(&type).as<IKvBitFieldType>(), buffer);
    case EKvType_Bool: storeNumber(text::sameName(text, "true") || convert(text, 10, true).value, buffer); return true;
    case EKvType_Float: return parseReal(text, buffer);
    case EKvType_String: storeString(bytesOf(text), buffer.at(1), buffer); return true;
    default: return true;
    }
}

bool ParseCharLiteralValue(std::string_view text, IKvType& type, std::vector<BYTE>& buffer) {
    if (text.size() != 3 || text[0] != text[2] || (text[0] != '\'' && text[0] != '`') || BYTE(text[1]) >= 128)
        return false;
    if (const auto field = Ref(&type).as<IKvBitFieldType>()) return storeInBitField(BYTE(text[1]), *field, buffer);
    if (!com::get(type, &IKvType::get_IsNumericType)) return false;
    return ParseValueForType(std::to_string(int(text[1])), type, buffer);
}

void storeString(std::span<const BYTE> characters, size_t capacity, std::vector<BYTE>& buffer) {
    characters = characters.first(std::min(characters.size(), capacity));
    buffer.resize(headerSize);
    buffer[0] = BYTE(characters.size());
    buffer.insert(buffer.end(), characters.begin(), characters.end());
}

}
