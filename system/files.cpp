#include "system/files.h"

#include "system/bytes.h"
#include "system/path.h"
#include "system/text.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <utility>

#include <dlfcn.h>
#include <fcntl.h>
#include <linux/magic.h>
#include <pwd.h>
#include <sys/stat.h>
#include <sys/statfs.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace files {
namespace {

constexpr size_t bufferSize = 1 << 16;
constexpr int mostLinks = 40;             // in a row, as the system has it
constexpr int64_t mostToRead = INT32_MAX; // at once: texts and buffers are counted in 32 bits

// The system would take only what stands before the zero, which is another file.
bool hasZero(std::string_view path) { return path.find('\0') != path.npos; }

std::optional<struct stat> status(const std::string& path) {
    struct stat result;
    if (stat(path.c_str(), &result) != 0) return {};
    return result;
}

std::optional<struct stat> statusInAnyCase(std::string_view path) {
    if (hasZero(path)) return {};
    const auto found = status(path::slashes(path));
    return found ? found : status(resolve(path));
}

bool entryExists(const std::string& path) { // also a link that leads nowhere
    struct stat result;
    return lstat(path.c_str(), &result) == 0;
}

// A file that is missing because its folder is missing has a code of its own.
[[noreturn]] void fail(const std::string& path, int error = errno) {
    const std::string folder(path::folderOf(path));
    const bool noFolder = error == ENOENT && !folder.empty() && !status(folder);
    throw errors::SystemError(noFolder ? errors::pathNotFound : errors::fromErrno(error), path);
}

// EIO doesn't say whether something was read or written.
[[noreturn]] void failToWrite(const std::string& path) {
    if (errno == EIO) throw errors::SystemError(errors::writeFault, path);
    fail(path);
}

// Names in the order of a folder's listing: case counts only between names that are otherwise equal.
bool listedBefore(const std::string& a, const std::string& b) {
    const int order = text::compareNames(a, b);
    return order != 0 ? order < 0 : a < b;
}

std::string entryInAnyCase(const std::string& folder, std::string_view name) {
    std::string first;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folder.empty() ? "." : folder, error), end; !error && entry != end;
         entry.increment(error)) {
        std::string candidate = entry->path().filename().string();
        if (text::sameName(candidate, name) && (first.empty() || candidate < first)) first = std::move(candidate);
    }
    return first;
}

bool isLink(const std::string& path) {
    struct stat result;
    return lstat(path.c_str(), &result) == 0 && S_ISLNK(result.st_mode);
}

int openResolved(const std::string& real, int flags) {
    const bool isOnlyRead = (flags & O_ACCMODE) == O_RDONLY;
    const int descriptor = open(real.c_str(), flags | O_CLOEXEC | (isOnlyRead ? O_NONBLOCK | O_NOCTTY : 0), 0666);
    if (descriptor < 0) fail(real);
    struct stat information;
    if (isOnlyRead && fstat(descriptor, &information) == 0 && !S_ISREG(information.st_mode) &&
        !S_ISDIR(information.st_mode)) {
        close(descriptor);
        fail(real, EACCES);
    }
    return descriptor;
}

class Descriptor {
public:
    Descriptor(const std::string& path, int flags) : value_(openResolved(path, flags)) {}
    ~Descriptor() { close(value_); }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;
    operator int() const { return value_; }

private:
    int value_;
};

void writeAll(int descriptor, const void* bytes, size_t size, const std::string& path) {
    const char* from = static_cast<const char*>(bytes);
    while (size > 0) {
        const ssize_t written = write(descriptor, from, size);
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) failToWrite(path);
        from += written;
        size -= size_t(written);
    }
}

template <class Content> Content readAll(std::string_view path) {
    const std::string real = resolve(path);
    const Descriptor file(real, O_RDONLY);
    struct stat information;
    if (fstat(file, &information) != 0) fail(real);
    if (information.st_size > mostToRead) fail(real, ENOMEM);
    Content content;
    // More than the size, so that the end shows without another read, and a large file can grow a little in its place.
    // The system's own lists show no size, and a line can be lost between two reads: the first has room for a page, the
    // most that one gets.
    content.resize(size_t(information.st_size + information.st_size / 4096) + (information.st_size ? 1 : 4096));
    size_t size = 0;
    while (true) {
        if (size > mostToRead) fail(real, ENOMEM); // some of the system's own files have no end
        if (size == content.size()) content.resize(size + bufferSize);
        const ssize_t got = ::read(file, content.data() + size, content.size() - size);
        if (got < 0 && errno == EINTR) continue;
        if (got < 0) fail(real);
        if (got == 0) break;
        size += size_t(got);
    }
    content.resize(size);
    return content;
}

