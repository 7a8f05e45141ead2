#pragma once
// The bytes of a value as one line of text or HTML, for tips, watches and constants: 'A' 65 (&h41)

#include "interfaces/modra.h"

// The format has bits of EKvFormat; none means Hex. The kind counts only without a type, and is E_INVALIDARG unless it
// is one. Bytes that a value lacks read as zero.
HRESULT FormatValueHtml(const void* data, size_t size, LONG format, BSTR* text, IKvType* type,
                        EKvType kind = EKvType__Count);

namespace kpp {

// The same in UTF-8. A failure is thrown.
std::string ValueText(std::span<const BYTE> bytes, LONG format, IKvType* type, EKvType kind = EKvType__Count);

std::string EscapeHtml(std::string_view text); // "&", "<" and ">"

}
