#include "simulator/host/beeper.h"

#include "platform/bytes.h"
#include "platform/errors.h"
#include "platform/files.h"
#include "platform/text.h"

#include <unistd.h>

namespace {

constexpr uint32_t sampleRate = 8000, frequency = 800, seconds = 300;

std::vector<uint8_t> toneFile() {
    struct {
        char riff[4] = {'R', 'I', 'F', 'F'};
        uint32_t size = 36 + sampleRate * seconds;
        char kind[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
        uint32_t formatSize = 16;
        uint16_t uncompressed = 1, channels = 1;
        uint32_t samplesPerSecond = sampleRate, bytesPerSecond = sampleRate;
        uint16_t bytesPerSample = 1, bitsPerSample = 8;
        char data[4] = {'d', 'a', 't', 'a'};
        uint32_t dataSize = sampleRate * seconds;
    } const header;
    std::vector<uint8_t> file;
    appendBytes(file, header);
    constexpr uint32_t halfWave = sampleRate / frequency / 2;
    for (uint32_t i = 0; i < header.dataSize; ++i)
        file.push_back(i / halfWave % 2 ? 144 : 112);
    return file;
}

std::string findPlayer() {
    for (const char* player : {"/usr/bin/pw-play", "/usr/bin/paplay", "/usr/bin/aplay"})
        if (files::isFile(player)) return player;
    return {};
}

}

void Beeper::start() {
    static const std::string player = findPlayer();
    if (player.empty() || player_) return;
    try {
        if (sound_.empty()) {
            std::string path =
                text::format("%skvos-beep-%d.wav", files::knownFolder(files::KnownFolder::temporary), getpid());
            files::replace(path, toneFile());
            sound_ = path;
        }
        player_.emplace(std::vector<std::string>{player, sound_});
    } catch (const errors::SystemError&) {
        player_.reset(); // a device that can't be heard still works
    }
}

void Beeper::stop() {
    if (!player_) return;
    player_->stop();
    player_->wait();
    player_.reset();
}

Beeper::~Beeper() {
    stop();
    if (!sound_.empty()) unlink(sound_.c_str());
}
