// Arrays and structures in data memory: their elements are found, filled, copied and turned into strings by the
// description that the linker has put into the image. An array of two strings of 3 characters:
//
//   image, at 0x0040   04 02 00 0C 00   03 03 00 05 00      array, 2 elements, 12 bytes; string, capacity 3, 5 bytes
//   data memory        40 00   02 03 68 69 ..   00 03 .. .. ..
//
// A structure is described by one element record for each member. Arrays and structures of C have no header of 2 bytes.

#include "interfaces/mofa.h"
#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "system/bytes.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <optional>
#include <string>

namespace {

constexpr uint32_t headerSize = 2;
constexpr int deepest = 8; // levels of arrays and structures

class Type {
public:
    Type(const Image& image, uint16_t place) : place(place), elements_(image.sectionBytes(MOFA_SECTION_RDATA)) {
        elements_.skip(place);
        record_ = elements_.read<MOFA_RTTI_TYPE_DESC>();
    }

    const uint16_t place;
    uint16_t count() const { return record_.m_ElementCount; }
    uint16_t size() const { return record_.m_Size; }
    bool isKnown() const { return isArray() || isStructure(); }
    bool isArray() const { return record_.m_Type == MOFA_RTTI_ARRAY || record_.m_Type == MOFA_RTTI_ARRAY_C; }
    bool isStructure() const { return record_.m_Type == MOFA_RTTI_STRUCT || record_.m_Type == MOFA_RTTI_STRUCT_C; }
    bool hasHeader() const { return record_.m_Type == MOFA_RTTI_ARRAY || record_.m_Type == MOFA_RTTI_STRUCT; }

    MOFA_RTTI_ELEMENT_DESC element(uint16_t index) const {
        ByteReader reader = elements_;
        if (isStructure()) reader.skip(index * sizeof(MOFA_RTTI_ELEMENT_DESC));
        return reader.read<MOFA_RTTI_ELEMENT_DESC>();
    }

private:
    ByteReader elements_;
    MOFA_RTTI_TYPE_DESC record_;
};

bool isNested(const MOFA_RTTI_ELEMENT_DESC& element) {
    return element.m_Type == MOFA_RTTI_ARRAY || element.m_Type == MOFA_RTTI_STRUCT;
}

// For items(2).prices(5) the application passes 3 indices: 2, the number of the member "prices", 5.
void ArrayElementAddress(Syscall& call, const Image& image) {
    constexpr uint8_t mostIndices = 8;
    uint32_t address = call.ArgDword(0);
    std::optional<uint16_t> place = call.ArgReferenced<uint16_t>(0);
    for (uint32_t i = 0; i < call.ArgByteMax(4, mostIndices); ++i) {
        Type type(image, place.value_or(0));
        if (!place || !type.isKnown() || !type.count()) {
            call.status = statusOutOfRange;
            break;
        }
        uint16_t index = call.ArgWord(5 + 2 * i);
        if (index >= type.count()) {
            call.status = statusOutOfRange;
            index = type.count() - 1;
        }
        if (type.hasHeader()) address += headerSize;
        MOFA_RTTI_ELEMENT_DESC element = type.element(index);
        if (type.isArray()) address += uint32_t(index) * element.m_Size;
        for (uint16_t before = 0; type.isStructure() && before < index; ++before)
            address += type.element(before).m_Size;
        place = isNested(element) ? std::optional(uint16_t(element.m_TypeDesc)) : std::nullopt;
    }
    call.SetResultDword(5 + 2 * mostIndices, address);
}

// Arrays of different lengths share what fits into both. Texts and rows of other sizes keep their room, and so take
// what fits one by one.
bool assign(DataMemory& memory, const Image& image, uint32_t target, uint32_t source, uint32_t& elementsLeft,
            int depth = 1) {
    const Type to(image, memory.read<uint16_t>(target)), from(image, memory.read<uint16_t>(source));
    const uint32_t size = std::min(to.size(), from.size());
    const bool fit = to.place == from.place || (to.isArray() && from.isArray());
    if (!fit || size < headerSize || !memory.contains(target, size) || !memory.contains(source, size)) return false;

    const MOFA_RTTI_ELEMENT_DESC element = to.element(0), given = from.element(0);
    const bool isText = element.m_Type == MOFA_RTTI_STRING, isRow = element.m_Type == MOFA_RTTI_ARRAY;
    if (to.place == from.place || element.m_TypeDesc == given.m_TypeDesc || !(isText || isRow)) {
        std::memmove(memory.range(target, size).subspan(headerSize).data(),
                     memory.range(source, size).subspan(headerSize).data(), size - headerSize);
        return true;
    }
    for (uint32_t i = 0; i < std::min(to.count(), from.count()); ++i) {
        if (elementsLeft-- == 0 || depth == deepest) return false; // the image is damaged
        const uint32_t into = target + headerSize + i * element.m_Size, taken = source + headerSize + i * given.m_Size;
        if (!(isText ? memory.setString(into, memory.string(taken))
                     : assign(memory, image, into, taken, elementsLeft, depth + 1)))
            return false;
    }
    return true;
}

void ArrayAssign(Syscall& call, const Image& image) {
    uint32_t elementsLeft = DataMemory::size;
    if (!assign(call.memory, image, call.ArgDword(0), call.ArgDword(4), elementsLeft)) call.status = statusOutOfRange;
}

// Goes through a variable from its first byte to the last. A step that returns false ends the walk.
class Walk {
public:
    using Bytes = std::span<uint8_t>;
    struct Steps {
        std::function<bool(Bytes value)> value;
        std::function<bool(Bytes variable)> string; // with its length and capacity
        std::function<void(Bytes header, uint16_t type)> header = [](Bytes, uint16_t) {};
    };

