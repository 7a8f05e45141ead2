#include "bevo/parser/types.h"

#include <algorithm>

// The linker refuses more memory than this long before a program needs it.
static constexpr uint64_t maxSize = 0x7FFFFFFF;

STRING_TYPE::STRING_TYPE(uint32_t capacity)
    : DATA_TYPE(MOFA_TYPE_STRING, "string(" + std::to_string(capacity) + ")", capacity + 2, capacity),
      capacity(capacity) {}

ARRAY_TYPE::ARRAY_TYPE(DATA_TYPE* element, uint32_t count)
    : DATA_TYPE(MOFA_TYPE_ARRAY, element->name + "(" + std::to_string(count) + ")", count * element->size + 2,
                count * element->payload),
      element(element), count(count) {
    isLocal = element->isLocal;
}

bool STRUCT_TYPE::add(const Name& name, std::string_view text, DATA_TYPE* type) {
    indices.emplace(&name, members.size());
    members.push_back({text, size, type});
    if (uint64_t(size) + type->size > maxSize) return false;
    size += type->size;
    payload += type->payload;
    return true;
}

MOFA_DATA_TYPES storedAs(const DATA_TYPE& type) {
    return type.code == MOFA_TYPE_ENUM ? static_cast<const ENUM_TYPE&>(type).underlying->code : type.code;
}

// Types of one width: byte and char, word and short, dword and long.
static MOFA_DATA_TYPES unsignedForm(MOFA_DATA_TYPES code) {
    switch (code) {
    case MOFA_TYPE_CHAR: return MOFA_TYPE_BYTE;
    case MOFA_TYPE_SHORT: return MOFA_TYPE_WORD;
    case MOFA_TYPE_LONG: return MOFA_TYPE_DWORD;
    default: return code;
    }
}

bool areReferenceCompatible(const DATA_TYPE* a, const DATA_TYPE* b) {
    if (!a || !b) return false;
    while (a != b) {
        if (unsignedForm(storedAs(*a)) != unsignedForm(storedAs(*b))) return false;
        if (a->code == MOFA_TYPE_STRUCT) return false;
        if (a->code != MOFA_TYPE_ARRAY) return true;
        a = static_cast<const ARRAY_TYPE*>(a)->element;
        b = static_cast<const ARRAY_TYPE*>(b)->element;
    }
    return true;
}

bool canReferTo(const DATA_TYPE* reference, const DATA_TYPE* variable) {
    const auto isNumber = [](const DATA_TYPE* type) { return type && storedAs(*type) <= MOFA_TYPE_REAL; };
    if (isNumber(reference) && isNumber(variable)) return reference->size <= variable->size;
    return areReferenceCompatible(reference, variable);
}

uint32_t ElementCount(const DATA_TYPE* type) {
    switch (type->code) {
    case MOFA_TYPE_STRING: return static_cast<const STRING_TYPE*>(type)->capacity;
    case MOFA_TYPE_ARRAY: return static_cast<const ARRAY_TYPE*>(type)->count;
    case MOFA_TYPE_STRUCT: return uint32_t(static_cast<const STRUCT_TYPE*>(type)->members.size());
    default: return 1;
    }
}

Part partOf(const DATA_TYPE& whole, uint32_t number) {
    if (whole.code == MOFA_TYPE_ARRAY) {
        DATA_TYPE* element = static_cast<const ARRAY_TYPE&>(whole).element;
        return {element, number * element->size + 2};
    }
    const STRUCT_TYPE::Member& member = static_cast<const STRUCT_TYPE&>(whole).members[number];
    return {member.type, member.offset};
}

DATA_TYPE* TypeTable::ConstantType(int64_t minimum, int64_t maximum) {
    static constexpr struct {
        MOFA_DATA_TYPES code;
        int64_t minimum, maximum;
    } ranges[] = {
        {MOFA_TYPE_CHAR, -128, 127},
        {MOFA_TYPE_BYTE, 0, 255},
        {MOFA_TYPE_SHORT, -32768, 32767},
        {MOFA_TYPE_WORD, 0, 65535},
        {MOFA_TYPE_LONG, -2147483648LL, 2147483647},
        {MOFA_TYPE_DWORD, 0, 4294967295LL},
    };
    for (const auto& range : ranges)
        if (minimum >= range.minimum && maximum <= range.maximum) return simple(range.code);
    return nullptr;
}

STRING_TYPE* TypeTable::StringType(uint32_t capacity) {
    capacity = std::min(capacity, STRING_TYPE::maxCapacity);
    STRING_TYPE*& type = strings_[capacity];
    if (!type) type = add(std::make_unique<STRING_TYPE>(capacity));
    return type;
}

ARRAY_TYPE* TypeTable::ArrayType(DATA_TYPE* element, uint32_t count) {
    ARRAY_TYPE*& type = arrays_[{element, count}];
    if (!type && uint64_t(count) * element->size + 2 <= maxSize)
        type = add(std::make_unique<ARRAY_TYPE>(element, count));
    return type;
}

bool haveSameLayout(const DATA_TYPE* a, const DATA_TYPE* b) {
    if (a == b) return true;
    return a->code == MOFA_TYPE_ARRAY && b->code == MOFA_TYPE_ARRAY &&
           static_cast<const ARRAY_TYPE*>(a)->element == static_cast<const ARRAY_TYPE*>(b)->element;
}
