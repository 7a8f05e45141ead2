#include "common/orx/err/error_mgr.h"

#include "common/orx/err/providers.h"
#include "common/orx/sl/guid.h"
#include "common/orx/sl/singleton.h"
#include "common/orx/sys/tls_mgr.h"

namespace orx::err {
namespace {

constexpr ErrorHdr noError;
constexpr StdErrorProvider stdErrorProvider;
constexpr ErrnoProvider errnoProvider;
constexpr sys::win::WinErrorProvider winErrorProvider;
constexpr sys::win::NtStatusProvider ntStatusProvider;

}

ErrorMgr::ErrorMgr() : slot_(sys::GetTlsMgr().CreateSlot()) {
    AddProvider(stdErrorDomain, &stdErrorProvider);
    AddProvider(errnoDomain, &errnoProvider);
    AddProvider(winErrorDomain, &winErrorProvider);
    AddProvider(ntStatusDomain, &ntStatusProvider);
}

bool ErrorMgr::AddProvider(const GUID& domain, const ErrorProvider* provider) {
    const std::lock_guard locked(lock_);
    return providers_.Set(domain, provider) != nullptr;
}

const ErrorProvider* ErrorMgr::FindProvider(const GUID& domain) const {
    const std::lock_guard locked(lock_);
    return providers_.FindValue(domain);
}

sl::String ErrorMgr::GetErrorDescription(const ErrorRef& record) const {
    if (record.IsEmpty()) return GetErrorDescription(&noError);
    if (const ErrorProvider* provider = FindProvider(record.GetDomain())) return provider->GetErrorDescription(record);
    return sl::FormatString("%s::%d", sl::Guid(record.GetDomain()).GetString(), record.GetCode());
}

ptrdiff_t ErrorMgr::SetError(const ErrorRef& record) {
    ThreadEntry* const entry = GetThreadEntry();
    return entry ? entry->Copy(record) : -1;
}

ErrorRef ErrorMgr::GetLastError() const {
    const ThreadEntry* const entry = FindThreadEntry();
    return entry && !entry->IsEmpty() ? ErrorRef(*entry) : ErrorRef(&noError);
}

// The slot keeps the entry until the thread ends.
ErrorMgr::ThreadEntry* ErrorMgr::FindThreadEntry() const {
    return static_cast<ThreadEntry*>(sys::GetTlsMgr().GetSlotValue(slot_).Get());
}

ErrorMgr::ThreadEntry* ErrorMgr::GetThreadEntry() {
    if (ThreadEntry* const entry = FindThreadEntry()) return entry;
    const ResourceErrorSilence silence;
    sys::GetTlsMgr().SetSlotValue(slot_, ref::Create<ThreadEntry>());
    return FindThreadEntry();
}

ErrorMgr& GetErrorMgr() { return sl::GetSingleton<ErrorMgr>(); }

}
