#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace vexa {

// What a file said when the IDE last read, wrote or asked about it. Its date doesn't tell: the file that takes its
// place may be of the same date or an older one, and one that was only touched says what it did.
class KnownFile {
public:
    // Whether it says something else now, which is known from then on. Nothing has changed when it is missing or can't
    // be read. Of a file that is larger than what the IDE shows, only the size counts: reading it may take minutes.
    bool noticeChange(const std::string& path, uint64_t mostBytes = INT32_MAX);
    // The document now says the same. When the user keeps it although the file has changed, it doesn't any more.
    void adopt() { adopted_ = digest_; }
    void adopt(const std::string& path, uint64_t mostBytes = INT32_MAX); // which was just read or written
    bool isAdopted() const { return adopted_ == digest_; }
    void forget() { lastTouched_ = 0, digest_ = 0; } // so that it is noticed again
    // Whether saving the document would lose what the file says.
    bool holdsOther(const std::string& path, uint64_t mostBytes = INT32_MAX) const;

private:
    int64_t lastTouched_ = 0; // until it is touched again it needn't be read
    size_t digest_ = 0, adopted_ = 0;
};

}
