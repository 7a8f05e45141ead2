#include "system/com.h"

#include "system/errors.h"
#include "system/text.h"

#include <new>
#include <optional>

namespace com {

namespace {

thread_local std::optional<ErrorObject> threadError;

}

ComError::ComError(HRESULT code, std::u16string description, const GUID& source)
    : code_(code), description_(std::move(description)), source_(source),
      text_(description_.empty() ? errors::resultMessage(code) : text::narrow(description_)) {}

void setErrorObject(std::u16string_view description, const GUID& source) {
    threadError = {std::u16string(description), source};
}

bool takeErrorObject(ErrorObject& error) {
    if (!threadError) return false;
    error = std::move(*threadError);
    threadError.reset();
    return true;
}

HRESULT fail(HRESULT code, std::u16string_view description, const GUID& source) {
    if (description.empty())
        threadError.reset();
    else
        setErrorObject(description, source);
    return code;
}

void throwFailure(HRESULT result) {
    ErrorObject error;
    takeErrorObject(error);
    throw ComError(result, std::move(error.description), error.source);
}

HRESULT resultOfException() {
    try {
        throw;
    } catch (const ComError& error) {
        return fail(error.code(), error.description(), error.source());
    } catch (const errors::SystemError& error) {
        return fail(HRESULT_FROM_WIN32(error.code()), text::widen(error.what()));
    } catch (const std::bad_alloc&) {
        return fail(E_OUTOFMEMORY);
    } catch (const std::exception& error) {
        return fail(E_FAIL, text::widen(error.what()));
    } catch (...) {
        return fail(E_FAIL);
    }
}

std::string guidText(const GUID& guid) {
    const uint8_t* end = guid.Data4;
    return text::format("{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}", guid.Data1, guid.Data2, guid.Data3,
                        end[0], end[1], end[2], end[3], end[4], end[5], end[6], end[7]);
}

bool parseGuid(std::string_view text, GUID& guid) {
    if (text.starts_with('{') && text.ends_with('}')) text = text.substr(1, text.size() - 2);
    if (text.size() != 36) return false;
    uint8_t bytes[16];
    size_t digits = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        char c = text::lowerLetter(text[i]);
        if (i == 8 || i == 13 || i == 18 || i == 23) {
            if (c != '-') return false;
            continue;
        }
        int digit = c >= '0' && c <= '9' ? c - '0' : c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
        if (digit < 0) return false;
        uint8_t& byte = bytes[digits / 2];
        byte = uint8_t(digits % 2 ? byte << 4 | digit : digit);
        ++digits;
    }
    guid.Data1 = uint32_t(bytes[0]) << 24 | uint32_t(bytes[1]) << 16 | uint32_t(bytes[2]) << 8 | bytes[3];
    guid.Data2 = uint16_t(bytes[4] << 8 | bytes[5]);
    guid.Data3 = uint16_t(bytes[6] << 8 | bytes[7]);
    std::copy(bytes + 8, bytes + 16, guid.Data4);
    return true;
}

}
