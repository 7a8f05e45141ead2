#pragma once
// Requests on their way to the device, and the replies.
//
// Four requests are on the wire at a time, the others wait in their order. A request is sent again every half second
// until the part that made it withdraws it: packets get lost, and devices restart.

#include "common/device/port.h"
#include "common/protocol/messages.h"
#include "system/message_loop.h"

#include <map>
#include <string>

class CKvTransport {
public:
    // The reply without the device's address, with its tag.
    using ReplyHandler = std::function<void(std::string_view reply)>;

    struct Request {
        uint64_t number = 0;
        uint32_t tag = 0; // comes back with the reply; 0: none
    };

    // A part of the device object while it talks to the device: it hears every reply. Its requests end with it.
    class Channel {
    public:
        Channel(CKvTransport& transport, ReplyHandler handler);
        ~Channel();
        Channel(const Channel&) = delete;
        Channel& operator=(const Channel&) = delete;

        Request sendTracked(std::string_view command); // without tag
        Request sendTagged(std::string_view command);
        void withdraw(const Request& request);
        void withdrawAll();

    private:
        friend class CKvTransport;
        CKvTransport& transport_;
        ReplyHandler handler_;
        uint64_t number_;
    };

    void setDevice(const network::MacAddress& device);
    void clearDevice();
    void takeAnyDevice(); // requests name none, and every reply counts
    const network::MacAddress& device() const { return device_; }

    void open(std::unique_ptr<DevicePort> port) { port_ = std::move(port); }
    void close() { port_.reset(); } // requests stay, but nothing reaches the wire

    void sendImmediate(std::string_view command); // once; nothing waits for a reply
    void routeReply(std::string_view datagram);

private:
    struct Entry {
        std::string datagram;
        const Channel* channel;
        int attempts = 0;
        int64_t sent = 0; // nanoseconds
    };
    using Queue = std::map<uint64_t, Entry>;

    Request enqueue(const Channel& channel, std::string command, uint32_t tag);
    void withdraw(Queue::iterator request);
    void withdrawAll(const Channel& channel);
    Queue::iterator windowEnd();
    void fillWindow();
    void resendWindow();
    void resendLate();
    void transmit(Entry& entry);
    void watchWindow();

    network::MacAddress device_{};
    std::string prefix_; // "_[0.1.2.3.4.5]"
    bool takesAnyDevice_ = false;
    std::unique_ptr<DevicePort> port_;
    uint32_t nextTag_ = 1;

    uint64_t lastNumber_ = 0;
    std::map<uint64_t, Channel*> channels_;
    Queue queue_;
    loop::Timer check_;
};
