#include "devra/explorer/discovery.h"

#include "common/protocol/messages.h"
#include "system/text.h"

Discovery::Discovery(DeviceList& list, ExplorerDisplay& display, const ExplorerSettings& settings,
                     const Equipment& equipment, std::string currentMac)
    : list_(list), display_(display), settings_(settings), currentMac_(std::move(currentMac)) {
    create(devices_, equipment);
    create(servers_, equipment);
}

Discovery::~Discovery() {
    devices_.events = {};
    servers_.events = {};
    abort();
}

void Discovery::create(Source& source, const Equipment& equipment) {
    try {
        Ref<IUnknown> object = equipment.create(source.progId);
        source.events = com::Subscription(
            object.get(), _IKvRefreshEvents::iid,
            [this, &source](DISPID event, const com::Arguments& arguments) { onEvent(source, event, arguments); });
        source.object = object.as<IKvRefresh>();
    } catch (const com::ComError&) {
        // Each refresh that needs it says so.
    }
}

void Discovery::refresh() {
    display_.showNoDevices(false);
    display_.showFileProgress(0);
    list_.makeStale();
    display_.showStatus("Refreshing Device list, please wait...");
    start(devices_);
    if (settings_.showsServers)
        start(servers_);
    else
        skip(servers_);
    display_.updateEnabling();
}

void Discovery::start(Source& source) {
    try {
        if (!source.object) throw com::ComError(E_FAIL, text::widen(source.whenMissing));
        bool isOnAll = settings_.adapter == network::MacAddress{};
        com::check(source.object->put_Adapter(isOnAll ? Bstr() : Bstr(protocol::macText(settings_.adapter))));
        com::check(source.object->Refresh());
        source.isRunning = true;
        source.percentage = 0;
    } catch (const com::ComError& error) {
        skip(source);
        display_.showStatus(error.what());
    }
}

// It counts as complete, also when it still runs for the refresh before.
void Discovery::skip(Source& source) {
    source.percentage = 100;
    if (std::exchange(source.isRunning, false)) source.object->Abort();
}

void Discovery::abort() {
    for (Source* source : {&devices_, &servers_})
        if (source->object) source->object->Abort();
}

void Discovery::onEvent(Source& source, DISPID event, const com::Arguments& arguments) {
    switch (event) {
    case _IKvRefreshEvents::OnRefreshProgress: return OnRefreshProgress(source, arguments.number(0));
    case _IKvRefreshEvents::OnRefreshComplete: return OnRefreshComplete(source);
    case _IKvRefreshEvents::OnDeviceFound: return OnDeviceFound(source, arguments.number(0));
    case _IKvRefreshEvents::OnDeviceRemoved: return OnDeviceRemoved(source, arguments.number(0));
    }
}

void Discovery::OnRefreshProgress(Source& source, int percentage) {
    source.percentage = percentage;
    display_.showFileProgress((devices_.percentage + servers_.percentage) / 2);
}

void Discovery::OnRefreshComplete(Source& source) {
    source.percentage = 100;
    if (!std::exchange(source.isRunning, false) || isRunning()) return;
    display_.showFileProgress(0);
    display_.showStatus("Refresh complete.\n");
    display_.updateEnabling();
    display_.showNoDevices(list_.rows().empty());
}

void Discovery::OnDeviceFound(Source& source, LONG key) {
    try {
        if (auto row = list_.find(source.kind, key)) return list_.readAgain(*row);
        DeviceListEntry entry{.kind = source.kind, .key = key};
        com::check(source.object->GetDevice(key, entry.info.put()));
        entry.read();
        entry.isCurrent = !entry.isServer() && !currentMac_.empty() && text::sameName(entry.mac, currentMac_);
        entry.isSelected = entry.isCurrent;
        list_.add(std::move(entry));
    } catch (const com::ComError&) {
        // A device of which nothing can be learnt is not listed.
    }
}

void Discovery::OnDeviceRemoved(Source& source, LONG key) {
    if (auto row = list_.find(source.kind, key)) list_.remove(*row);
}
