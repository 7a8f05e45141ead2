#pragma once
// The BASIC language service: an IKvParser, an IKvLangFormatter and an IKvWatchCompiler.

#include "system/com.h"

constexpr GUID LIBID_BASKOLib{"{D7094CD8-DE9F-40AA-AED3-A4299EEF1C53}"};

constexpr CLSID CLSID_KvBasicParser{"{3EBE4F5F-1059-4D98-82D9-5A114AA9FEE0}"};
constexpr CLSID CLSID_KvBasicLangFormatter{"{9260C45D-640F-4BA8-8E66-7A4E63A26658}"};
constexpr CLSID CLSID_KvBasicWatchCompiler{"{98482E40-65CB-4C7D-8E3D-805CDA5357E9}"};
