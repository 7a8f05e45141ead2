#include "norpak/raw_ethernet_port.h"

#include "norpak/frame.h"
#include "platform/errors.h"

#include <pcap/pcap.h>

void RawEthernetPort::Close::operator()(pcap* capture) const { pcap_close(capture); }

RawEthernetPort::RawEthernetPort(const network::Adapter& adapter, DatagramHandler arrived)
    : adapter_(adapter), replies_(adapter.ip, std::move(arrived)) {
    constexpr int snapshotLength = 4096, notPromiscuous = 0, noTimeout = 0;
    char error[PCAP_ERRBUF_SIZE] = "";
    capture_.reset(pcap_open_live(adapter.name.c_str(), snapshotLength, notPromiscuous, noTimeout, error));
    if (!capture_) throw errors::SystemError(errors::accessDenied, error);
    // Nothing is read here: the system needn't collect frames.
    bpf_insn refuseAll{.code = BPF_RET | BPF_K, .jt = 0, .jf = 0, .k = 0};
    bpf_program filter{.bf_len = 1, .bf_insns = &refuseAll};
    pcap_setfilter(capture_.get(), &filter);
}

void RawEthernetPort::send(std::string_view request, const network::MacAddress& device) {
    auto frame = buildFrame({adapter_.mac, {adapter_.ip, replies_.port()}, device}, request);
    pcap_sendpacket(capture_.get(), frame.data(), int(frame.size()));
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
