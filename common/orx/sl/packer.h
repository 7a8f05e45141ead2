#pragma once
// The arguments of a message as bytes, to be made into text later, or never. A format says how each is packed; only the
// letter right behind a "%" counts:
//
//   d i o u x X D Z p   4 bytes     e E f g G   a double     c B   1 byte     C W   2 bytes
//   s S   narrow or wide text with its zero     P   the bytes of a pointer and a size; zeros for a null pointer
//   R     the thread's last error record, which takes no argument

#include "common/orx/sl/array.h"
#include "common/orx/sl/string.h"
#include "system/bytes.h"

namespace orx::sl {

struct PackArgument {
    PackArgument() = default;
    PackArgument(std::nullptr_t) {}
    template <class T>
        requires std::integral<T> || std::is_enum_v<T>
    PackArgument(T value) : integer(uint64_t(value)), real(double(int64_t(value))) {}
    PackArgument(double value) : real(value) {}
    PackArgument(const void* p) : integer(uintptr_t(p)), pointer(p) {}
    PackArgument(const char* text) : pointer(text), narrowLength(npos) {}
    PackArgument(const char16_t* text) : pointer(text), wideLength(npos) {}
    PackArgument(std::string_view text) : pointer(text.data()), narrowLength(text.size()) {}
    PackArgument(std::u16string_view text) : pointer(text.data()), wideLength(text.size()) {}

    uint64_t integer = 0;
    double real = 0;
    const void* pointer = nullptr;
    size_t narrowLength = 0, wideLength = 0;
};
using PackArguments = std::span<const PackArgument>;

class Packer {
public:
    // Takes its arguments from the front, a missing one as zero, and gives its size. Without a buffer it only measures.
    virtual size_t Pack(void* buffer, PackArguments& arguments) const = 0;

protected:
    ~Packer() = default;
};

class PackerSeq final : public Packer {
public:
    ptrdiff_t AppendFormat(const char* format); // gives the number of packers, or -1
    size_t Pack(void* buffer, PackArguments& arguments) const override;

private:
    Array<const Packer*> packers_;
};

// What "%s" has packed. Numbers are read with the reader's own functions.
std::string_view UnpackString(ByteReader& reader);

}
