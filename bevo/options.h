#pragma once
// What the command line asks of the compiler.

#include <string>
#include <vector>

struct CompilerOptions {
    std::string input;
    std::string output;
    std::string firmwareVersion = "DV170-1.10";
    int codeBits = 16; // or 24
    int dataBits = 16; // or 32; also the width of registers
    std::vector<std::string> includeFolders;
    std::vector<std::string> defines; // "NAME" or "NAME=value"
    std::vector<std::string> platformHeaders;
    std::string condition;
    bool isCondition = false; // there is no input, and the condition is evaluated
    bool page = false;        // the input is an HTML page with code between "<?" and "?>"
    bool warnings = true;
    bool debug = false;
    bool listing = false;
};