// Where a chain of links ends; the file there may still be missing.
std::string followLinks(std::string path) {
    for (int links = 0; links < mostLinks; ++links) {
        std::error_code notALink;
        const std::string next = std::filesystem::read_symlink(path, notALink).string();
        if (notALink) return path;
        path = next.starts_with('/') ? next : std::string(path::folderOf(path)) + next;
    }
    fail(path, ELOOP);
}

// Whether the system would delete the file and refuse the one that is to take its place.
bool mustLeaveFirst(const std::string& path) {
    if (!isOnSmb(path)) return false;
    const int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) return false;
    fcntl(descriptor, F_SETSIG, SIGURG); // else whoever opens it in this moment ends this program
    const bool isInUse = fcntl(descriptor, F_SETLEASE, F_WRLCK) != 0;
    close(descriptor);
    return isInUse;
}

std::string runningFile() { return std::filesystem::read_symlink("/proc/self/exe").string(); }
const std::string startedFrom = runningFile();

// Those whom the file names besides its owner and group.
void copyAccessList(const std::string& from, int to) {
    constexpr const char* name = "system.posix_acl_access";
    char list[4096];
    const ssize_t size = getxattr(from.c_str(), name, list, sizeof list);
    size > 0 ? fsetxattr(to, name, list, size_t(size), 0)
             : fremovexattr(to, name); // which its folder may have given it
}

std::string homeFolder() {
    if (const char* home = std::getenv("HOME"); home && *home == '/') return home;
    const passwd* user = getpwuid(getuid());
    return user && user->pw_dir ? user->pw_dir : "/";
}

std::string absoluteVariable(const char* name, const std::string& missing) {
    const char* value = std::getenv(name);
    return value && *value == '/' ? value : missing;
}

// user-dirs.dirs has lines like XDG_DOCUMENTS_DIR="$HOME/Documents"
std::string documentsFolder() {
    const std::string userFolders = knownFolder(KnownFolder::configuration) + "user-dirs.dirs";
    std::string result = homeFolder() + "/Documents";
    if (!isFile(userFolders)) return absoluteVariable("XDG_DOCUMENTS_DIR", result);
    for (const std::string& line : text::split(readText(userFolders), '\n')) {
        constexpr std::string_view start = "XDG_DOCUMENTS_DIR=\"", home = "$HOME";
        std::string_view value = text::trim(line);
        if (!value.starts_with(start) || !value.ends_with('"')) continue;
        value = value.substr(start.size(), value.size() - start.size() - 1);
        if (value.starts_with(home))
            result = homeFolder().append(value.substr(home.size()));
        else if (value.starts_with('/'))
            result = value;
    }
    return absoluteVariable("XDG_DOCUMENTS_DIR", result);
}

}

std::string resolve(std::string_view path) {
    if (hasZero(path)) throw errors::SystemError(errors::invalidName, path);
    const std::string written = path::slashes(path);
    if (written.empty() || entryExists(written)) return written;
    std::string found;
    size_t position = 0;
    while (position < written.size()) {
        const size_t end = std::min(written.find('/', position), written.size());
        const std::string name = written.substr(position, end - position);
        if (!name.empty() && !entryExists(found + name)) {
            const std::string other = entryInAnyCase(found, name);
            if (other.empty()) return found + written.substr(position);
            found += other;
        } else {
            found += name;
        }
        if (end < written.size()) found += '/';
        position = end + 1;
    }
    return found;
}

std::string find(std::string_view path) {
    if (hasZero(path)) return {};
    std::string real = resolve(path);
    return status(real) ? real : std::string();
}

