#include "common/orx/err/error.h"

#include "common/orx/err/error_mgr.h"
#include "system/errors.h"

namespace orx::err {
namespace {

thread_local int silences = 0;

}

ErrorRef::ErrorRef(const ErrorHdr* record) {
    if (!record) return;
    bytes_ = std::string_view(reinterpret_cast<const char*>(record), std::max<size_t>(record->size, sizeof(ErrorHdr)));
}

sl::String ErrorRef::GetDescription() const { return GetErrorMgr().GetErrorDescription(*this); }

ErrorRef UnpackError(ByteReader& reader) {
    const size_t size = std::max<size_t>(ByteReader(reader).read<ErrorHdr>().size, sizeof(ErrorHdr));
    return ErrorRef(textOf(reader.readBytes(size)));
}

ptrdiff_t ErrorBuf::CreatePacked(const GUID& domain, int32_t code, const char* format, sl::PackArguments arguments) {
    sl::PackerSeq packers;
    if (packers.AppendFormat(format) < 0) return -1;
    sl::PackArguments measured = arguments;
    const size_t size = sizeof(ErrorHdr) + packers.Pack(nullptr, measured);

    ErrorBuf built; // an argument may lie in this one
    char* const record = built.CreateBuffer(size);
    if (!record) return -1;
    const ErrorHdr hdr{uint32_t(size), domain, code};
    std::memcpy(record, &hdr, sizeof hdr);
    packers.Pack(record + sizeof hdr, arguments);
    return bytes_.Move(built.bytes_);
}

char* ErrorBuf::CreateBuffer(size_t size, bool keepContents) {
    return bytes_.CreateBuffer(std::max(size, sizeof(ErrorHdr)), keepContents);
}

ErrorRef GetLastError() { return GetErrorMgr().GetLastError(); }
sl::String GetLastErrorDescription() { return GetLastError().GetDescription(); }

ptrdiff_t SetError(const ErrorRef& record) { return GetErrorMgr().SetError(record); }
ptrdiff_t SetError(const GUID& domain, int32_t code) { return SetPackedErrorV(domain, code, nullptr, {}); }
ptrdiff_t SetLastSystemError() { return SetError(winErrorDomain, errors::last()); }

ptrdiff_t SetResourceError() {
    if (silences > 0) return -1;
    const ResourceErrorSilence silence;
    return SetError(winErrorDomain, errors::noSystemResources);
}

ptrdiff_t SetStringError(std::string_view text) { return SetPackedError(stdErrorDomain, StdError_String, "%s", text); }

ptrdiff_t SetPackedErrorV(const GUID& domain, int32_t code, const char* format, sl::PackArguments arguments) {
    ErrorBuf record;
    return record.CreatePacked(domain, code, format, arguments) < 0 ? -1 : SetError(record);
}

ptrdiff_t SetExceptionError() {
    try {
        throw;
    } catch (const errors::SystemError& error) {
        return SetError(winErrorDomain, error.code());
    } catch (const com::ComError& error) {
        return SetError(winErrorDomain, error.code());
    } catch (const std::bad_alloc&) {
        return SetResourceError();
    } catch (const std::exception& error) {
        return SetStringError(error.what());
    } catch (...) {
        return SetError(winErrorDomain, E_FAIL);
    }
}

ResourceErrorSilence::ResourceErrorSilence() { ++silences; }
ResourceErrorSilence::~ResourceErrorSilence() { --silences; }

}
