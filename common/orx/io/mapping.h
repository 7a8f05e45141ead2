#pragma once
// A range of a file's bytes in memory.

#include "common/orx/io/file.h"

namespace orx::io {

constexpr size_t toTheEnd = size_t(-1);

class Mapping {
public:
    Mapping() = default;
    ~Mapping() { Close(); }
    Mapping(const Mapping&) = delete;
    Mapping& operator=(const Mapping&) = delete;

    // Gives the byte at the offset, or null. Of the flags only ReadOnly counts: such a range has to lie inside the
    // file, any other makes the file grow. An empty range, as that of an empty file, is no failure.
    void* Open(File& file, uint64_t offset = 0, size_t size = toTheEnd, unsigned flags = 0);
    void Close();

    void* GetData() const { return p_; }
    size_t GetSize() const { return size_; }
    std::string_view GetView() const { return {p_, size_}; }

private:
    bool MapView(const File& file, uint64_t offset, size_t size, unsigned flags);

    char* p_ = nullptr;
    size_t size_ = 0;
    char* viewBase_ = nullptr; // the start of the page that holds the first byte
};

class MappedFile {
public:
    bool Open(std::string_view path, uint64_t offset = 0, size_t size = toTheEnd, unsigned flags = ReadOnly);
    void Close();
    bool IsOpen() const { return file_.IsOpen(); }

    void* GetData() const { return mapping_.GetData(); }
    size_t GetSize() const { return mapping_.GetSize(); }
    std::string_view GetView() const { return mapping_.GetView(); }

private:
    File file_;
    Mapping mapping_;
};

}