std::string target(std::string_view path) {
    std::string rest = resolve(path), real;
    if (!path::isAbsolute(rest)) rest = path::join(currentFolder(), rest); // which may have gone
    for (int links = 0; !rest.empty();) {
        const size_t end = std::min(rest.find('/'), rest.size());
        const std::string name = rest.substr(0, end);
        rest.erase(0, end + 1);
        if (name.empty() || name == ".") continue;
        if (name == "..") {
            real.erase(std::min(real.rfind('/'), real.size()));
            continue;
        }
        std::error_code notALink;
        const std::string next = std::filesystem::read_symlink(real + '/' + name, notALink).string();
        if (notALink) {
            (real += '/') += name;
            continue;
        }
        if (++links > mostLinks) fail(std::string(path), ELOOP);
        if (next.starts_with('/')) real.clear();
        rest = next + '/' + rest;
    }
    return real.empty() ? "/" : real;
}

bool exists(std::string_view path) { return statusInAnyCase(path).has_value(); }

bool isFile(std::string_view path) {
    const auto found = statusInAnyCase(path);
    return found && !S_ISDIR(found->st_mode);
}

bool isFolder(std::string_view path) {
    const auto found = statusInAnyCase(path);
    return found && S_ISDIR(found->st_mode);
}

bool isSameFile(std::string_view a, std::string_view b) {
    const auto first = statusInAnyCase(a), second = statusInAnyCase(b);
    return first && second && first->st_dev == second->st_dev && first->st_ino == second->st_ino;
}

uint64_t size(std::string_view path) {
    const std::string real = resolve(path);
    const auto found = status(real);
    if (!found) fail(real);
    return uint64_t(found->st_size);
}

