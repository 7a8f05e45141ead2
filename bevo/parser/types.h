#pragma once
// The types of values. There is one descriptor for each type, so types are compared by comparing pointers.

#include "bevo/object/addresses.h"
#include "interfaces/mofa.h"

#include <array>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

struct Name;

struct DATA_TYPE {
    DATA_TYPE(MOFA_DATA_TYPES code, std::string name, uint32_t size, uint32_t payload)
        : code(code), size(size), payload(payload), name(std::move(name)) {}
    virtual ~DATA_TYPE() = default;

    const MOFA_DATA_TYPES code;
    uint32_t size;        // of a variable; strings, arrays and structures begin with a header of two bytes
    uint32_t payload;     // SizeOf: without any header
    int index = -1;       // in the object file's table
    bool isLocal = false; // declared in a procedure or a page, or an array of such a type
    std::string name;
    ReferenceList runTimeRecord; // arrays and structures: the spots that receive where the device finds the layout

    bool hasHeader() const { return size != payload; }
};

struct STRING_TYPE : DATA_TYPE {
    static constexpr uint32_t maxCapacity = 255;
    explicit STRING_TYPE(uint32_t capacity);
    const uint32_t capacity;
};

struct ARRAY_TYPE : DATA_TYPE {
    ARRAY_TYPE(DATA_TYPE* element, uint32_t count);
    DATA_TYPE* const element;
    const uint32_t count;
};

struct STRUCT_TYPE : DATA_TYPE {
    struct Member {
        std::string_view name;
        uint32_t offset;
        DATA_TYPE* type;
    };
    explicit STRUCT_TYPE(std::string name) : DATA_TYPE(MOFA_TYPE_STRUCT, std::move(name), 2, 0) {}
    // False when the structure would get too large for any memory.
    bool add(const Name& name, std::string_view text, DATA_TYPE* type);

    std::vector<Member> members;
    std::unordered_map<const Name*, size_t> indices;
};

struct ENUM_TYPE : DATA_TYPE {
    struct Member {
        std::string_view name;
        int64_t value;
    };
    explicit ENUM_TYPE(std::string name) : DATA_TYPE(MOFA_TYPE_ENUM, std::move(name), 0, 0) {}
    std::vector<Member> members;
    DATA_TYPE* underlying = nullptr;
};

inline bool isSigned(MOFA_DATA_TYPES type) {
    return type == MOFA_TYPE_CHAR || type == MOFA_TYPE_SHORT || type == MOFA_TYPE_LONG;
}
inline bool isLongInteger(MOFA_DATA_TYPES type) { return type == MOFA_TYPE_DWORD || type == MOFA_TYPE_LONG; }

// What an enumeration's values are stored as; every other type as it is.
MOFA_DATA_TYPES storedAs(const DATA_TYPE& type);
inline bool isString(const DATA_TYPE* type) { return type->code == MOFA_TYPE_STRING; }

inline std::string_view nameOf(const DATA_TYPE* type) { return type ? std::string_view(type->name) : "any"; }

// Arrays and structures that can be copied into each other.
bool haveSameLayout(const DATA_TYPE* a, const DATA_TYPE* b);
// Arguments passed by reference and results may have another type that looks the same in memory. What has no type fits
// nowhere.
bool areReferenceCompatible(const DATA_TYPE* a, const DATA_TYPE* b);
// A `Ref` may also stand for a part of a number, or for its bits.
bool canReferTo(const DATA_TYPE* reference, const DATA_TYPE* variable);

uint32_t ElementCount(const DATA_TYPE* type); // CountOf

// An element of an array, or a member of a structure.
struct Part {
    DATA_TYPE* type;
    uint32_t offset;
};
Part partOf(const DATA_TYPE& whole, uint32_t number);

class TypeTable {
public:
    DATA_TYPE* simple(MOFA_DATA_TYPES code) { return &simple_[size_t(code) - 1]; }
    DATA_TYPE* boolean() { return simple(MOFA_TYPE_BOOLEAN); }

    // The first of char, byte, short, word, long and dword that holds the range, or null.
    DATA_TYPE* ConstantType(int64_t minimum, int64_t maximum);

    STRING_TYPE* StringType(uint32_t capacity); // more than 255 counts as 255
    // Null when the array would be too large for any memory.
    ARRAY_TYPE* ArrayType(DATA_TYPE* element, uint32_t count);
    STRUCT_TYPE* createStructure(std::string name) { return add(std::make_unique<STRUCT_TYPE>(std::move(name))); }
    ENUM_TYPE* createEnumeration(std::string name) { return add(std::make_unique<ENUM_TYPE>(std::move(name))); }

    // Strings, arrays, structures and enumerations in the order in which they came up.
    const std::vector<std::unique_ptr<DATA_TYPE>>& declared() const { return declared_; }

private:
    template <class T> T* add(std::unique_ptr<T> type) {
        T* added = type.get();
        declared_.push_back(std::move(type));
        return added;
    }

    std::array<DATA_TYPE, 8> simple_ = {{
        {MOFA_TYPE_BOOLEAN, "boolean", 1, 1},
        {MOFA_TYPE_BYTE, "byte", 1, 1},
        {MOFA_TYPE_CHAR, "char", 1, 1},
        {MOFA_TYPE_WORD, "word", 2, 2},
        {MOFA_TYPE_SHORT, "short", 2, 2},
        {MOFA_TYPE_DWORD, "dword", 4, 4},
        {MOFA_TYPE_LONG, "long", 4, 4},
        {MOFA_TYPE_REAL, "real", 4, 4},
    }};
    std::vector<std::unique_ptr<DATA_TYPE>> declared_;
    std::array<STRING_TYPE*, STRING_TYPE::maxCapacity + 1> strings_{};
    std::map<std::pair<const DATA_TYPE*, uint32_t>, ARRAY_TYPE*> arrays_; // by element and count
};
