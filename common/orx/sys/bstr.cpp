#include "common/orx/sys/bstr.h"

#include "common/orx/err/error.h"

namespace orx::sys::win {

bool BStr::Copy(const char16_t* p, size_t length) {
    BSTR copy = nullptr;
    StringToBStr(&copy, length == sl::npos ? sl::WStringRef(p).GetView() : std::u16string_view(p, length));
    *put() = copy;
    return copy != nullptr;
}

HRESULT StringToBStr(BSTR* result, std::u16string_view text) {
    return err::Guard(E_OUTOFMEMORY, [&] {
        *result = Bstr(text).detach();
        return S_OK;
    });
}

}
