#include "common/device/device_connection.h"

#include "system/text.h"

using namespace std::chrono_literals;

namespace {

// "0.1.2.3.4.5"; numbers beyond 255 lose their upper bits, and whatever follows the sixth one is ignored.
std::optional<network::MacAddress> parseDeviceAddress(std::string_view text) {
    network::MacAddress address;
    std::vector<std::string> numbers = text::split(text, '.');
    if (numbers.size() < address.size()) return std::nullopt;
    for (size_t i = 0; i < address.size(); ++i) {
        if (numbers[i].empty() || numbers[i].find_first_not_of("0123456789") != std::string::npos) return std::nullopt;
        address[i] = uint8_t(text::leadingNumber(numbers[i]));
    }
    return address;
}

}

bool CKvTransportImpl::aimAt(std::string_view place) {
    if (auto line = std::get_if<DeviceLine>(&way_)) {
        if (!place.empty() && !line->isPlace(place)) return false;
        place_ = place;
    } else if (place.empty()) {
        transport_.clearDevice();
    } else if (auto device = parseDeviceAddress(place)) {
        transport_.setDevice(*device);
    } else {
        return false;
    }
    return true;
}

void CKvTransportImpl::open() {
    if (auto line = std::get_if<DeviceLine>(&way_)) return openLine(*line);
    choice_.SelectAdapter(std::get<DeviceTransport>(way_), transport_.device(),
                          [this](const DeviceAdapter* adapter) { useAdapter(adapter); });
}

void CKvTransportImpl::useAdapter(const DeviceAdapter* adapter) {
    auto failure = [&](std::string_view reason) { return text::format("%s failed (%s).", wayName(), reason); };
    if (!adapter) return finish(errors::generalFailure, failure("could not find a suitable network interface"));
    auto port = (*adapter)([this](std::string_view datagram) { receive(datagram); });
    if (!port) return finish(errors::generalFailure, failure("could not connect to the network interface"));
    transport_.open(std::move(port));
    logIn();
}

void CKvTransportImpl::openLine(const DeviceLine& line) {
    try {
        transport_.open(line.open(
            place_, [this](std::string_view datagram) { receive(datagram); },
            [this](const errors::SystemError& reason) { lose(reason); }));
    } catch (const errors::SystemError& reason) {
        return lose(reason);
    }
    transport_.takeAnyDevice();
    if (!line.needsMac) return logIn();
    askingForMac_.startRepeating(1000ms, [this] { transport_.sendImmediate("?"); });
    transport_.sendImmediate("?");
}

void CKvTransportImpl::receive(std::string_view datagram) {
    Ref<IUnknown> alive(this);
    if (!askingForMac_.active()) return transport_.routeReply(datagram);
    auto reply = protocol::parseReply(datagram);
    if (!reply) return;
    askingForMac_.stop();
    transport_.setDevice(reply->address);
    logIn();
}

void CKvTransportImpl::logIn() {
    if (!password()) return finish(errors::success, text::format("%s connection established", wayName()));
    login_.start(*password(), [this](LONG error, std::string_view details) { finish(error, details); });
}

void CKvTransportImpl::close() {
    choice_.stop();
    askingForMac_.stop();
    login_.stop();
    transport_.close();
}

std::string_view CKvTransportImpl::wayName() const {
    return std::visit([](const auto& way) { return way.name; }, way_);
}
