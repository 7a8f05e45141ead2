#pragma once
// Links a project's objects, resources and libraries into the image for the device and the program database.

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

struct LinkOptions {
    std::vector<std::string> objects, resources, libraryFolders;
    std::string image = "output.kpc", database = "output.pdb";
    std::optional<std::string> projectName, platformVersion;
    int64_t ram = 0, rom = 0; // the device's sizes in bytes; 0: any image fits
    bool debug = false;
    bool memoryReport = false;
    bool verbose = false;
};

enum ExitCode : int {
    exitDone = 0,
    exitInternal = -1,
    exitUsage = -2,
    exitNotLinked = -3, // a file is missing or doesn't fit
    exitTooMuchRam = -4,
    exitTooLarge = -5,
};

// Throws a ComError when the object-file library refuses a file.
ExitCode link(const LinkOptions& options);
