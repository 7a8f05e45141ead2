#include "system/settings.h"

#include "system/errors.h"
#include "system/files.h"
#include "system/ini.h"
#include "system/path.h"
#include "system/process.h"
#include "system/text.h"

#include <algorithm>
#include <cerrno>
#include <mutex>
#include <utility>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

// All settings are in one file:
//   [Kavor/KvOS Simulator/Settings]
//   UseWinPcap=number:1
//   WinPcapDevice=text:eth0
//   Key=binary:00ff17
namespace settings {
namespace {

constexpr std::string_view numberType = "number:", textType = "text:", binaryType = "binary:";
constexpr std::string_view hexDigits = "0123456789abcdef";

// A character that has a meaning in the file becomes "%" and two digits.
std::string escape(std::string_view plain, std::string_view special) {
    std::string result;
    for (size_t position = 0; position < plain.size(); ++position) {
        const char c = plain[position];
        const bool atEnd = position == 0 || position + 1 == plain.size();
        if (uint8_t(c) < 0x20 || c == '%' || special.find(c) != special.npos || (atEnd && c == ' '))
            result.append({'%', hexDigits[uint8_t(c) >> 4], hexDigits[c & 15]});
        else
            result += c;
    }
    return result;
}

std::optional<std::vector<uint8_t>> fromHex(std::string_view digits) {
    std::vector<uint8_t> bytes;
    for (; digits.size() >= 2; digits.remove_prefix(2)) {
        const size_t high = hexDigits.find(digits[0]), low = hexDigits.find(digits[1]);
        if (high == digits.npos || low == digits.npos) return {};
        bytes.push_back(uint8_t(high << 4 | low));
    }
    return digits.empty() ? std::optional(bytes) : std::nullopt;
}

std::string unescape(std::string_view escaped) {
    std::string result;
    for (size_t position = 0; position < escaped.size(); ++position) {
        const auto byte = escaped[position] == '%' ? fromHex(escaped.substr(position + 1, 2)) : std::nullopt;
        if (byte && !byte->empty()) {
            result += char(byte->front());
            position += 2;
        } else {
            result += escaped[position];
        }
    }
    return result;
}

// A value without a name (a key's default value) has this one in the file.
std::string valueName(std::string_view name) { return name.empty() ? "%" : escape(name, "=[;"); }

bool isBelow(std::string_view section, std::string_view key) {
    return section.size() > key.size() && section[key.size()] == '/' &&
           text::sameName(section.substr(0, key.size()), key);
}

bool isUnchanged(const struct stat& a, const struct stat& b) {
    return a.st_dev == b.st_dev && a.st_ino == b.st_ino && a.st_size == b.st_size &&
           a.st_mtim.tv_sec == b.st_mtim.tv_sec && a.st_mtim.tv_nsec == b.st_mtim.tv_nsec;
}

// The file as it was read last. It stays open, so that no newer file can look like it, but not on SMB, where it
// would be in the way of that one. There it is read again before each change, for the drive tells late of another's.
class Store {
public:
    static Store& instance() {
        static Store store;
        return store;
    }

    void useFolder(std::string_view folder) {
        const std::lock_guard guard(mutex_);
        folder_ = path::join(folder, "");
        forget();
    }

    std::string folder() {
        const std::lock_guard guard(mutex_);
        return folder_.empty() ? files::knownFolder(files::KnownFolder::configuration) + "kavor/" : folder_;
    }

    template <class Read> auto read(Read read) {
        const std::lock_guard guard(mutex_);
        try {
            if (!changing_) refresh();
        } catch (const errors::SystemError&) { // settings that can't be read are missing
            forget();
        }
        return read(std::as_const(content_));
    }

    void change(const std::function<void(ini::File&)>& change) {
        const std::lock_guard guard(mutex_);
        if (changing_) return change(content_);
        process::NamedLock lock(folder() + "settings.lock");
        lock.acquire();
        if (opened_ < 0) forget();
        refresh();
        changing_ = true;
        try {
            change(content_);
            changing_ = false;
            content_.save(path());
        } catch (...) {
            changing_ = false;
            forget(); // what is not in the file
            throw;
        }
    }

private:
    std::string path() { return folder() + "settings.ini"; }

    void forget() {
        if (opened_ >= 0) close(opened_);
        opened_ = -1;
        isKnown_ = false;
        content_ = {};
    }

