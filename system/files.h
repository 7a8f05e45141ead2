#pragma once
// Files and folders. A path that does not exist as written is looked up without regard to case, one folder after the
// other, the first match in sorted order; a file found so is also the one that is written. Failures throw a SystemError
// unless a function says otherwise.

#include "system/errors.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace files {

// The path under which the file or folder really exists, or an empty text.
std::string find(std::string_view path);
// Where the path leads through all its links, with the real names of all its folders. What is missing counts as a
// folder that will be made, for a link may lead through it.
std::string target(std::string_view path);
// The path to open or create: what exists, else the last name as written in the folder that exists.
std::string resolve(std::string_view path);

bool exists(std::string_view path); // file or folder
bool isFile(std::string_view path);
bool isFolder(std::string_view path);
bool isSameFile(std::string_view a, std::string_view b); // whatever their names are; both must exist
uint64_t size(std::string_view path);
// Nanoseconds since 1970. A file that was copied may keep its old date; when it came, or was last renamed or written
// here, only the other one tells. Files that came in one moment have both in common, but not the number.
struct Times {
    int64_t written = 0, changed = 0;
    uint64_t number = 0;
};
std::optional<Times> times(std::string_view path); // none when the file can't be read
std::optional<int64_t> lastWriteTime(std::string_view path);

bool isOnSmb(const std::string& path); // a network drive where a file that is open is in the way of the next one

std::vector<uint8_t> read(std::string_view path); // fails beyond 2 GB
std::string readText(std::string_view path);

// A file that the user saves may be a link to another. What a tool writes by itself into a project, which may be a
// stranger's, replaces the link.
enum class Links { follow, replace };

// Writes the whole file beside the target and renames it: whatever goes wrong, the old or the new file is there.
// Permissions are kept.
void replace(std::string_view path, std::span<const uint8_t> content, Links links = Links::follow);
void replace(std::string_view path, std::string_view content, Links links = Links::follow);

// The same for a file that is written piece by piece. Without commit() the old file stays.
class Replacement {
public:
    explicit Replacement(std::string_view path, Links links = Links::follow);
    ~Replacement();
    Replacement(const Replacement&) = delete;
    Replacement& operator=(const Replacement&) = delete;
    void write(std::span<const uint8_t> bytes);
    // What can be made again needn't wait for the disk; a power failure may leave it damaged.
    enum class Content { unique, renewable };
    void commit(Content content = Content::unique);

private:
    void flush();
    std::string target_, temporary_;
    std::vector<uint8_t> buffer_;
    int descriptor_ = -1;
};

void append(std::string_view path, std::string_view text); // for logs; creates the file
void remove(std::string_view path);                        // a missing file is no failure
void makeFolders(std::string_view path);

// The names in a folder that match the pattern, sorted; folders have a "/" at the end. Empty for a missing folder.
std::vector<std::string> list(std::string_view folder, std::string_view pattern = "*");

// A file that is read piece by piece.
class Input {
public:
    explicit Input(std::string_view path);
    ~Input();
    Input(const Input&) = delete;
    Input& operator=(const Input&) = delete;
    uint64_t size() const;
    // Fills the bytes from an offset of the file and returns how many there were.
    size_t read(uint64_t offset, std::span<uint8_t> bytes) const;

private:
    std::string path_;
    int descriptor_;
};

// open(2) with these flags; the descriptor closes on exec, and is the caller's to close. Everything that is only read
// is opened here: devices and pipes, which may never end or never begin, are refused.
int openDescriptor(std::string_view path, int flags);

std::string currentFolder();
void changeFolder(std::string_view path);
std::string programPath();   // of the running program
std::string programFolder(); // where programs and component libraries lie, ending with "/"

enum class KnownFolder { home, documents, configuration, temporary };
std::string knownFolder(KnownFolder folder); // ends with "/"; XDG's variables and user-dirs are honoured

}
