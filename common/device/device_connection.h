#pragma once
// Connects the device object with its device: chooses the adapter and opens a port on it, or opens a line and asks who
// is there; then it logs in.

#include "common/device/adapter_choice.h"
#include "common/device/connection.h"
#include "common/device/login.h"

class CKvTransportImpl final : public CKvConnectionImpl {
public:
    CKvTransportImpl(IUnknown& object, DeviceWay way, CKvTransport& transport, CKvCmdTargetImpl& commands)
        : CKvConnectionImpl(object), way_(std::move(way)), transport_(transport), login_(commands) {}

    void close() override;

private:
    bool aimAt(std::string_view place) override;
    void open() override;
    void useAdapter(const DeviceAdapter* adapter);
    void openLine(const DeviceLine& line);
    void receive(std::string_view datagram);
    void logIn();
    std::string_view wayName() const;

    DeviceWay way_;
    CKvTransport& transport_;
    AdapterChoice choice_;
    std::string place_; // at the end of a line
    loop::Timer askingForMac_;
    CNorikLogin login_;
};
