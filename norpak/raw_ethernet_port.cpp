#include "norpak/raw_ethernet_port.h"

#include "norpak/frame.h"
#include "system/errors.h"
#include "system/text.h"

#include <pcap/pcap.h>
#include <tuple>

void RawEthernetPort::Close::operator()(pcap* capture) const { pcap_close(capture); }

RawEthernetPort::RawEthernetPort(const network::Adapter& adapter, DatagramHandler arrived)
    : adapter_(adapter), address_({adapter.ip, 0}) {
    openCapture();
    watch_.start(pcap_get_selectable_fd(capture_.get()), [this, arrived = std::move(arrived)] {
        pcap_pkthdr* header;
        const u_char* frame;
        if (pcap_next_ex(capture_.get(), &header, &frame) != 1) return;
        std::string reply(payloadOf({frame, header->caplen}));
        arrived(reply);
    });
}

void RawEthernetPort::openCapture() {
    constexpr int snapshotLength = 4096;
    char error[PCAP_ERRBUF_SIZE] = "";
    capture_.reset(pcap_create(adapter_.name.c_str(), error));
    if (!capture_) throw errors::SystemError(errors::accessDenied, error);
    pcap* capture = capture_.get();
    std::string replies =
        text::format("udp dst port %d and dst host %s", address_.local().port, network::ipText(adapter_.ip));
    bpf_program filter{};
    bool isOpen = pcap_set_snaplen(capture, snapshotLength) == 0 && pcap_set_immediate_mode(capture, 1) == 0 &&
                  pcap_activate(capture) >= 0 && pcap_setnonblock(capture, 1, error) == 0 &&
                  pcap_compile(capture, &filter, replies.c_str(), 1, PCAP_NETMASK_UNKNOWN) == 0 &&
                  pcap_setfilter(capture, &filter) == 0;
    pcap_freecode(&filter);
    if (!isOpen) throw errors::SystemError(errors::accessDenied, pcap_geterr(capture));
}

void RawEthernetPort::send(std::string_view request, const network::MacAddress& device) {
    auto frame = buildFrame({adapter_.mac, address_.local(), device}, request);
    std::ignore = pcap_sendpacket(capture_.get(), frame.data(), int(frame.size())); // as good as lost on its way
}

DeviceTransport rawEthernetTransport() {
    return {"WinPcap", [] {
                std::vector<DeviceAdapter> ways;
                for (const network::Adapter& adapter : network::adapters()) {
                    bool isUsable = adapter.ethernet && !adapter.loopback && adapter.ip;
                    if (!isUsable || adapter.mac == network::MacAddress{}) continue;
                    ways.push_back(adapterWith<RawEthernetPort>(adapter));
                }
                return ways;
            }};
}
