#pragma once
// Keeps the list filled with what the two refresh objects find: programmable devices and device servers.

#include "devra/explorer/device_list.h"
#include "devra/explorer/equipment.h"
#include "devra/explorer/explorer_settings.h"
#include "devra/explorer/user.h"
#include "system/events.h"

class Discovery {
public:
    // The device with the current MAC address is marked and selected when it comes.
    Discovery(DeviceList& list, ExplorerDisplay& display, const ExplorerSettings& settings, const Equipment& equipment,
              std::string currentMac);
    ~Discovery();
    Discovery(const Discovery&) = delete;
    Discovery& operator=(const Discovery&) = delete;

    void refresh();
    void abort();
    bool isRunning() const { return devices_.isRunning || servers_.isRunning; }

private:
    struct Source {
        DeviceKind kind;
        std::u16string_view progId;
        std::string_view whenMissing;
        Ref<IKvRefresh> object{};
        com::Subscription events{};
        bool isRunning = false;
        int percentage = 0;
    };

    void create(Source& source, const Equipment& equipment);
    void start(Source& source);
    void skip(Source& source);
    void onEvent(Source& source, DISPID event, const com::Arguments& arguments);
    void OnRefreshProgress(Source& source, int percentage);
    void OnRefreshComplete(Source& source);
    void OnDeviceFound(Source& source, LONG key);
    void OnDeviceRemoved(Source& source, LONG key);

    DeviceList& list_;
    ExplorerDisplay& display_;
    const ExplorerSettings& settings_;
    const std::string currentMac_;
    Source devices_{DeviceKind::programmable, u"norik.udprefresh",
                    "Unable to create UDP refresh object for KvOS Devices"};
    Source servers_{DeviceKind::server, u"fxd.udprefresh",
                    "Unable to create UDP refresh object for \"fixed firmware\" Device Servers"};
};
