#pragma once
// The C compiler as the judge of the C language service.

#include "testing/code/browser_stand_in.h"
#include "testing/parsing/parsing.h"

// Also makes the modules and the parsers that "#includeb" asks for.
struct BasicBrowserStandIn : BrowserStandIn {
    Ref<IKvModule> platform;
    size_t dataAddressSize = 4;

    HRESULT get_PlatformModule(IKvModule** result) override { return returnObject(platform.get(), result); }
    HRESULT CreateModule(IKvModule** result) override;
    HRESULT CreateParser(EKvLang language, IKvParser** result) override;
};

struct CompiledSource {
    std::string path, objectPath;
    Ref<IKvModule> platform;
    size_t dataAddressSize = 4;
    bool isPage = false;
    std::string includeFolder = ""; // if any
};

// The global variables that a service's module has otherwise than the object file, or not at all. Empty when there are
// none.
std::string lackingIn(IKvModule& parsed, const std::string& objectPath);

// The service's marks, and the global variables, structures and enumerations that it has otherwise than the object
// file. Empty when the two agree.
std::string disagreementOn(const CompiledSource& source);
