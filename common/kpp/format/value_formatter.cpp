#include "common/kpp/format/value_formatter.h"

#include "common/kpp/format/faces.h"
#include "common/model/kinds.h"
#include "common/model/lists.h"
#include "system/bytes.h"
#include "system/text.h"

#include <algorithm>

namespace kpp {
namespace {

using Bytes = std::span<const BYTE>;

// BASIC's strings and arrays have two bytes in front of their content.
Bytes behindHeader(Bytes bytes) { return bytes.subspan(std::min<size_t>(bytes.size(), 2)); }

uint32_t lowBits(uint32_t value, size_t count) { return count < 32 ? value & ((1u << count) - 1) : value; }

uint32_t signExtended(uint32_t value, size_t count) {
    return count > 0 && count < 32 && value >> (count - 1) ? value | ~0u << count : value;
}

uint32_t readBits(Bytes bytes, size_t count) {
    uint32_t value = 0;
    std::copy_n(bytes.begin(), std::min(bytes.size(), sizeof value), reinterpret_cast<BYTE*>(&value));
    return lowBits(value, count);
}

struct Integer {
    uint32_t pattern = 0;
    size_t bits = 32;
    bool isSigned = false;

    int64_t value() const { return isSigned ? int64_t(int32_t(signExtended(pattern, bits))) : pattern; }

    // "1010 0101"
    std::string binary() const {
        std::string digits;
        for (size_t bit = bits; bit-- > 0;) {
            digits += pattern >> bit & 1 ? '1' : '0';
            if (bit % 4 == 0 && bit != 0) digits += ' ';
        }
        return digits;
    }
};

// Of any other kind than an integer's it is zero.
Integer readInteger(Bytes bytes, EKvType kind) {
    switch (kind) {
    case EKvType_Int8:
    case EKvType_UInt8: return {readBits(bytes, 8), 8, kind == EKvType_Int8};
    case EKvType_Int16:
    case EKvType_UInt16: return {readBits(bytes, 16), 16, kind == EKvType_Int16};
    case EKvType_Int32:
    case EKvType_UInt32: return {readBits(bytes, 32), 32, kind == EKvType_Int32};
    default: return {};
    }
}

class ValueFormatter {
public:
    explicit ValueFormatter(LONG format) : format_(format ? format : EKvFormat_Hex | EKvFormat_Dec) {}

    std::string Render(Bytes bytes, IKvType* type, EKvType kind) const {
        switch (kind) {
        case EKvType_Bool: return Truth(readInteger(bytes, EKvType_UInt8));
        case EKvType_Int8:
        case EKvType_UInt8: return Byte(readInteger(bytes, kind));
        case EKvType_Int16:
        case EKvType_UInt16:
        case EKvType_Int32:
        case EKvType_UInt32: return Number(readInteger(bytes, kind));
        case EKvType_Float: return text::format("%g", std::bit_cast<float>(readBits(bytes, 32)));
        case EKvType_String: return String(bytes);
        case EKvType_Pointer: return bytes.size() == 4 ? Hex(readBits(bytes, 32), 8) : Hex(readBits(bytes, 16), 4);
        case EKvType_Array: return Array(bytes, type);
        case EKvType_ArrayB: return Array(behindHeader(bytes), type);
        case EKvType_BitField: return type ? BitField(bytes, *FaceOf<IKvBitFieldType>(type)) : "?";
        case EKvType_Enum: return type ? Enumeration(bytes, *FaceOf<IKvEnumType>(type)) : "?";
        case EKvType_Struct:
        case EKvType_StructB: return "structure";
        case EKvType_Union: return "union";
        default: return "?";
        }
    }

private:
    bool Has(EKvFormat flag) const { return format_ & flag; }

    std::string HexDigits(uint32_t value, size_t count) const {
        return text::format(Has(EKvFormat_HexCapitals) ? "%0*X" : "%0*x", count, value);
    }
    std::string Hex(uint32_t value, size_t digits) const {
        return (Has(EKvFormat_HexC) ? "0x" : "&h") + HexDigits(value, digits);
    }

    // " (&h41)", " (&b0100 0001)" or nothing
    std::string Alternate(const Integer& number) const {
        if (Has(EKvFormat_Hex)) return text::format(" (%s)", Hex(number.pattern, number.bits / 4));
        return Has(EKvFormat_Binary) ? text::format(" (&b%s)", number.binary()) : "";
    }

    std::string Character(uint32_t code) const {
        if (code < ' ' || code > '~') return ".";
        const std::string character(1, char(code));
        return Has(EKvFormat_Html) && code != '&' ? EscapeHtml(character) : character;
    }

    std::string Number(const Integer& number) const { return text::format("%d%s", number.value(), Alternate(number)); }

    std::string Truth(const Integer& number) const {
        return number.pattern == 0 ? "false" : number.pattern == 1 ? "true" : Number(number);
    }

    // 'A' 65 (&h41)
    std::string Byte(const Integer& number) const {
        const char* const layout = number.isSigned && !Has(EKvFormat_Hex) ? "'%s' (%d)%s" : "'%s' %d%s";
        return text::format(layout, Character(number.pattern), number.value(), Alternate(number));
    }

