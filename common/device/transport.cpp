#include "common/device/transport.h"

#include "system/host.h"
#include "system/text.h"

#include <utility>

using namespace std::chrono_literals;

namespace {

constexpr size_t window = 4;
constexpr auto checkPeriod = 200ms;

// Every fifth time a device that doesn't answer gets a little more time.
std::chrono::nanoseconds patience(int attempts) { return attempts % 5 ? 500ms : 700ms; }

}

// Channels.

CKvTransport::Channel::Channel(CKvTransport& transport, ReplyHandler handler)
    : transport_(transport), handler_(std::move(handler)), number_(++transport.lastNumber_) {
    transport_.channels_[number_] = this;
}

CKvTransport::Channel::~Channel() {
    transport_.channels_.erase(number_);
    transport_.withdrawAll(*this);
    transport_.resendWindow();
}

CKvTransport::Request CKvTransport::Channel::sendTracked(std::string_view command) {
    return transport_.enqueue(*this, std::string(command), 0);
}

CKvTransport::Request CKvTransport::Channel::sendTagged(std::string_view command) {
    uint32_t tag = transport_.nextTag_++;
    if (!transport_.nextTag_) transport_.nextTag_ = 1;
    return transport_.enqueue(*this, protocol::tagged(command, tag), tag);
}

void CKvTransport::Channel::withdraw(const Request& request) {
    auto found = transport_.queue_.find(request.number);
    if (found != transport_.queue_.end()) transport_.withdraw(found);
}

void CKvTransport::Channel::withdrawAll() {
    transport_.withdrawAll(*this);
    transport_.fillWindow();
}

// The queue: its first entries are on the wire.

CKvTransport::Request CKvTransport::enqueue(const Channel& channel, std::string command, uint32_t tag) {
    uint64_t number = ++lastNumber_;
    queue_.emplace(number, Entry{prefix_ + command, &channel});
    fillWindow();
    return {number, tag};
}

void CKvTransport::withdraw(Queue::iterator request) {
    queue_.erase(request);
    fillWindow();
}

void CKvTransport::withdrawAll(const Channel& channel) {
    std::erase_if(queue_, [&](auto& entry) { return entry.second.channel == &channel; });
}

CKvTransport::Queue::iterator CKvTransport::windowEnd() {
    return queue_.size() <= window ? queue_.end() : std::next(queue_.begin(), window);
}

void CKvTransport::fillWindow() {
    for (auto entry = queue_.begin(); entry != windowEnd(); ++entry)
        if (!entry->second.attempts) transmit(entry->second);
}

void CKvTransport::resendWindow() {
    for (auto entry = queue_.begin(); entry != windowEnd(); ++entry) {
        entry->second.attempts = 0;
        transmit(entry->second);
    }
}

void CKvTransport::resendLate() {
    int64_t now = Host::current().steadyTime();
    for (auto entry = queue_.begin(); entry != windowEnd(); ++entry)
        if (now - entry->second.sent >= patience(entry->second.attempts).count()) transmit(entry->second);
}

void CKvTransport::transmit(Entry& entry) {
    ++entry.attempts;
    entry.sent = Host::current().steadyTime();
    if (port_) port_->send(entry.datagram, device_);
    watchWindow();
}

void CKvTransport::watchWindow() {
    if (check_.active()) return;
    check_.startOnce(checkPeriod, [this] {
        resendLate();
        if (!queue_.empty()) watchWindow();
    });
}

// The wire.

void CKvTransport::setDevice(const network::MacAddress& device) {
    device_ = device;
    prefix_ = "_" + protocol::addressText(device);
    takesAnyDevice_ = false;
}

void CKvTransport::clearDevice() {
    device_ = {};
    prefix_.clear();
    takesAnyDevice_ = false;
}

void CKvTransport::takeAnyDevice() {
    device_ = {};
    prefix_ = "_";
    takesAnyDevice_ = true;
}

void CKvTransport::sendImmediate(std::string_view command) {
    if (port_) port_->send(prefix_ + std::string(command), device_);
}

void CKvTransport::routeReply(std::string_view datagram) {
    auto reply = protocol::parseReply(datagram);
    if (!reply || (reply->address != device_ && !takesAnyDevice_)) return;
    // Handlers open and close channels. Those that open meanwhile have not asked for this reply.
    uint64_t last = lastNumber_;
    for (auto next = channels_.begin(); next != channels_.end() && next->first <= last;) {
        uint64_t number = next->first;
        ReplyHandler handler = next->second->handler_;
        handler(reply->text);
        next = channels_.upper_bound(number);
    }
}