std::optional<Times> times(std::string_view path) {
    const auto found = statusInAnyCase(path);
    if (!found) return {};
    const auto nanoseconds = [](const timespec& time) { return int64_t(time.tv_sec) * 1'000'000'000 + time.tv_nsec; };
    return Times{nanoseconds(found->st_mtim), nanoseconds(found->st_ctim), found->st_ino};
}

std::optional<int64_t> lastWriteTime(std::string_view path) {
    const auto found = times(path);
    return found ? std::optional(found->written) : std::nullopt;
}

bool isOnSmb(const std::string& path) {
    struct statfs drive;
    return statfs(path.c_str(), &drive) == 0 && uint32_t(drive.f_type) == SMB2_SUPER_MAGIC;
}

std::vector<uint8_t> read(std::string_view path) { return readAll<std::vector<uint8_t>>(path); }
std::string readText(std::string_view path) { return readAll<std::string>(path); }

void replace(std::string_view path, std::span<const uint8_t> content, Links links) {
    Replacement file(path, links);
    file.write(content);
    file.commit();
}

void replace(std::string_view path, std::string_view content, Links links) { replace(path, bytesOf(content), links); }

Replacement::Replacement(std::string_view path, Links links)
    : target_(links == Links::follow ? followLinks(resolve(path)) : resolve(path)) {
    const auto old = links == Links::replace && isLink(target_) ? std::nullopt : status(target_);
    if (old && access(target_.c_str(), W_OK) != 0) fail(target_);
    if (old && !S_ISREG(old->st_mode)) { // a device or pipe is written to, never replaced
        descriptor_ = open(target_.c_str(), O_WRONLY | O_CLOEXEC | O_NONBLOCK); // or a pipe waits for its reader
        if (descriptor_ < 0) fail(target_);
        fcntl(descriptor_, F_SETFL, 0);
        return;
    }
    static std::atomic<unsigned> count;
    do {
        temporary_ = text::format("%s.new-%d-%u", path::folderOf(target_), getpid(), count++);
        descriptor_ = open(temporary_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    } while (descriptor_ < 0 && errno == EEXIST);
    if (descriptor_ < 0) fail(target_);
    if (old) {
        // Only root can give a file to its old owner, but whoever belongs to its group can leave it to that.
        if (fchown(descriptor_, old->st_uid, old->st_gid) != 0 && fchown(descriptor_, uid_t(-1), old->st_gid) != 0)
            errno = 0;
        fchmod(descriptor_, old->st_mode & 07777);
        copyAccessList(target_, descriptor_);
    }
}

Replacement::~Replacement() {
    if (descriptor_ >= 0) close(descriptor_);
    if (!temporary_.empty()) unlink(temporary_.c_str());
}

void Replacement::write(std::span<const uint8_t> bytes) {
    if (buffer_.size() + bytes.size() > bufferSize) flush();
    if (bytes.size() > bufferSize)
        writeAll(descriptor_, bytes.data(), bytes.size(), target_);
    else
        buffer_.insert(buffer_.end(), bytes.begin(), bytes.end());
}

void Replacement::flush() {
    writeAll(descriptor_, buffer_.data(), buffer_.size(), target_);
    buffer_.clear();
}

void Replacement::commit(Content content) {
    flush();
    if (!temporary_.empty() && content == Content::unique && fdatasync(descriptor_) != 0) failToWrite(target_);
    if (close(std::exchange(descriptor_, -1)) != 0) failToWrite(target_);
    if (temporary_.empty()) return;
    const std::string old = temporary_ + '~'; // gone as soon as nobody reads it any more
    const bool hasLeft = mustLeaveFirst(target_) && rename(target_.c_str(), old.c_str()) == 0;
    if (rename(temporary_.c_str(), target_.c_str()) != 0) {
        const int error = errno;
        if (hasLeft) rename(old.c_str(), target_.c_str());
        fail(target_, error);
    }
    if (hasLeft) unlink(old.c_str());
    temporary_.clear();
}

void append(std::string_view path, std::string_view text) {
    const std::string real = resolve(path);
    const Descriptor file(real, O_WRONLY | O_APPEND | O_CREAT);
    writeAll(file, text.data(), text.size(), real);
}

void remove(std::string_view path) {
    const std::string real = resolve(path);
    if (unlink(real.c_str()) != 0 && errno != ENOENT && errno != ENOTDIR) fail(real);
}

void makeFolders(std::string_view path) {
    const std::string real(path::withoutEndSeparators(resolve(path)));
    std::error_code error;
    std::filesystem::create_directories(real, error);
    if (error) fail(real, error.value());
}

std::vector<std::string> list(std::string_view folder, std::string_view pattern) {
    if (hasZero(folder)) return {};
    const std::string real = path::join(resolve(folder.empty() ? "." : folder), "");
    std::vector<std::string> names;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(real, error), end; !error && entry != end; entry.increment(error)) {
        std::string name = entry->path().filename().string();
        if (path::matches(name, pattern)) names.push_back(std::move(name));
    }
    std::sort(names.begin(), names.end(), listedBefore);
    for (std::string& name : names) {
        const auto found = status(real + name);
        if (found && S_ISDIR(found->st_mode)) name += '/';
    }
    return names;
}

Input::Input(std::string_view path) : path_(resolve(path)), descriptor_(openResolved(path_, O_RDONLY)) {}

Input::~Input() { close(descriptor_); }

uint64_t Input::size() const {
    struct stat information;
    if (fstat(descriptor_, &information) != 0) fail(path_);
    return uint64_t(information.st_size);
}

size_t Input::read(uint64_t offset, std::span<uint8_t> bytes) const {
    size_t size = 0;
    while (size < bytes.size()) {
        const ssize_t got = pread(descriptor_, bytes.data() + size, bytes.size() - size, off_t(offset + size));
        if (got < 0 && errno == EINTR) continue;
        if (got < 0) fail(path_);
        if (got == 0) break;
        size += size_t(got);
    }
    return size;
}

int openDescriptor(std::string_view path, int flags) { return openResolved(resolve(path), flags); }

std::string currentFolder() {
    std::error_code error;
    const std::string folder = std::filesystem::current_path(error).string();
    if (error) fail(".", error.value());
    return folder;
}

void changeFolder(std::string_view path) {
    const std::string real = resolve(path);
    if (chdir(real.c_str()) != 0) fail(real);
}

std::string programPath() {
    // A program that was replaced while it runs has left its file, which may have any name since; its successor has the
    // old one. Only when the whole folder has moved does the running file lead to it.
    const std::string now = runningFile();
    return entryExists(startedFrom) || !entryExists(now) ? startedFrom : now;
}

std::string programFolder() {
    // This library lies there too; the running program may be a test from elsewhere.
    Dl_info library{};
    dladdr(reinterpret_cast<void*>(&programFolder), &library);
    return std::string(path::folderOf(path::full(library.dli_fname ? library.dli_fname : programPath())));
}

std::string knownFolder(KnownFolder folder) {
    switch (folder) {
    case KnownFolder::home: return path::join(homeFolder(), "");
    case KnownFolder::documents: return path::join(documentsFolder(), "");
    case KnownFolder::configuration:
        return path::join(absoluteVariable("XDG_CONFIG_HOME", homeFolder() + "/.config"), "");
    case KnownFolder::temporary: return path::join(absoluteVariable("TMPDIR", "/tmp"), "");
    }
    return {};
}

}
