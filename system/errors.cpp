#include "system/errors.h"

#include "system/com.h"
#include "system/text.h"

#include <cerrno>

namespace errors {

namespace {

struct Text {
    LONG code;
    const char* text;
};

constexpr Text win32Texts[] = {
    {success, "The operation completed successfully."},
    {fileNotFound, "The system cannot find the file specified."},
    {pathNotFound, "The system cannot find the path specified."},
    {tooManyOpenFiles, "The system cannot open the file."},
    {accessDenied, "Access is denied."},
    {invalidHandle, "The handle is invalid."},
    {notEnoughMemory, "Not enough storage is available to process this command."},
    {badFormat, "An attempt was made to load a program with an incorrect format."},
    {invalidData, "The data is invalid."},
    {outOfMemory, "Not enough storage is available to complete this operation."},
    {notReady, "The device is not ready."},
    {writeFault, "The system cannot write to the specified device."},
    {generalFailure, "A device attached to the system is not functioning."},
    {sharingViolation, "The process cannot access the file because it is being used by another process."},
    {notSupported, "The request is not supported."},
    {fileExists, "The file exists."},
    {invalidParameter, "The parameter is incorrect."},
    {brokenPipe, "The pipe has been ended."},
    {diskFull, "There is not enough space on the disk."},
    {insufficientBuffer, "The data area passed to a system call is too small."},
    {invalidName, "The filename, directory name, or volume label syntax is incorrect."},
    {moduleNotFound, "The specified module could not be found."},
    {procedureNotFound, "The specified procedure could not be found."},
    {labelTooLong, "The volume label you entered exceeds the label character limit of the target file system."},
    {alreadyExists, "Cannot create a file when that file already exists."},
    {fileNameTooLong, "The filename or extension is too long."},
    {invalidAddress, "Attempt to access invalid address."},
    {cantAccessFile, "The volume for a file has been externally altered so that the opened file is no longer valid."},
    {notFound, "Element not found."},
    {cancelled, "The operation was canceled by the user."},
    {noSystemResources, "Insufficient system resources exist to complete the requested service."},
    {deviceInUse, "The device is in use by an active process and cannot be disconnected."},
    {invalidOperation, "The operation identifier is not valid."},
    {invalidState, "The group or resource is not in the correct state to perform the requested operation."},
};

constexpr Text resultTexts[] = {
    {E_NOTIMPL, "Not implemented"},
    {E_NOINTERFACE, "No such interface supported"},
    {E_POINTER, "Invalid pointer"},
    {E_ABORT, "Operation aborted"},
    {E_FAIL, "Unspecified error"},
    {E_UNEXPECTED, "Catastrophic failure"},
    {REGDB_E_CLASSNOTREG, "Class not registered"},
    {CLASS_E_NOAGGREGATION, "Class does not support aggregation"},
    {CLASS_E_CLASSNOTAVAILABLE, "ClassFactory cannot supply requested class"},
    {CO_E_CLASSSTRING, "Invalid class string"},
    {CONNECT_E_NOCONNECTION, "There is no connection for this connection ID"},
    {DISP_E_MEMBERNOTFOUND, "Member not found."},
    {DISP_E_TYPEMISMATCH, "Type mismatch."},
    {DISP_E_UNKNOWNNAME, "Unknown name."},
    {DISP_E_BADPARAMCOUNT, "Invalid number of parameters."},
};

template <size_t N> const char* find(const Text (&texts)[N], LONG code) {
    for (const Text& text : texts)
        if (text.code == code) return text.text;
    return nullptr;
}

std::string unknown(LONG code) { return text::format("Unknown error 0x%08X", code); }

}

Code fromErrno(int error) {
    switch (error) {
    case 0: return success;
    case ENOENT: return fileNotFound;
    case ENOTDIR: return pathNotFound;
    case EMFILE:
    case ENFILE: return tooManyOpenFiles;
    case EACCES:
    case EPERM:
    case EROFS:
    case EISDIR: return accessDenied;
    case EBADF: return invalidHandle;
    case ENOMEM: return notEnoughMemory;
    case ENOEXEC: return badFormat;
    case EAGAIN:
    case ENXIO:
    case ENODEV: return notReady;
    case EBUSY:
    case ETXTBSY: return sharingViolation;
    case EOPNOTSUPP:
    case ENOSYS: return notSupported;
    case EEXIST: return alreadyExists;
    case EINVAL: return invalidParameter;
    case EPIPE: return brokenPipe;
    case ENOSPC:
    case EDQUOT:
    case EFBIG: return diskFull;
    case ERANGE: return insufficientBuffer;
    case ELOOP: return cantAccessFile;
    case ENAMETOOLONG: return fileNameTooLong;
    case EFAULT: return invalidAddress;
    case ECANCELED: return cancelled;
    case ENOBUFS: return noSystemResources;
    default: return generalFailure;
    }
}

Code last() { return fromErrno(errno); }

std::string message(LONG win32Code) {
    const char* text = find(win32Texts, win32Code);
    return text ? text : unknown(win32Code);
}

const char* knownMessage(HRESULT result) {
    const bool isWin32 = result == S_OK || (uint32_t(result) & 0xFFFF0000) == 0x80070000;
    return isWin32 ? find(win32Texts, result & 0xFFFF) : find(resultTexts, result);
}

std::string resultMessage(HRESULT result) {
    if (const char* text = knownMessage(result)) return text;
    // From here on each interface has meanings of its own.
    constexpr HRESULT firstOfInterfaces = HRESULT(0x80040200), lastOfInterfaces = HRESULT(0x8004FFFF);
    if (result >= firstOfInterfaces && result <= lastOfInterfaces)
        return text::format("IDispatch error #%d", result - firstOfInterfaces);
    return unknown(result);
}

SystemError::SystemError(LONG code, std::string_view subject)
    : std::runtime_error(subject.empty() ? message(code) : std::string(subject) + ": " + message(code)), code_(code),
      subject_(subject) {}

}