    std::string BitField(Bytes bytes, IKvBitFieldType& type) const {
        const Ref<IKvType> base = com::get(type, &IKvBitFieldType::get_BaseType);
        const size_t offset = com::get(type, &IKvBitFieldType::get_BitOffset);
        const size_t count = com::get(type, &IKvBitFieldType::get_BitCount);
        uint32_t value = offset < 32 ? lowBits(readBits(bytes, 32) >> offset, count) : 0;
        if (base && com::get(*base, &IKvType::get_IsSignedType)) value = signExtended(value, count);
        return Render({reinterpret_cast<const BYTE*>(&value), sizeof value}, base.get(), KindOf(base));
    }

    // 3 - &h03 - RED
    std::string Enumeration(Bytes bytes, IKvEnumType& type) const {
        const Integer number = readInteger(bytes, KindOf(com::get(type, &IKvEnumType::get_BaseType)));
        const Ref<IKvEnumMember> member = FirstMemberOfValue(type, LONG(number.value()));
        std::string text = std::to_string(number.value());
        if (Has(EKvFormat_Hex))
            text += " - " + Hex(uint32_t(number.value()), 2);
        else if (Has(EKvFormat_Binary) || !member)
            text += " - &b" + number.binary();
        return member ? text + " - " + com::get(*member, &IKvEnumMember::get_Name) : text;
    }

    static Ref<IKvEnumMember> FirstMemberOfValue(IKvEnumType& type, LONG value) {
        for (const Ref<IKvEnumMember>& member : itemsOf(com::get(type, &IKvEnumType::get_MemberList)))
            if (com::get(*member, &IKvEnumMember::get_Value) == value) return member;
        return nullptr;
    }

    std::string Array(Bytes bytes, IKvType* type) const {
        if (!type || !HoldsText(*FaceOf<IKvArrayType>(type))) return "array";
        const std::string_view text = textOf(bytes).substr(0, textOf(bytes).find('\0'));
        if (!Has(EKvFormat_Html)) return text::format("\"%s\" ", text);
        return text::format("\"<span class=const_value>%s</span>\" ", EscapeHtml(text));
    }

    static bool HoldsText(IKvArrayType& type) {
        return com::get(type, &IKvType::get_IsCharArrayType) ||
               KindOf(com::get(type, &IKvArrayType::get_BaseType)) == EKvType_UInt8;
    }

    // 3: abc
    std::string String(Bytes bytes) const {
        const Bytes room = behindHeader(bytes);
        const Bytes characters = room.first(std::min<size_t>(room.size(), readBits(bytes, 8)));
        const bool html = Has(EKvFormat_Html), showsLength = Has(EKvFormat_ExtendedInfo);
        if (characters.empty()) return !showsLength ? "" : html ? "&lt;empty string&gt;" : "<empty string>";

        std::string text = showsLength ? text::format(html ? "length: %d<br><br>" : "%d: ", characters.size()) : "";
        if (html) return text + HexView(characters);
        for (const BYTE code : characters)
            text += Character(code);
        return text;
    }

    static constexpr size_t rowLength = 16;

    std::string HexView(Bytes bytes) const {
        std::string table = "<table cellpadding=1 cellspacing=0 class=hex_view>";
        for (size_t offset = 0; offset < bytes.size(); offset += rowLength)
            table += HexRow(offset, bytes.subspan(offset, std::min(rowLength, bytes.size() - offset)));
        return table + "</table>";
    }

    // 0010:  61 62 63 64 65 66 67 68  69 6a                    abcdefghij
    std::string HexRow(size_t offset, Bytes row) const {
        constexpr const char *spacer = "<td width=10></td>", *emptyCell = "<td></td>";
        std::string numbers, characters;
        for (size_t i = 0; i < rowLength; ++i) {
            const bool isFilled = i < row.size();
            numbers += isFilled ? text::format("<td>%s</td>", HexDigits(row[i], 2)) : emptyCell;
            if (i + 1 == rowLength / 2) numbers += isFilled ? spacer : emptyCell;
            if (isFilled) characters += text::format("<td>%s</td>", Character(row[i]));
        }
        return text::format("<tr><td>%s:</td>%s%s%s%s</tr>", HexDigits(uint32_t(offset), 4), spacer, numbers, spacer,
                            characters);
    }

    const LONG format_;
};

}

std::string ValueText(std::span<const BYTE> bytes, LONG format, IKvType* type, EKvType kind) {
    if (!type && (kind < EKvType_Void || kind >= EKvType__Count)) throw com::ComError(E_INVALIDARG);
    return ValueFormatter(format).Render(bytes, type, type ? KindOf(type) : kind);
}

std::string EscapeHtml(std::string_view text) {
    std::string escaped;
    for (const char& c : text)
        escaped += c == '&' ? "&amp;" : c == '<' ? "&lt;" : c == '>' ? "&gt;" : std::string_view(&c, 1);
    return escaped;
}

}

HRESULT FormatValueHtml(const void* data, size_t size, LONG format, BSTR* text, IKvType* type, EKvType kind) {
    const std::span bytes(static_cast<const BYTE*>(data), data ? size : 0);
    return com::guard([&] { return returnText(kpp::ValueText(bytes, format, type, kind), text); });
}
