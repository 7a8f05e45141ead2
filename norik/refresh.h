#pragma once
// The refresh object: keeps a list of the devices of one kind, and brings it up to date with a search of one second.
// Whoever hears an event may abort it, start it anew or release it.

#include "interfaces/norik.h"
#include "norik/search.h"
#include "system/events.h"

class CKvRefresh : public com::Object<IKvRefresh, com::ConnectionPoints> {
public:
    explicit CKvRefresh(DeviceKind kind) : kind_(kind) { offerEvents({&events_}); }
    ~CKvRefresh() override;

    HRESULT Refresh() override;
    HRESULT Abort() override;
    HRESULT get_DeviceCount(LONG*) override { return com::fail(E_NOTIMPL); }
    HRESULT GetDevice(LONG key, IUnknown** device) override;
    HRESULT put_Adapter(BSTR mac) override;

private:
    struct Device {
        std::shared_ptr<Sighting> latest;
        Ref<IUnknown> info;
    };

    void step();
    void enter(const Sighting& sighting);
    void conclude();
    void complete(LONG error, std::u16string_view details);
    void fire(DISPID event, std::initializer_list<Variant> arguments);

    const DeviceKind kind_;
    com::SinkList events_{_IKvRefreshEvents::iid};
    std::optional<network::MacAddress> adapter_;

    std::map<network::MacAddress, LONG> keys_;
    std::map<LONG, Device> devices_;
    LONG lastKey_ = 0;

    std::shared_ptr<Search> search_;
    int steps_ = 0;
    loop::Timer nextStep_;
};
