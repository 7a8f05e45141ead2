#pragma once
// The messages on a serial line: each is one SLIP frame (RFC 1055) that ends with the message's CRC, high byte first.
//
//   C0 5F 3F D9 3D C0        "_?"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace protocol {

uint16_t xmodemCrc(std::string_view bytes);

std::string serialFrame(std::string_view message);

// Takes a line's bytes in any portions. Frames that are wrong in any way are dropped.
class FrameReader {
public:
    std::vector<std::string> read(std::string_view bytes); // the messages that end in them

private:
    void add(char byte);

    std::string frame_;
    bool isEscaped_ = false;
    bool isWrong_ = false;
};

}
