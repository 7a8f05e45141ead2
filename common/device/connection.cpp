#include "common/device/connection.h"

#include "system/dual.h"
#include "system/errors.h"
#include "system/text.h"

#include <utility>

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

HRESULT returnCopy(const Bstr& text, BSTR* result) {
    if (!result) return com::fail(E_POINTER);
    *result = nullptr;
    return text.get() ? returnText(text.view(), result) : S_OK;
}

}

HRESULT CKvTransportImpl::put_Address(BSTR address) {
    return com::guard([&]() -> HRESULT {
        if (!SysStringLen(address)) {
            transport_.clearDevice();
            address_ = Bstr();
            password_.reset();
            return S_OK;
        }
        std::string text = bstrUtf8(address);
        size_t separator = text.rfind('@');
        bool hasPassword = separator != text.npos;
        auto device = parseDeviceAddress(hasPassword ? text.substr(separator + 1) : text);
        if (!device) return com::fail(E_INVALIDARG);
        address_ = Bstr(bstrView(address));
        password_ = hasPassword ? std::optional(text.substr(0, separator)) : std::nullopt;
        transport_.setDevice(*device);
        return S_OK;
    });
}

HRESULT CKvTransportImpl::get_Address(BSTR* address) { return returnCopy(address_, address); }

HRESULT CKvTransportImpl::put_TransportParams(BSTR parameters) {
    return com::guard([&] { parameters_ = parameters ? Bstr(bstrView(parameters)) : Bstr(); });
}

HRESULT CKvTransportImpl::get_TransportParams(BSTR* parameters) { return returnCopy(parameters_, parameters); }

HRESULT CKvTransportImpl::get_Connected(VARIANT_BOOL* connected) {
    if (!connected) return com::fail(E_POINTER);
    *connected = variantBool(state_ == State::connected);
    return S_OK;
}

HRESULT CKvTransportImpl::Connect() {
    if (state_ == State::connected) return S_OK;
    return com::guard([&] {
        Ref<IUnknown> alive(this);
        close();
        auto adapters = way_.adapters();
        state_ = State::choosingAdapter;
        choice_.SelectAdapter(std::move(adapters), transport_.device(),
                              [this](const DeviceAdapter* adapter) { useAdapter(adapter); });
    });
}

void CKvTransportImpl::useAdapter(const DeviceAdapter* adapter) {
    auto failure = [&](std::string_view reason) { return text::format("%s failed (%s).", way_.name, reason); };
    if (!adapter) return finish(errors::generalFailure, failure("could not find a suitable network interface"));
    bool isOpen = transport_.open(*adapter, [this](std::string_view datagram) {
        Ref<IUnknown> alive(this);
        transport_.routeReply(datagram);
    });
    if (!isOpen) return finish(errors::generalFailure, failure("could not connect to the network interface"));
    if (!password_) return finish(errors::success, text::format("%s connection established", way_.name));
    state_ = State::loggingIn;
    login_.start(*password_, [this](LONG error, std::string_view details) { finish(error, details); });
}

void CKvTransportImpl::finish(LONG error, std::string_view details) {
    state_ = error ? State::disconnected : State::connected;
    fire(_IKvConnectionEvents::OnConnectComplete, error, details);
}

void CKvTransportImpl::close() {
    state_ = State::disconnected;
    choice_.stop();
    login_.stop();
    transport_.close();
}

HRESULT CKvTransportImpl::Disconnect() {
    bool wasConnected = state_ == State::connected;
    close();
    if (wasConnected) fire(_IKvConnectionEvents::OnDisconnect, errors::success, "Connection closed");
    return S_OK;
}

void CKvTransportImpl::fire(DISPID event, LONG code, std::string_view details) {
    Ref<IUnknown> alive(this);
    events.fire(event, {code, text::widen(details)});
}

std::span<const com::Member<CKvTransportImpl>> CKvTransportImpl::members() {
    using Self = CKvTransportImpl;
    static const com::Member<Self> table[] = {
        com::setter<Self, &IKvConnection::put_Address>(150),
        com::getter<Self, &IKvConnection::get_Address>(150),
        com::setter<Self, &IKvConnection::put_TransportParams>(157),
        com::getter<Self, &IKvConnection::get_TransportParams>(157),
        com::getter<Self, &IKvConnection::get_Connected>(152),
        com::method<Self, &IKvConnection::Connect>(153),
        com::method<Self, &IKvConnection::Disconnect>(154),
    };
    return table;
}
