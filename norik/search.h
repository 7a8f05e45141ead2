#pragma once
// Asks on some ways who is there, and everybody who answers about itself:
//
//     _?                      anybody?
//     _[0.1.2.3.4.5]X         which firmware and which application do you have?
//     _[0.1.2.3.4.5]PC        what is it doing? (not to device servers)
//
// A device gets one question at a time, so that the replies of hundreds don't pile up.

#include "norik/udp_port.h"

#include <list>
#include <map>

enum class DeviceKind { programmable, server };

// What a device has told on one way.
struct Sighting {
    network::MacAddress mac{};
    network::Adapter adapter{};
    uint32_t ip = 0;
    bool isReachable = false; // it has answered from within a network on which it was asked
    int latency = 0;          // milliseconds
    // The fields of "<SIMULATOR-3.60.94>/build-1/lamps"; a server's last two are the texts that identify it.
    std::string version{}, buildId{}, application{};
    int state = 0; // a KAVOR_PCODE_MACHINE_MODE
};

// It lives in a shared_ptr, so that whoever hears of a device may end the search.
class Search : public std::enable_shared_from_this<Search> {
public:
    using Handler = std::function<void(const Sighting& device)>; // once for each device and way

    Search(DeviceKind kind, const std::vector<UdpWay>& ways, Handler found);
    void call();       // also makes up for questions and replies that were lost
    void reportRest(); // those that have answered the call, but not every question
    void end();        // nothing is heard any more
    bool hasHeard(const network::MacAddress& device) const { return devices_.contains(device); }

private:
    enum class Question { identity, state, none };
    struct Interview {
        Sighting told;
        Question open = Question::identity;
    };
    struct Way : UdpWay {
        explicit Way(const UdpWay& way) : UdpWay(way), socket({way.adapter.ip, 0}) {}
        network::UdpSocket socket;
        loop::SocketWatch watch;
        std::map<network::MacAddress, Interview> interviews;
    };
    // What holds on all ways once it was seen on one.
    struct Whereabouts {
        bool isLocal = false;
        bool isReachable = false;
    };

    void send(Way& way, std::string_view request);
    void receive(Way& way);
    void hear(Way& way, const protocol::Reply& reply, uint32_t sender);
    void meet(Way& way, const network::MacAddress& device, uint32_t sender);
    void ask(Way& way, const Interview& interview);
    void report(Interview& interview);

    DeviceKind kind_;
    Handler found_;
    std::list<Way> ways_;
    std::map<network::MacAddress, Whereabouts> devices_;
    int64_t lastCall_ = 0; // nanoseconds
    bool hasEnded_ = false;
};
