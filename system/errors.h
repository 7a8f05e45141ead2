#pragma once
// Failures of the operating system, under the Win32 codes and English texts that messages and results carry.

#include "system/types.h"

#include <stdexcept>
#include <string>
#include <string_view>

namespace errors {

// The codes that the system's messages and results use.
enum Code : LONG {
    success = 0,
    fileNotFound = 2,
    pathNotFound = 3,
    tooManyOpenFiles = 4,
    accessDenied = 5,
    invalidHandle = 6,
    notEnoughMemory = 8,
    badFormat = 11,
    invalidData = 13,
    outOfMemory = 14,
    notReady = 21,
    writeFault = 29,
    generalFailure = 31,
    sharingViolation = 32,
    notSupported = 50,
    fileExists = 80,
    invalidParameter = 87,
    brokenPipe = 109,
    diskFull = 112,
    insufficientBuffer = 122,
    invalidName = 123,
    moduleNotFound = 126,
    procedureNotFound = 127,
    labelTooLong = 154,
    alreadyExists = 183,
    fileNameTooLong = 206,
    invalidAddress = 487,
    cantAccessFile = 1006,
    notFound = 1168,
    cancelled = 1223,
    noSystemResources = 1450,
    deviceInUse = 2404,
    invalidOperation = 4317,
    invalidState = 5023,
};

Code fromErrno(int error);
Code last(); // of the calling thread's errno

// "The system cannot find the file specified." without a line break; "Unknown error 0x%08X" for other codes.
std::string message(LONG win32Code);
std::string resultMessage(HRESULT result); // also the common E_ codes
const char* knownMessage(HRESULT result);  // null for a result without a text of its own

// A failed operation on the system: its code, and the file or thing that it was about.
class SystemError : public std::runtime_error {
public:
    SystemError(LONG code, std::string_view subject);
    LONG code() const { return code_; }
    const std::string& subject() const { return subject_; }

private:
    LONG code_;
    std::string subject_;
};

}
