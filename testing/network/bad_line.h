#pragma once
// A network that loses, repeats and reorders packets, the same ones in every run.

#include <cstdint>
#include <random>
#include <utility>
#include <vector>

class BadLine {
public:
    using Packet = std::vector<uint8_t>;

    // Of a thousand packets, so many are lost, as many come late, and as many come twice.
    explicit BadLine(unsigned faults) : faults_(faults) {}

    // What arrives at the other end when the packet is sent.
    std::vector<Packet> pass(const Packet& packet) {
        std::vector<Packet> arriving;
        unsigned fate = random_() % 1000;
        if (fate < faults_) return arriving;
        if (fate < 2 * faults_ && late_.empty()) {
            late_ = packet;
            return arriving;
        }
        arriving.push_back(packet);
        if (fate < 3 * faults_) arriving.push_back(packet);
        if (!late_.empty()) arriving.push_back(std::exchange(late_, {}));
        return arriving;
    }

private:
    unsigned faults_;
    std::mt19937 random_;
    Packet late_;
};
