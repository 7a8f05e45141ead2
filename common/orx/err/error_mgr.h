#pragma once
// Who makes the texts of which domain, and where each thread's last error lies.

#include "common/orx/err/error.h"
#include "common/orx/sl/hash_table.h"

#include <mutex>

namespace orx::err {

class ErrorProvider {
public:
    virtual sl::String GetErrorDescription(const ErrorRef& record) const = 0;

protected:
    ~ErrorProvider() = default;
};

class ErrorMgr {
public:
    using ThreadEntry = ErrorBuf;

    ErrorMgr();

    // The provider has to live as long as the module does. A later one replaces an earlier one.
    bool AddProvider(const GUID& domain, const ErrorProvider* provider);
    const ErrorProvider* FindProvider(const GUID& domain) const;
    // Without a provider: "54e100e8-2137-40b8-bcd8-00ac1d0baa16::5".
    sl::String GetErrorDescription(const ErrorRef& record) const;

    ptrdiff_t SetError(const ErrorRef& record);
    ErrorRef GetLastError() const;

private:
    ThreadEntry* FindThreadEntry() const;
    ThreadEntry* GetThreadEntry();

    mutable std::mutex lock_;
    size_t slot_;
    sl::HashTable<GUID, const ErrorProvider*> providers_;
};

// Each program and each component library has its own.
ErrorMgr& GetErrorMgr();

}
