#include "simulator/host/beeper.h"

#include "system/bytes.h"
#include "system/errors.h"
#include "system/files.h"
#include "system/text.h"

#include <fcntl.h>
#include <sys/mman.h>

namespace {

constexpr uint32_t sampleRate = 8000, frequency = 800;
constexpr uint32_t toneLength = 300, longestBeep = 3600; // seconds

std::vector<uint8_t> toneFile() {
    struct {
        char riff[4] = {'R', 'I', 'F', 'F'};
        uint32_t size = 36 + sampleRate * toneLength;
        char kind[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
        uint32_t formatSize = 16;
        uint16_t uncompressed = 1, channels = 1;
        uint32_t samplesPerSecond = sampleRate, bytesPerSecond = sampleRate;
        uint16_t bytesPerSample = 1, bitsPerSample = 8;
        char data[4] = {'d', 'a', 't', 'a'};
        uint32_t dataSize = sampleRate * toneLength;
    } const header;
    std::vector<uint8_t> file;
    appendBytes(file, header);
    constexpr uint32_t halfWave = sampleRate / frequency / 2;
    for (uint32_t i = 0; i < header.dataSize; ++i)
        file.push_back(i / halfWave % 2 ? 144 : 112);
    return file;
}

std::string pathOf(int descriptor) { return text::format("/proc/self/fd/%d", descriptor); }

// A file in memory: nobody can put something else in its place, and it goes with this process.
int writeTone() {
    int descriptor = memfd_create("tone", MFD_CLOEXEC);
    files::append(pathOf(descriptor), textOf(toneFile()));
    return descriptor;
}

std::string findPlayer() {
    for (const char* player : {"/usr/bin/paplay", "/usr/bin/pw-play", "/usr/bin/aplay"})
        if (files::isFile(player)) return player;
    return {};
}

}

void Beeper::start() {
    if (thread_.joinable()) return;
    stopped_ = false;
    thread_ = std::thread([this] { play(); });
}

void Beeper::play() {
    try {
        for (uint32_t played = 0; played < longestBeep && playOnce(); played += toneLength) {
        }
    } catch (const errors::SystemError&) {
        // A device that can't be heard still works.
    }
    std::lock_guard lock(mutex_);
    if (!stopped_) ended_();
}

// False when the player was stopped or has failed.
bool Beeper::playOnce() {
    static const std::string player = findPlayer();
    if (player.empty()) return false;
    static const int tone = writeTone();
    {
        std::lock_guard lock(mutex_);
        if (stopped_) return false;
        fcntl(tone, F_SETFD, 0); // inherited: who may capture packets lets no other program open its files
        player_.emplace(std::vector<std::string>{player, pathOf(tone)});
    }
    return player_->wait() == 0;
}

void Beeper::stop() {
    if (!thread_.joinable()) return;
    {
        std::lock_guard lock(mutex_);
        stopped_ = true;
        if (player_) player_->stop();
    }
    thread_.join();
    player_.reset();
}
