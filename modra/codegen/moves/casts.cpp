#include "modra/codegen/moves/casts.h"

#include "common/pcode/arithmetic.h"
#include "modra/items/constants.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

#include <bit>
#include <optional>
#include <variant>

namespace modra {

namespace {

using Number = std::variant<int64_t, float>;

[[noreturn]] void refuse() { ThrowError(errors::invalidOperation, "cannot cast values"); }

// Integers, enumerations, bit fields of either, and pointers.
bool isWhole(const CKvTypeRoot& type) {
    if (auto* field = type.as<CKvBitFieldType>()) return field->base.isInteger();
    return type.isInteger() || type.kind == EKvType_Pointer;
}

struct Bits {
    uint32_t offset, count;

    explicit Bits(const CKvTypeRoot& type) {
        const auto* field = type.as<CKvBitFieldType>();
        offset = std::min(field ? field->bitOffset : 0, 32u);
        count = std::min(field ? field->bitCount : 8 * type.size, 32u);
    }
    uint64_t mask() const { return (uint64_t(1) << count) - 1; }
};

std::optional<Number> numberOf(const Constant& constant) {
    const CKvTypeRoot& type = required(constant.type);
    uint32_t image = 0;
    constant.bytes.copy(reinterpret_cast<char*>(&image), sizeof image);
    if (type.kind == EKvType_Float) return std::bit_cast<float>(image);
    if (!isWhole(type)) return {};

    const Bits bits(type);
    const uint64_t value = uint64_t(image) >> bits.offset & bits.mask();
    const bool isNegative = type.isSigned() && value > bits.mask() / 2;
    return int64_t(isNegative ? value | ~bits.mask() : value);
}

uint32_t wholeOf(Number number) {
    const float* real = std::get_if<float>(&number);
    return real ? pcode::wholePart(*real) : uint32_t(std::get<int64_t>(number));
}

float realOf(Number number) {
    return std::visit([](auto value) { return float(value); }, number);
}

Constant withImage(CKvTypeRoot& type, uint64_t image) {
    Constant constant(type);
    std::memcpy(constant.bytes.data(), &image, std::min(constant.bytes.size(), sizeof image));
    return constant;
}

}

bool becomesTruth(CKvTypeRoot& source, CKvTypeRoot& target) {
    constexpr LONG toItsPlace = EKvModifyType_FullDereference | EKvModifyType_GetProperty;
    const CKvTypeRoot &from = source.modify(toItsPlace), &to = target.modify(toItsPlace);
    const bool isNumber = from.isInteger() || from.kind == EKvType_Float || from.kind == EKvType_Pointer;
    return isNumber && target.modify(EKvModifyType_Move).kind == EKvType_Bool && Bits(from).count > Bits(to).count;
}

Constant cast(const Constant& constant, CKvTypeRoot& type) {
    if (type.compare(required(constant.type)) == 0) {
        Constant copy = constant;
        copy.type = &type;
        return copy;
    }
    if (auto* string = type.as<CKvStringType>())
        return string->module().constants.stringValue(charactersOf(constant), string->maxLength);

    const std::optional<Number> number = numberOf(constant);
    if (number && type.kind == EKvType_Float) return withImage(type, std::bit_cast<uint32_t>(realOf(*number)));
    if (!number || !isWhole(type)) refuse();
    const Bits bits(type);
    const uint64_t whole = becomesTruth(*constant.type, type) ? realOf(*number) != 0 : wholeOf(*number);
    return withImage(type, (whole & bits.mask()) << bits.offset);
}

int32_t toLong(const Constant& constant) { return int32_t(wholeOf(numberOf(constant).value_or(0.0f))); }

float toFloat(const Constant& constant) { return realOf(numberOf(constant).value_or(0.0f)); }

std::string_view charactersOf(const Constant& constant) {
    const std::string_view bytes = constant.bytes;
    if (required(constant.type).kind == EKvType_String) return bytes.size() < 2 ? "" : bytes.substr(2, BYTE(bytes[0]));
    if (!constant.type->isCharArray()) refuse();
    return bytes.empty() ? "" : bytes.substr(0, std::min<size_t>(bytes.size() - 1, CKvStringType::longest));
}

}
