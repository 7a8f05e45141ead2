#pragma once
// The device object: one connection to a device, and everything that can be done over it. It lives on the message loop
// of the thread that created it. The libraries add the way to the device.

#include "common/device/debuggee.h"
#include "common/device/device_connection.h"
#include "common/device/loader.h"

class CNorikDevice : public com::Object<com::ConnectionPoints> {
public:
    explicit CNorikDevice(DeviceWay way);
    ~CNorikDevice() override;

private:
    class Immediate : public com::Part<IKvSendImmediate> {
    public:
        Immediate(IUnknown& object, CKvTransport& transport) : Part(object), transport_(transport) {}
        HRESULT SendImmediate(const BYTE* command, int length) override;

    private:
        CKvTransport& transport_;
    };

    void* findInterface(const GUID& iid) override;

    CKvTransport transport_;
    CKvCmdTargetImpl commands_;
    CKvTransportImpl connection_;
    Immediate immediate_;
    CKvLoaderImpl loader_;
    CNorikDebuggeeImpl debuggee_;
};