    Walk(Syscall& call, const Image& image, Steps steps)
        : call_(call), image_(image), steps_(std::move(steps)), address_(call.ArgDword(0)) {}

    bool visit(uint16_t place) {
        Type type(image_, place);
        if (depth_ == deepest || !type.isKnown()) return fail();
        ++depth_;
        if (type.hasHeader()) {
            auto header = take(headerSize);
            if (!header) return false;
            steps_.header(*header, place);
        }
        for (uint16_t i = 0; i < type.count(); ++i)
            if (!visit(type.element(i))) return false;
        --depth_;
        return true;
    }

private:
    bool visit(const MOFA_RTTI_ELEMENT_DESC& element) {
        // Every element takes a byte at least, unless the image is damaged.
        if (!elementsLeft_--) return fail();
        if (isNested(element)) return visit(element.m_TypeDesc);
        bool isString = element.m_Type == MOFA_RTTI_STRING;
        auto bytes = take(isString ? headerSize + element.m_String.m_MaxLength : element.m_Size);
        return bytes && (isString ? steps_.string(*bytes) : steps_.value(*bytes));
    }
    std::optional<Bytes> take(uint32_t size) {
        if (!call_.memory.contains(address_, size)) {
            fail();
            return std::nullopt;
        }
        return call_.memory.range(std::exchange(address_, address_ + size), size);
    }
    bool fail() {
        call_.status = statusOutOfRange;
        return false;
    }

    Syscall& call_;
    const Image& image_;
    Steps steps_;
    uint32_t address_;
    int depth_ = 0;
    uint32_t elementsLeft_ = DataMemory::size;
};

void StructureInit(Syscall& call, const Image& image) {
    Walk walk(call, image,
              {.value = [](Walk::Bytes) { return true; },
               .string =
                   [](Walk::Bytes string) {
                       string[0] = 0;
                       string[1] = uint8_t(string.size() - headerSize);
                       return true;
                   },
               .header = [](Walk::Bytes header, uint16_t type) { std::memcpy(header.data(), &type, headerSize); }});
    walk.visit(call.ArgWord(4));
}

// Strings take the room of all their characters, so that every value has a fixed place.
void StructureToString(Syscall& call, const Image& image) {
    size_t capacity = call.ArgStringCapacity(4);
    std::string text;
    auto append = [&](Walk::Bytes bytes) {
        text += textOf(bytes);
        return text.size() < capacity;
    };
    Walk walk(call, image, {.value = append, .string = [&](Walk::Bytes string) {
                                auto characters = string.subspan(headerSize);
                                size_t length = std::min<size_t>(string[0], characters.size());
                                text += textOf(characters.first(length));
                                text.append(characters.size() - length, 0);
                                return text.size() < capacity;
                            }});
    walk.visit(call.ArgReferenced<uint16_t>(0));
    call.SetResultString(4, text);
}

// Reads up to the string's capacity: its length may be that of another text.
void StringToStructure(Syscall& call, const Image& image) {
    Walk::Bytes source = call.memory.range(call.ArgDword(4) + headerSize, call.ArgStringCapacity(4));
    auto fill = [&](Walk::Bytes target) {
        size_t count = std::min(target.size(), source.size());
        std::ranges::copy(source.first(count), target.begin());
        source = source.subspan(count);
        return count;
    };
    Walk walk(call, image,
              {.value =
                   [&](Walk::Bytes value) {
                       fill(value);
                       return !source.empty();
                   },
               .string =
                   [&](Walk::Bytes string) {
                       string[0] = uint8_t(fill(string.subspan(headerSize)));
                       return !source.empty();
                   }});
    walk.visit(call.ArgReferenced<uint16_t>(0));
}

void MemoryMove(Syscall& call) {
    uint32_t target = call.ArgDword(0), source = call.ArgDword(4), count = call.ArgWord(8);
    if (call.memory.contains(target, count) && call.memory.contains(source, count))
        std::memmove(call.memory.range(target, count).data(), call.memory.range(source, count).data(), count);
    else
        call.status = statusOutOfRange;
}

}

void registerStructureServices(Device& device) {
    auto add = [&](uint32_t number, void (*service)(Syscall&, const Image&)) {
        device.syscalls.add(number, [&device, service](Syscall& call) { service(call, device.image); });
    };
    add(62, StructureInit);
    add(63, ArrayElementAddress);
    add(64, ArrayAssign);
    add(249, StructureToString);
    add(250, StringToStructure);
    device.syscalls.add(18, MemoryMove);
}
