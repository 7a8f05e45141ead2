#pragma once
// The user's settings: a tree of keys with typed values, shared by all programs and seen by them at once.

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace settings {

// A key is named by its path: settings::Key("Kavor/KvOS Simulator/Settings"). It need not exist; names don't regard
// case. Reading a missing value, or one of another type, gives none. Writes are whole and on disk when they return;
// they throw a SystemError when they fail.
class Key {
public:
    explicit Key(std::string_view path);
    Key child(std::string_view name) const;
    const std::string& path() const { return path_; }

    bool exists() const;
    std::vector<std::string> children() const;
    std::vector<std::string> values() const;

    std::optional<int64_t> number(std::string_view name) const; // 32 or 64 bits
    std::optional<std::string> text(std::string_view name) const;
    std::optional<std::vector<uint8_t>> binary(std::string_view name) const;

    void set(std::string_view name, int32_t value);
    void set(std::string_view name, int64_t value);
    void set(std::string_view name, std::string_view value);
    void set(std::string_view name, const char* value) { set(name, std::string_view(value)); }
    void set(std::string_view name, std::span<const uint8_t> value);
    void removeValue(std::string_view name);
    void remove(); // with everything below it

private:
    std::string path_;
};

// Writes a whole group of changes at once: all of them are stored or, when `changes` throws, none.
void together(const std::function<void()>& changes);

std::string folder(); // where the settings lie, ending with "/"
// Another folder than the user's own, for tests.
void useFolder(std::string_view folder);

}
