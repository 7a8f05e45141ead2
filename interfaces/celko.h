#pragma once
// The C language service: an IKvParser, an IKvLangFormatter and an IKvWatchCompiler.

#include "system/com.h"

constexpr CLSID CLSID_KvCParser{"{CC467D76-A462-4E1C-A4C4-2C1853921487}"};
constexpr CLSID CLSID_KvCLangFormatter{"{9A0F60FC-41CB-4F35-B487-10452E749DCA}"};
constexpr CLSID CLSID_KvCWatchCompiler{"{87D07775-3AB4-48A6-A9E7-143F2990737F}"};
