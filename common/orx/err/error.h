#pragma once
// Error records and the calling thread's last error. Nothing in this library throws: what fails leaves a record and
// gives false, -1 or null. A record holds the arguments of its message; text is made only when somebody asks for it.

#include "common/orx/sl/packer.h"
#include "system/com.h"

namespace orx::err {

constexpr GUID stdErrorDomain{};
constexpr GUID errnoDomain{"{25A6A7B5-F662-48AE-BCB6-9A5CB5CE5BB9}"};
constexpr GUID winErrorDomain{"{54E100E8-2137-40B8-BCD8-00AC1D0BAA16}"}; // Win32 codes and HRESULTs
constexpr GUID ntStatusDomain{"{81443347-3BC9-4D5E-8B23-32D780EDB52B}"};

enum StdError : int32_t {
    StdError_NoError = 0,
    StdError_String = 1, // carries its text
    StdError_Stack = 2,  // carries other records, one after the other
};

// The packed arguments follow.
struct ErrorHdr {
    uint32_t size = 24; // with the header
    GUID domain;
    int32_t code = 0;
};
static_assert(sizeof(ErrorHdr) == 24);

// A record that is only read. It keeps the record's buffer alive, if there is one. An empty one reads as "no error".
class ErrorRef {
public:
    ErrorRef() = default;
    ErrorRef(const ErrorHdr* record);
    explicit ErrorRef(sl::StringRef bytes) : bytes_(std::move(bytes)) {}

    bool IsEmpty() const { return bytes_.IsEmpty(); }
    size_t GetSize() const { return bytes_.GetLength(); }
    const sl::StringRef& GetBytes() const { return bytes_; }

    ErrorHdr GetHdr() const { return ByteReader(bytesOf(bytes_)).read<ErrorHdr>(); }
    GUID GetDomain() const { return GetHdr().domain; }
    int32_t GetCode() const { return GetHdr().code; }
    // To be read in the order of packing, with read<int32_t>(), sl::UnpackString and UnpackError.
    ByteReader GetArguments() const { return ByteReader(bytesOf(bytes_.GetSubString(sizeof(ErrorHdr)))); }

    sl::String GetDescription() const;

private:
    sl::StringRef bytes_;
};

// What "%R" has packed, inside the record that is being read; empty when no whole record follows.
ErrorRef UnpackError(ByteReader& reader);

// Builds and owns a record. The functions give its size, or -1.
class ErrorBuf {
public:
    operator ErrorRef() const { return ErrorRef(bytes_); }
    bool IsEmpty() const { return bytes_.IsEmpty(); }

    ptrdiff_t Create(const GUID& domain, int32_t code) { return CreatePacked(domain, code, nullptr, {}); }
    ptrdiff_t CreatePacked(const GUID& domain, int32_t code, const char* format, sl::PackArguments arguments);
    ptrdiff_t Copy(const ErrorRef& record) { return bytes_.Assign(record.GetBytes()); } // shares it where it can
    char* CreateBuffer(size_t size, bool keepContents = false);

private:
    sl::String bytes_;
};

ErrorRef GetLastError();
sl::String GetLastErrorDescription();

// These make a record the thread's last error and give its size, or -1 when it can't be built.
ptrdiff_t SetError(const ErrorRef& record); // an empty one leaves the thread without error
ptrdiff_t SetError(const GUID& domain, int32_t code);
ptrdiff_t SetLastSystemError(); // errno, as a Win32 code
ptrdiff_t SetResourceError();   // 1450
ptrdiff_t SetStringError(std::string_view text);
template <class... Values> ptrdiff_t SetFormatStringError(std::string_view format, const Values&... values) {
    sl::String text;
    return text.Format(format, values...) < 0 ? -1 : SetStringError(text);
}

// SetPackedError(domain, 1004, "%s%d%R", fileName, line); sl/packer.h has the letters.
ptrdiff_t SetPackedErrorV(const GUID& domain, int32_t code, const char* format, sl::PackArguments arguments);
template <class... Values>
ptrdiff_t SetPackedError(const GUID& domain, int32_t code, const char* format, const Values&... values) {
    const sl::PackArgument arguments[] = {sl::PackArgument(values)..., sl::PackArgument()};
    return SetPackedErrorV(domain, code, format, {arguments, sizeof...(Values)});
}

// For the exception being handled: a SystemError or ComError keeps its code, bad_alloc is 1450, others keep their text.
ptrdiff_t SetExceptionError();

// The edge towards code that throws: gives what the body gives, or `failure` with the exception as the last error.
template <class Body> std::invoke_result_t<Body> Guard(std::invoke_result_t<Body> failure, Body&& body) noexcept {
    try {
        return body();
    } catch (...) {
        SetExceptionError();
        return failure;
    }
}

// While one lives, its thread doesn't record a lack of memory: recording is what needs the memory.
class ResourceErrorSilence {
public:
    ResourceErrorSilence();
    ~ResourceErrorSilence();
    ResourceErrorSilence(const ResourceErrorSilence&) = delete;
    ResourceErrorSilence& operator=(const ResourceErrorSilence&) = delete;
};

}
