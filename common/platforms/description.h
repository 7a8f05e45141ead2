#pragma once
// A kind of device that projects are built for: a folder with a description (*.kp) and a header (*.kph). Whether a
// description says enough is for each program to decide.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct CPlatformTransport {
    std::string name, description;
    std::string device, browseDialog; // ProgIDs
    std::string parameters;
};

struct CPlatformDefineOption {
    std::string value, description;
};

struct CPlatformDefine {
    std::string name, description;
    std::string value; // the default
    std::vector<CPlatformDefineOption> options;

    const CPlatformDefineOption* findOption(std::string_view value) const;
};

struct CPlatformDesc {
    // None without description or header, and for a name that leads out of the folder. Throws a SystemError when the
    // description can't be read.
    static std::optional<CPlatformDesc> Load(std::string_view platformsFolder, std::string_view name);

    const CPlatformTransport* FindTransport(std::string_view name) const; // an empty name gives the first
    const CPlatformDefine* findDefinition(std::string_view name) const;   // of the editable ones

    std::string name;
    std::string folder; // "/platforms/P1"
    std::string header; // "/platforms/P1/p.kph"
    std::string icon;   // empty when it has none

    std::string version, description;
    std::string defines; // further options for the compilers
    std::optional<uint64_t> ram, rom;
    uint64_t sector = 0;
    int64_t maxCodeBreakpoints = 16;
    int64_t codeBits = 16, dataBits = 16;

    std::vector<CPlatformDefine> definitions, readOnlyDefinitions;
    std::vector<CPlatformTransport> transports;
};

// The path of the first file that matches, or an empty text.
std::string FindFirstFileInFolder(std::string_view folder, std::string_view pattern);

// "48K" is 49152, "2 M" is 2097152.
uint64_t ParseSize(std::string_view text);
