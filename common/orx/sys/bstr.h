#pragma once
// Text for interfaces, made without an exception: a lack of memory is error 1450.

#include "system/automation.h"

namespace orx::sys::win {

class BStr : public Bstr {
public:
    bool Copy(const char16_t* p, size_t length); // holds nothing after a failure
};

// The caller frees the result. It is untouched after E_OUTOFMEMORY.
HRESULT StringToBStr(BSTR* result, std::u16string_view text);

}
