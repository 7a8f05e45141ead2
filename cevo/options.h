#pragma once
// What the command line asks for.

#include "common/c/struct_layout.h"

#include <string>
#include <vector>

namespace cevo {

enum ECompilerFlag : uint32_t {
    ECompilerFlag_Listing = 0x001,
    ECompilerFlag_ElapsedTime = 0x002,
    ECompilerFlag_HiTac = 0x010, // each function's three-address code is printed before that stage lowers it
    ECompilerFlag_MidTac = 0x020,
    ECompilerFlag_LoTac = 0x040,
    ECompilerFlag_FunctionTac = 0x080, // and at the end of its body
    ECompilerFlag_Debug = 0x100,
    ECompilerFlag_NoWarnings = 0x200, // has no effect
};

struct TCompilerOptions {
    std::string input;
    std::string output; // without one, nothing is written
    std::vector<std::string> defines;
    std::vector<std::string> basicHeaders;
    std::vector<std::string> cHeaders;
    bool isHtml = false;
    std::string temporaryDirectory;             // the make utility gives these two to every compiler;
    std::vector<std::string> binaryDirectories; // this one needs neither
    std::vector<std::string> includeDirectories;
    int packing = kc::defaultPacking;
    int codeBits = 16;
    int dataBits = 16;
    uint32_t flags = 0;
    std::string platformVersion;
};

// After false, the thread's last error says what is wrong.
bool ParseCommandLine(int count, const char* const* arguments, TCompilerOptions& options);
std::string GetSwitchHelp();

}
