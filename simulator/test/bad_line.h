#pragma once
// A network that loses, repeats and reorders packets, the same ones in every run.

#include <cstdint>
#include <random>
#include <utility>
#include <vector>

class BadLine {
public:
    using Packet = std::vector<uint8_t>;

    // What arrives at the other end when the packet is sent.
    std::vector<Packet> pass(Packet packet) {
        std::vector<Packet> arriving;
        unsigned fate = random_() % 100;
        if (fate < 2) return arriving;
        if (fate < 4) arriving.push_back(packet);
        if (fate >= 98) std::swap(packet, late_); // and an older one comes instead
        if (!packet.empty()) arriving.push_back(std::move(packet));
        return arriving;
    }

private:
    std::mt19937 random_;
    Packet late_;
};
