#pragma once
// Requests as frames of our own making, replies through an ordinary socket.

#include "common/device/port.h"

struct pcap;

class RawEthernetPort : public DevicePort {
public:
    // Throws a SystemError when the adapter can't be used; sending frames needs the right to capture packets.
    RawEthernetPort(const network::Adapter& adapter, DatagramHandler arrived);
    void send(std::string_view request, const network::MacAddress& device) override;

private:
    struct Close {
        void operator()(pcap* capture) const;
    };

    network::Adapter adapter_;
    ReplySocket replies_;
    std::unique_ptr<pcap, Close> capture_;
};

// All Ethernet adapters that have an address.
DeviceTransport rawEthernetTransport();
