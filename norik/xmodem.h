#pragma once
// Sends a file by XModem. The receiver leads:
//
//     C  or  NAK                                        begin, with CRC or with checksum
//                  SOH number ~number 128 bytes check
//     ACK  or  NAK                                      the next block, or this one again
//                  EOT
//     ACK

#include "system/message_loop.h"

#include <optional>
#include <string>
#include <string_view>

class XmodemSender {
public:
    // The last two may destroy the sender.
    struct Handlers {
        std::function<void(std::string_view bytes)> write;
        std::function<void(int percentage)> progress;
        std::function<void(bool isSent)> done;
    };

    XmodemSender(std::string file, Handlers handlers, loop::Milliseconds patience = std::chrono::seconds(10));
    void receive(std::string_view bytes);
    void cancel(); // tells the receiver

    static bool isRequest(char byte); // for the first block

private:
    void awaitRequest(char byte);
    void send();
    std::string packet() const;
    void weigh(bool isAcknowledged);
    void goOn();
    void settle();
    void repeat();
    void repeatUnasked();
    void finish(bool isSent);

    std::string file_;
    Handlers handlers_;
    loop::Milliseconds patience_; // for each answer
    size_t blocks_;
    size_t acknowledged_ = 0;
    bool hasBegun_ = false;
    bool usesCrc_ = false;
    int failures_ = 0; // of this block
    bool isTwiceOnItsWay_ = false;
    std::optional<bool> answer_; // to the packet on its way: whether it was acknowledged at least once
    loop::Timer timer_;
};
