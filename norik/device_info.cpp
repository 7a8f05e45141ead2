#include "norik/device_info.h"

#include "interfaces/norik.h"
#include "system/object.h"

namespace {

class CKvAdapterInfo : public com::Object<IKvAdapterInfo> {
public:
    explicit CKvAdapterInfo(network::Adapter adapter) : adapter_(std::move(adapter)) {}

    HRESULT get_Type(LONG* type) override {
        return returnValue(adapter_.wireless   ? KADAPTER_WIFI
                           : adapter_.ethernet ? KADAPTER_ETHERNET
                                               : KADAPTER_OTHER,
                           type);
    }
    HRESULT get_Name(BSTR* name) override { return returnText(adapter_.name, name); }
    HRESULT get_IpAddress(BSTR* ip) override { return returnText(network::ipText(adapter_.ip), ip); }

private:
    network::Adapter adapter_;
};

// What both kinds of device tell.
template <class Face> class Info : public com::Object<Face> {
public:
    explicit Info(std::shared_ptr<const Sighting> latest) : latest_(std::move(latest)) {}

    HRESULT get_MacAddress(BSTR* mac) override { return returnText(protocol::macText(latest_->mac), mac); }
    HRESULT get_IpAddress(BSTR* ip) override { return returnText(network::ipText(latest_->ip), ip); }
    HRESULT get_Latency(LONG* milliseconds) override { return returnValue(latest_->latency, milliseconds); }
    HRESULT get_Version(BSTR* version) override { return returnText(latest_->version, version); }

protected:
    std::shared_ptr<const Sighting> latest_;
};

class CKvDeviceInfo : public Info<IKvDeviceInfo> {
public:
    using Info::Info;

    HRESULT get_Adapter(IKvAdapterInfo** adapter) override {
        return com::guard(
            [&] { return returnObject<IKvAdapterInfo>(com::make<CKvAdapterInfo>(latest_->adapter).get(), adapter); });
    }
    HRESULT get_ApplicationName(BSTR* name) override { return returnText(latest_->application, name); }
    HRESULT get_BuildId(BSTR*) override { return com::fail(E_NOTIMPL); }
    HRESULT get_State(LONG* state) override { return returnValue(latest_->state, state); }
};

class CKvServerInfo : public Info<IKvServerInfo> {
public:
    using Info::Info;

    HRESULT get_IsReachable(VARIANT_BOOL* reachable) override {
        return returnValue(variantBool(latest_->isReachable), reachable);
    }
    HRESULT get_Port(LONG*) override { return com::fail(E_NOTIMPL); }
    HRESULT get_Status(BSTR*) override { return com::fail(E_NOTIMPL); }
    HRESULT get_OwnerName(BSTR* name) override { return returnText(latest_->buildId, name); }
    HRESULT get_DeviceName(BSTR* name) override { return returnText(latest_->application, name); }
};

}

Ref<IUnknown> makeDeviceInfo(DeviceKind kind, std::shared_ptr<const Sighting> latest) {
    if (kind == DeviceKind::server) return com::make<CKvServerInfo>(std::move(latest));
    return com::make<CKvDeviceInfo>(std::move(latest));
}
