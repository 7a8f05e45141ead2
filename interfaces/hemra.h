#pragma once
// The IKvParser of HTML pages, which hands the code between "<?" and "?>" to the BASIC or the C parser.

#include "system/com.h"

constexpr CLSID CLSID_KvHtmlParser{"{FBC16775-CF01-4E0B-85DC-E94DDC500045}"};
