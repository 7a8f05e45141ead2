#include "common/protocol/serial_frames.h"

#include "common/protocol/messages.h"

#include <utility>

namespace protocol {

namespace {

constexpr char frameEnd = '\xC0', escape = '\xDB', escapedEnd = '\xDC', escapedEscape = '\xDD';
constexpr size_t crcSize = 2;

}

uint16_t xmodemCrc(std::string_view bytes) {
    constexpr uint16_t polynomial = 0x1021;
    uint16_t crc = 0;
    for (char byte : bytes) {
        crc ^= uint16_t(uint8_t(byte) << 8);
        for (int bit = 0; bit < 8; ++bit)
            crc = uint16_t(crc << 1 ^ (crc & 0x8000 ? polynomial : 0));
    }
    return crc;
}

std::string serialFrame(std::string_view message) {
    uint16_t crc = xmodemCrc(message);
    std::string frame(1, frameEnd); // ends whatever noise came before
    for (char byte : std::string(message) + char(crc >> 8) + char(crc)) {
        if (byte == frameEnd || byte == escape)
            frame.append({escape, byte == frameEnd ? escapedEnd : escapedEscape});
        else
            frame += byte;
    }
    return frame + frameEnd;
}

std::vector<std::string> FrameReader::read(std::string_view bytes) {
    std::vector<std::string> messages;
    for (char byte : bytes) {
        if (byte != frameEnd) {
            add(byte);
            continue;
        }
        // A message with its own CRC behind it has the CRC 0.
        if (!isWrong_ && !isEscaped_ && frame_.size() > crcSize && !xmodemCrc(frame_))
            messages.push_back(frame_.substr(0, frame_.size() - crcSize));
        *this = {};
    }
    return messages;
}

void FrameReader::add(char byte) {
    if (std::exchange(isEscaped_, false)) {
        isWrong_ |= byte != escapedEnd && byte != escapedEscape;
        byte = byte == escapedEnd ? frameEnd : escape;
    } else if (byte == escape) {
        isEscaped_ = true;
        return;
    }
    isWrong_ |= frame_.size() == longestMessage + crcSize;
    if (!isWrong_) frame_ += byte;
}

}
