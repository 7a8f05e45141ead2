#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Gives the lines that have come to a log file since it was asked last.
class LogReader {
public:
    explicit LogReader(std::string path) : path_(std::move(path)) {}
    std::vector<std::string> newLines();

private:
    std::string path_;
    uint64_t position_ = 0;
};