    void refresh() {
        struct stat now;
        if (stat(path().c_str(), &now) != 0) {
            if (errno != ENOENT) throw errors::SystemError(errors::last(), path());
            return forget();
        }
        if (isKnown_ && isUnchanged(now, known_)) return;
        forget();
        opened_ = open(path().c_str(), O_RDONLY | O_CLOEXEC);
        if (opened_ < 0 || fstat(opened_, &known_) != 0) throw errors::SystemError(errors::last(), path());
        content_ = ini::File::parse(files::readText("/proc/self/fd/" + std::to_string(opened_)));
        isKnown_ = true;
        if (files::isOnSmb(path())) close(std::exchange(opened_, -1));
    }

    std::recursive_mutex mutex_;
    std::string folder_;
    ini::File content_;
    int opened_ = -1;
    bool isKnown_ = false;
    struct stat known_;
    bool changing_ = false;
};

std::optional<std::string> find(std::string_view key, std::string_view name, std::string_view type) {
    const auto value =
        Store::instance().read([&](const ini::File& content) { return content.find(key, valueName(name)); });
    if (!value || !value->starts_with(type)) return {};
    return value->substr(type.size());
}

void write(std::string_view key, std::string_view name, std::string_view type, std::string_view value) {
    Store::instance().change(
        [&](ini::File& content) { content.set(key, valueName(name), std::string(type).append(value)); });
}

}

Key::Key(std::string_view path) {
    for (const std::string& name : text::split(path::slashes(path), '/'))
        if (!name.empty()) path_ += (path_.empty() ? "" : "/") + escape(name, "");
}

Key Key::child(std::string_view name) const {
    Key result(name);
    result.path_ = path_ + "/" + result.path_;
    return result;
}

bool Key::exists() const {
    return Store::instance().read([&](const ini::File& content) {
        const auto sections = content.sections();
        return content.hasSection(path_) || std::any_of(sections.begin(), sections.end(),
                                                        [&](const auto& section) { return isBelow(section, path_); });
    });
}

std::vector<std::string> Key::children() const {
    std::vector<std::string> names;
    for (const std::string& section : Store::instance().read([](const ini::File& file) { return file.sections(); })) {
        if (!isBelow(section, path_)) continue;
        const std::string name = unescape(text::split(section.substr(path_.size() + 1), '/').front());
        if (std::none_of(names.begin(), names.end(), [&](const auto& known) { return text::sameName(known, name); }))
            names.push_back(name);
    }
    return names;
}

std::vector<std::string> Key::values() const {
    std::vector<std::string> names = Store::instance().read([&](const ini::File& file) { return file.keys(path_); });
    for (std::string& name : names)
        name = name == "%" ? "" : unescape(name);
    return names;
}

std::optional<int64_t> Key::number(std::string_view name) const {
    const auto value = find(path_, name, numberType);
    return value ? std::optional(text::leadingNumber(*value)) : std::nullopt;
}

std::optional<std::string> Key::text(std::string_view name) const {
    const auto value = find(path_, name, textType);
    return value ? std::optional(unescape(*value)) : std::nullopt;
}

std::optional<std::vector<uint8_t>> Key::binary(std::string_view name) const {
    const auto value = find(path_, name, binaryType);
    return value ? fromHex(*value) : std::nullopt;
}

void Key::set(std::string_view name, int32_t value) { set(name, int64_t(value)); }

void Key::set(std::string_view name, int64_t value) { write(path_, name, numberType, std::to_string(value)); }

void Key::set(std::string_view name, std::string_view value) { write(path_, name, textType, escape(value, "")); }

void Key::set(std::string_view name, std::span<const uint8_t> value) {
    std::string digits;
    for (const uint8_t byte : value)
        digits.append({hexDigits[byte >> 4], hexDigits[byte & 15]});
    write(path_, name, binaryType, digits);
}

void Key::removeValue(std::string_view name) {
    Store::instance().change([&](ini::File& content) { content.remove(path_, valueName(name)); });
}

void Key::remove() {
    Store::instance().change([&](ini::File& content) {
        for (const std::string& section : content.sections())
            if (text::sameName(section, path_) || isBelow(section, path_)) content.removeSection(section);
    });
}

void together(const std::function<void()>& changes) {
    Store::instance().change([&](ini::File&) { changes(); });
}

std::string folder() { return Store::instance().folder(); }

void useFolder(std::string_view folder) { Store::instance().useFolder(folder); }

}
