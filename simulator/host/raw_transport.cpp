#include "simulator/host/raw_transport.h"

#include "common/protocol/simulator.h"

#include <algorithm>
#include <pcap/pcap.h>
#include <utility>

void RawTransport::Close::operator()(pcap* capture) const { pcap_close(capture); }

std::vector<RawTransport::Adapter> RawTransport::adapters(std::string& error) {
    char message[PCAP_ERRBUF_SIZE] = "";
    pcap_if_t* list = nullptr;
    if (pcap_findalldevs(&list, message)) error = message;
    auto known = simulator::knownAdapters();
    std::vector<Adapter> adapters;
    for (pcap_if_t* entry = list; entry; entry = entry->next) {
        // The library also lists buses, queues and other things that carry no frames.
        auto adapter = std::ranges::find(known, std::string_view(entry->name), &network::Adapter::name);
        if (adapter == known.end() || !adapter->ethernet || adapter->name == simulator::hostEnd) continue;
        adapters.push_back({entry->name, entry->description ? entry->description : entry->name});
    }
    if (list) pcap_freealldevs(list);
    return adapters;
}

// The same failure, tried again every half second or by whoever sends to the device, is logged once.
bool RawTransport::fail(const std::string& message) {
    if (failures_.insert(message).second) log_.LogMessage(message);
    lastFailure_ = message;
    return false;
}

bool RawTransport::failToOpen(const std::string& adapter, std::string_view reason) {
    return fail(text::format("Failed to open WinPcap device '%s' (%s)", adapter, reason));
}

std::string RawTransport::obstacle() {
    open();
    return hasObstacle_ ? lastFailure_ : "";
}

bool RawTransport::open() {
    if (capture_) return true;
    std::string error;
    auto all = adapters(error);
    if (!error.empty()) return fail(text::format("Failed to find a WinPcap device (%s)", error));
    auto wanted = std::ranges::find(all, adapter_, &Adapter::name);
    // Other adapters don't lead to this computer. After a restart the device is within its reach without any.
    hasObstacle_ = wanted == all.end() && adapter_ == simulator::deviceEnd;
    if (hasObstacle_ && std::exchange(wasOpen_, false)) log_.restart(RestartCause::user);
    if (hasObstacle_) return failToOpen(adapter_, "the cable is gone");
    if (all.empty()) return fail("No WinPcap devices available");
    return openAdapter(wanted == all.end() ? all.front() : *wanted);
}

bool RawTransport::openAdapter(const Adapter& adapter) {
    constexpr int snapshotLength = 65536, readTimeout = 1;
    constexpr int bufferSize = 8 << 20; // each frame takes as much as the longest
    char error[PCAP_ERRBUF_SIZE] = "";
    capture_.reset(pcap_create(adapter.name.c_str(), error));
    pcap* capture = capture_.get();
    int result = PCAP_ERROR;
    if (capture && pcap_set_snaplen(capture, snapshotLength) == 0 && pcap_set_buffer_size(capture, bufferSize) == 0 &&
        pcap_set_promisc(capture, 1) == 0 && pcap_set_timeout(capture, readTimeout) == 0 &&
        pcap_set_immediate_mode(capture, 1) == 0)
        result = pcap_activate(capture);
    if (result >= 0) result = std::min(pcap_setnonblock(capture, 1, error), pcap_setdirection(capture, PCAP_D_IN));
    if (result < 0) {
        hasObstacle_ = result == PCAP_ERROR_PERM_DENIED;
        std::string reason = capture_ ? pcap_geterr(capture_.get()) : error;
        capture_.reset();
        if (reason.empty()) reason = pcap_statustostr(result);
        return failToOpen(adapter.description, reason);
    }
    adapter_ = adapter.name;
    lastFailure_.clear();
    failures_.clear();
    wasOpen_ = true;
    log_.log("Using WinPcap device '%s'", adapter.description);
    return true;
}

std::optional<network::Adapter> RawTransport::ownAdapter() const {
    auto all = simulator::knownAdapters();
    auto own = std::ranges::find(all, adapter_, &network::Adapter::name);
    return own == all.end() ? std::nullopt : std::optional(*own);
}

bool RawTransport::isUp() {
    auto own = ownAdapter();
    return capture_ && own && own->up;
}

network::MacAddress RawTransport::macAddress() {
    if (auto own = ownAdapter()) return own->mac;
    fail("Failed to get address from WinPcap device");
    return {};
}

std::optional<size_t> RawTransport::receive(std::span<uint8_t> buffer, network::Address& from) {
    if (auto size = port_ ? port_->receive(buffer, from) : std::nullopt) return size;
    pcap_pkthdr* header = nullptr;
    const u_char* frame = nullptr;
    int result = capture_ ? pcap_next_ex(capture_.get(), &header, &frame) : 0;
    if (result == PCAP_ERROR) capture_.reset(); // the adapter has gone
    if (result != 1) return std::nullopt;
    size_t size = std::min<size_t>(buffer.size(), header->caplen);
    std::copy_n(frame, size, buffer.begin());
    return size;
}

bool RawTransport::send(std::span<const uint8_t> frame, network::Address to) {
    if (to != network::Address{}) return port_ && port_->send(frame, to);
    if (capture_ && pcap_inject(capture_.get(), frame.data(), frame.size()) == int(frame.size())) return true;
    return fail("Failed to send WinPcap packet");
}

void RawTransport::wait(int milliseconds) {
    wakeup_.wait(capture_ ? pcap_get_selectable_fd(capture_.get()) : -1, milliseconds,
                 port_ ? port_->descriptor() : -1);
}
