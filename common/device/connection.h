#pragma once
// Connects the device object with its device: chooses the adapter, opens a port on it and logs in.

#include "common/device/adapter_choice.h"
#include "common/device/login.h"

class CKvTransportImpl : public com::Dispatched<CKvTransportImpl, com::Part<IKvConnection>> {
public:
    CKvTransportImpl(IUnknown& object, DeviceTransport way, CKvTransport& transport, CKvCmdTargetImpl& commands)
        : Dispatched(object), way_(std::move(way)), transport_(transport), login_(commands) {}
    com::SinkList events{_IKvConnectionEvents::iid};

    HRESULT put_Address(BSTR address) override;
    HRESULT get_Address(BSTR* address) override;
    HRESULT put_TransportParams(BSTR parameters) override;
    HRESULT get_TransportParams(BSTR* parameters) override;
    HRESULT get_Connected(VARIANT_BOOL* connected) override;
    HRESULT Connect() override;
    HRESULT Disconnect() override;
    static std::span<const com::Member<CKvTransportImpl>> members();

    void close(); // without an event

private:
    enum class State { disconnected, choosingAdapter, loggingIn, connected };

    void useAdapter(const DeviceAdapter* adapter);
    void finish(LONG error, std::string_view details);
    void fire(DISPID event, LONG code, std::string_view details);

    DeviceTransport way_;
    CKvTransport& transport_;
    AdapterChoice choice_;
    CNorikLogin login_;
    State state_ = State::disconnected;
    Bstr address_, parameters_;
    std::optional<std::string> password_;
};
