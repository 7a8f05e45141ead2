#pragma once
// Files that a project adds to its application: pages, pictures, fonts. They lie in the application's image.

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

class Device;
class Image;

struct ResourceFile {
    uint32_t address = 0; // of its first byte, counted from the image's start
    std::span<const uint8_t> bytes;
};

// Names are compared without regard to the case of A to Z.
std::optional<ResourceFile> ResourceFileLookup(const Image& image, std::string_view name);
// For web pages: "/" in the name stands for any character, and a file of 64 KB or more is cut to 65534 bytes.
std::optional<ResourceFile> ResourceFileFind(const Image& image, std::string_view name);

// The one resource file that the application reads at a time.
class OpenResourceFile {
public:
    explicit OpenResourceFile(Device& device);

    void open(std::string_view name); // nothing is open after a name that no file has
    const ResourceFile& file() const { return file_; }
    uint32_t size() const { return uint32_t(file_.bytes.size()); }

    // Of the next byte to read: from 1 to size + 1, or 0 in an empty file.
    uint32_t pointer() const { return pointer_; }
    void setPointer(uint32_t position);

    std::string_view read(uint32_t most);
    // Where the pattern begins for the n-th time from `start` on; 0 when it doesn't.
    uint32_t find(uint32_t start, std::string_view pattern, uint16_t occurrence) const;

private:
    const Image& image_;
    ResourceFile file_;
    uint32_t pointer_ = 0;
};
