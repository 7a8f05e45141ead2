#include "common/device/device_object.h"

#include "system/bytes.h"

CNorikDevice::CNorikDevice(DeviceWay way)
    : commands_(*this, transport_), connection_(*this, std::move(way), transport_, commands_),
      immediate_(*this, transport_), loader_(*this, transport_), debuggee_(*this, transport_) {
    offerEvents({&connection_.events, &loader_.events, &debuggee_.events, &commands_.events, &debuggee_.traceEvents});
    connection_.onLoss = [this] { loader_.giveUp(); };
}

CNorikDevice::~CNorikDevice() {
    connection_.close();
    loader_.Cancel();
}

void* CNorikDevice::findInterface(const GUID& iid) {
    if (iid == IDispatch::iid || iid == IKvConnection::iid) return static_cast<IKvConnection*>(&connection_);
    if (iid == IKvCmdTarget::iid) return static_cast<IKvCmdTarget*>(&commands_);
    if (iid == IKvSendImmediate::iid) return static_cast<IKvSendImmediate*>(&immediate_);
    if (iid == IKvLoader::iid || iid == IKvCachingLoader::iid) return static_cast<IKvCachingLoader*>(&loader_);
    if (iid == IKvDebuggee::iid) return static_cast<IKvDebuggee*>(&debuggee_);
    return nullptr;
}

HRESULT CNorikDevice::Immediate::SendImmediate(const BYTE* command, int length) {
    if (length < 0) return com::fail(E_INVALIDARG);
    if (length && !command) return com::fail(E_POINTER);
    return com::guard([&] { transport_.sendImmediate(textOf({command, size_t(length)})); });
}
