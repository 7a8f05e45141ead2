#pragma once

#include <cstdint>
#include <string>

// One program, written twice, line for line. On its way and at its end it notes values, among them those of all its
// variables. It does nothing that either language leaves open, so both must note the same.
struct RandomProgram {
    // Kavor C, from "void start()" on. Of its platform it needs "write(string&)" and the standard functions.
    std::string dialect;
    // Standard C. Its only public name is the function "start", and it prints a blank behind each value.
    std::string standard;
};

RandomProgram makeRandomProgram(uint32_t seed);
