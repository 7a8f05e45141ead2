#pragma once
// The walk over a section: records one behind the other, some followed by counted lists.

#include "system/bytes.h"

namespace container {

// Hands each record to `use`, with the reader for what follows it. False when the section ends inside one.
template <Plain Record, class Use> [[nodiscard]] bool forEachRecord(std::span<const uint8_t> section, Use&& use) {
    ByteReader reader(section);
    while (reader.left()) {
        auto record = reader.read<Record>();
        if (!reader.failed()) use(record, reader);
    }
    return !reader.failed();
}

// A counted list that follows a record; an impossible count gives none and fails the reader.
template <Plain Record> std::vector<Record> readList(ByteReader& reader, uint32_t count) {
    auto bytes = reader.readBytes(uint64_t(count) * sizeof(Record));
    std::vector<Record> records(bytes.size() / sizeof(Record));
    if (!bytes.empty()) std::memcpy(static_cast<void*>(records.data()), bytes.data(), bytes.size());
    return records;
}

}
