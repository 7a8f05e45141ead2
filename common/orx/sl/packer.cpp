#include "common/orx/sl/packer.h"

#include "common/orx/err/error.h"

namespace orx::sl {
namespace {

PackArgument take(PackArguments& arguments) {
    if (arguments.empty()) return {};
    const PackArgument first = arguments.front();
    arguments = arguments.subspan(1);
    return first;
}

size_t write(void* buffer, const void* bytes, size_t size) {
    if (buffer) bytes ? std::memcpy(buffer, bytes, size) : std::memset(buffer, 0, size);
    return size;
}

template <class T> size_t Pack(void* buffer, PackArguments& arguments) {
    const PackArgument argument = take(arguments);
    const T value = std::floating_point<T> ? T(argument.real) : T(argument.integer);
    return write(buffer, &value, sizeof value);
}

template <class C> size_t PackStringBase(void* buffer, PackArguments& arguments) {
    const PackArgument argument = take(arguments);
    const C* const p = static_cast<const C*>(argument.pointer);
    const size_t limit = !p ? 0 : sizeof(C) == 1 ? argument.narrowLength : argument.wideLength;
    size_t length = 0; // a zero inside the text ends it, as it will for the reader
    while (length < limit && p[length] != 0)
        ++length;
    write(buffer, nullptr, (length + 1) * sizeof(C));
    return write(buffer, p, length * sizeof(C)) + sizeof(C);
}

size_t PackPtrSize(void* buffer, PackArguments& arguments) {
    const void* const bytes = take(arguments).pointer;
    return write(buffer, bytes, std::min<size_t>(take(arguments).integer, ref::maxAllocation));
}

size_t PackLastError(void* buffer, PackArguments&) {
    const err::ErrorRef error = err::GetLastError();
    return write(buffer, error.GetBytes().GetData(), error.GetSize());
}

template <auto rule> class PackerImpl final : public Packer {
public:
    static const Packer* GetSingleton() {
        static constexpr PackerImpl packer{};
        return &packer;
    }
    size_t Pack(void* buffer, PackArguments& arguments) const override { return rule(buffer, arguments); }
};

const Packer* packerOf(char letter) {
    const auto isOneOf = [&](std::string_view letters) { return letters.find(letter) != npos; };
    if (isOneOf("diouxXDZp")) return PackerImpl<Pack<uint32_t>>::GetSingleton();
    if (isOneOf("eEfgG")) return PackerImpl<Pack<double>>::GetSingleton();
    if (isOneOf("cB")) return PackerImpl<Pack<uint8_t>>::GetSingleton();
    if (isOneOf("CW")) return PackerImpl<Pack<uint16_t>>::GetSingleton();
    if (letter == 's') return PackerImpl<PackStringBase<char>>::GetSingleton();
    if (letter == 'S') return PackerImpl<PackStringBase<char16_t>>::GetSingleton();
    if (letter == 'P') return PackerImpl<PackPtrSize>::GetSingleton();
    if (letter == 'R') return PackerImpl<PackLastError>::GetSingleton();
    return nullptr;
}

}

ptrdiff_t PackerSeq::AppendFormat(const char* format) {
    for (const char* at = format; at && *at; ++at) {
        if (at[0] != '%' || at[1] == 0) continue;
        const Packer* const packer = packerOf(*++at);
        if (packer && !packers_.Append(packer)) return -1;
    }
    return ptrdiff_t(packers_.GetCount());
}

size_t PackerSeq::Pack(void* buffer, PackArguments& arguments) const {
    size_t size = 0;
    for (const Packer* packer : packers_)
        size += packer->Pack(buffer ? static_cast<char*>(buffer) + size : nullptr, arguments);
    return size;
}

std::string_view UnpackString(ByteReader& reader) {
    const std::string_view rest = textOf(ByteReader(reader).readBytes(reader.left()));
    const std::string_view text = rest.substr(0, rest.find('\0'));
    reader.skip(text.size() + 1);
    return text;
}

}
