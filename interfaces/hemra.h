#pragma once
// The IKvParser of HTML pages, which hands the code between "<?" and "?>" to the BASIC or the C parser.

#include "system/com.h"

constexpr GUID LIBID_HEMRALib{"{FDEAA232-5D9A-4CA1-93E5-03985655A122}"};

constexpr CLSID CLSID_KvHtmlParser{"{FBC16775-CF01-4E0B-85DC-E94DDC500045}"};
