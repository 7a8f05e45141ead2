#include "devra/explorer/device_entry.h"

#include "common/protocol/messages.h"
#include "system/properties.h"
#include "system/text.h"

namespace {

void readAdapter(DeviceListEntry& entry, IKvDeviceInfo& device) {
    Ref<IKvAdapterInfo> adapter;
    if (FAILED(device.get_Adapter(adapter.put())) || !adapter) return;
    LONG type = com::get(*adapter, &IKvAdapterInfo::get_Type);
    const char* prefix = type == KADAPTER_ETHERNET ? "Ethernet - " : type == KADAPTER_WIFI ? "Wifi - " : "";
    std::string name = com::get(*adapter, &IKvAdapterInfo::get_Name);
    std::string ip = com::get(*adapter, &IKvAdapterInfo::get_IpAddress);
    entry.adapters.emplace(ip, text::format("Adapter\t\t%s%s\r\nAdapter IP\t%s\r\n", prefix, name, ip));
}

void readDevice(DeviceListEntry& entry, IKvDeviceInfo& device) {
    entry.latency = com::get(device, &IKvDeviceInfo::get_Latency);
    entry.state = com::get(device, &IKvDeviceInfo::get_State);
    entry.mac = com::get(device, &IKvDeviceInfo::get_MacAddress);
    entry.ip = com::get(device, &IKvDeviceInfo::get_IpAddress);
    entry.version = com::get(device, &IKvDeviceInfo::get_Version);
    entry.application = com::get(device, &IKvDeviceInfo::get_ApplicationName);
    readAdapter(entry, device);
}

void readServer(DeviceListEntry& entry, IKvServerInfo& server) {
    entry.latency = com::get(server, &IKvServerInfo::get_Latency);
    entry.mac = com::get(server, &IKvServerInfo::get_MacAddress);
    entry.ip = com::get(server, &IKvServerInfo::get_IpAddress);
    entry.isReachable = com::get(server, &IKvServerInfo::get_IsReachable);
    entry.version = com::get(server, &IKvServerInfo::get_Version);
    entry.application =
        com::get(server, &IKvServerInfo::get_OwnerName) + "/" + com::get(server, &IKvServerInfo::get_DeviceName);
}

template <class Info> Ref<Info> required(const Ref<IUnknown>& object) {
    Ref<Info> info = object.as<Info>();
    if (!info) throw com::ComError(E_NOINTERFACE);
    return info;
}

}

void DeviceListEntry::read() {
    if (isServer())
        readServer(*this, *required<IKvServerInfo>(info));
    else
        readDevice(*this, *required<IKvDeviceInfo>(info));
    isStale = false;
}

void DeviceListEntry::makeStale() {
    isStale = true;
    adapters.clear();
}

DevicePicture DeviceListEntry::picture() const {
    if (isStale) return DevicePicture::none;
    if (isServer()) return isReachable ? DevicePicture::reachableServer : DevicePicture::unreachableServer;
    switch (state) {
    case KPCM_MODE_RUNNING: return DevicePicture::running;
    case KPCM_MODE_STOPPED_IDLE: return DevicePicture::stopped;
    case KPCM_MODE_STOPPED_BUSY: return DevicePicture::paused;
    default: return DevicePicture::withoutState;
    }
}

std::string_view DeviceListEntry::text(int column) const {
    if (isStale && column != macColumn) return {};
    switch (column) {
    case macColumn: return mac;
    case ipColumn: return ip;
    case versionColumn: return version;
    case applicationColumn: return application;
    default: return {};
    }
}

std::string DeviceListEntry::tooltip() const {
    if (isStale || isServer()) return {};
    std::string tip = text::format("MAC\t\t%s\r\nIP\t\t%s\r\n", mac, ip);
    if (!version.empty()) tip += text::format("Version\t\t%s\r\n", version);
    if (!application.empty()) tip += text::format("Application\t%s\r\n", application);
    tip += text::format("Latency\t\t%ld ms\r\n", latency);
    tip += "\r\nVisible through the following PC interface(s):\r\n";
    for (const auto& [adapterIp, description] : adapters)
        tip += "\r\n" + description;
    return tip;
}

std::optional<std::string> canonicalMac(std::string_view text) {
    network::MacAddress mac;
    const std::vector<std::string> numbers = text::split(text, '.');
    if (numbers.size() < mac.size()) return std::nullopt;
    for (size_t i = 0; i < mac.size(); ++i) {
        if (text::trim(numbers[i]).find_first_of("0123456789") != 0) return std::nullopt;
        mac[i] = uint8_t(text::leadingNumber(numbers[i]));
    }
    return protocol::macText(mac);
}
