#pragma once
// Little-endian bytes from and for the outside. Reading never leaves its range: a reader that ran out gives zeros and
// stays failed, so that a record can be read as a whole and checked once.

#include <bit>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <type_traits>
#include <vector>

static_assert(std::endian::native == std::endian::little);

// Numbers and packed records: their bytes are their value.
template <class T>
concept Plain = std::is_trivially_copyable_v<T>;

class ByteReader {
public:
    explicit ByteReader(std::span<const uint8_t> bytes) : bytes_(bytes) {}

    // One number or packed record.
    template <Plain T> T read() {
        T value{};
        if (const uint8_t* from = take(sizeof(T))) std::memcpy(static_cast<void*>(&value), from, sizeof(T));
        return value;
    }
    std::span<const uint8_t> readBytes(uint64_t count) {
        const uint8_t* from = take(count);
        return from ? std::span(from, size_t(count)) : std::span<const uint8_t>();
    }
    void skip(uint64_t count) { take(count); }
    void seek(uint64_t position) {
        if (position > bytes_.size())
            failed_ = true;
        else
            position_ = size_t(position);
    }

    size_t position() const { return position_; }
    size_t left() const { return failed_ ? 0 : bytes_.size() - position_; }
    bool failed() const { return failed_; }

private:
    const uint8_t* take(uint64_t count) {
        if (failed_ || count > bytes_.size() - position_) {
            failed_ = true;
            return nullptr;
        }
        const uint8_t* from = bytes_.data() + position_;
        position_ += size_t(count);
        return from;
    }

    std::span<const uint8_t> bytes_;
    size_t position_ = 0;
    bool failed_ = false;
};

// A range of `size` bytes at `offset` lies inside `total` bytes; an empty one may lie at the end.
constexpr bool rangeInside(uint64_t offset, uint64_t size, uint64_t total) {
    return offset <= total && size <= total - offset;
}

template <Plain T> void appendBytes(std::vector<uint8_t>& target, const T& value) {
    const size_t start = target.size();
    target.resize(start + sizeof(T));
    std::memcpy(target.data() + start, &value, sizeof(T));
}
inline void appendBytes(std::vector<uint8_t>& target, std::span<const uint8_t> bytes) {
    target.insert(target.end(), bytes.begin(), bytes.end());
}

inline std::span<const uint8_t> bytesOf(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}
inline std::string_view textOf(std::span<const uint8_t> bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}
