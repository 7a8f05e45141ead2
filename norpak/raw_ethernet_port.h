#pragma once
// Requests and replies as Ethernet frames. The computer's own IP stack would drop the replies of a device whose address
// belongs to another network, or that has none yet.

#include "common/device/port.h"
#include "system/message_loop.h"

struct pcap;

class RawEthernetPort : public DevicePort {
public:
    // Throws a SystemError when the adapter can't be used; it needs the right to capture packets.
    RawEthernetPort(const network::Adapter& adapter, DatagramHandler arrived);
    void send(std::string_view request, const network::MacAddress& device) override;

private:
    void openCapture();

    struct Close {
        void operator()(pcap* capture) const;
    };

    network::Adapter adapter_;
    network::UdpSocket address_; // nobody reads it, but the port is taken: else the computer refuses the replies
    std::unique_ptr<pcap, Close> capture_;
    loop::SocketWatch watch_;
};

// All Ethernet adapters that have an address.
DeviceTransport rawEthernetTransport();
