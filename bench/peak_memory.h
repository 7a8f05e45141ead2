#pragma once

#include <fstream>

#include <malloc.h>

// The most memory that this process has held since it was made, beyond what it held then.
class PeakMemory {
public:
    PeakMemory() {
        malloc_trim(0);
        std::ofstream("/proc/self/clear_refs") << 5; // forgets the peak so far
        before_ = peak();
    }
    double megabytes() const { return (peak() - before_) / 1e6; }

private:
    // "VmHWM:     1234 kB"
    static double peak() {
        std::ifstream status("/proc/self/status");
        for (std::string word; status >> word && word != "VmHWM:";) {
        }
        double kilobytes = 0;
        status >> kilobytes;
        return kilobytes * 1024;
    }

    double before_;
};
