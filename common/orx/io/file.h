#pragma once
// An open file. Paths are found in any case; a failure leaves its Win32 code as the thread's last error.

#include "common/orx/sl/string.h"

namespace orx::io {

// Without ReadOnly and OpenExisting a missing file is created.
enum FileFlag : unsigned {
    ReadOnly = 0x01,
    WriteOnly = 0x02,
    OpenExisting = 0x04,
    Exclusive = 0x08,  // an advisory lock: another exclusive open fails with error 32
    ShareWrite = 0x10, // without effect: files are always shared
    DeleteOnClose = 0x20,
    Asynchronous = 0x40, // without effect
    Clear = 0x80,
};

class File {
public:
    File() = default;
    ~File() { Close(); }
    File(const File&) = delete;
    File& operator=(const File&) = delete;

    bool Open(std::string_view path, unsigned flags = 0);
    bool Create(std::string_view path, int systemFlags); // with the flags of open(2)
    void Close();
    bool IsOpen() const { return descriptor_ != -1; }
    int GetDescriptor() const { return descriptor_; }

    // At the current position. Both give the number of bytes, or -1.
    ptrdiff_t Read(void* buffer, size_t size);
    ptrdiff_t Write(const void* buffer, size_t size);

    int64_t GetSize() const;
    bool SetSize(uint64_t size); // keeps the position

private:
    bool Prepare(std::string_view path, unsigned flags);

    int descriptor_ = -1;
    std::string doomedPath_;
};

}
