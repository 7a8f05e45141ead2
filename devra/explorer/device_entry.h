#pragma once
// What is known of one device, and how its row shows that.

#include "interfaces/norik.h"

#include <map>
#include <optional>
#include <string>

enum class DeviceKind { programmable, server };

enum class DevicePicture { none, reachableServer, unreachableServer, withoutState, running, stopped, paused };

enum DeviceColumn { pictureColumn, macColumn, ipColumn, versionColumn, applicationColumn, deviceColumnCount };

struct DeviceListEntry {
    DeviceKind kind = DeviceKind::programmable;
    LONG key = 0;         // within its refresh object
    Ref<IUnknown> info{}; // has IKvDeviceInfo or IKvServerInfo
    std::string mac{};
    std::string ip{};
    std::string version{};
    std::string application{}; // of a server: the two texts by which it identifies itself
    LONG latency = 0;          // milliseconds
    LONG state = 0;
    bool isReachable = false;                      // a server, by its IP address
    std::map<std::string, std::string> adapters{}; // through which it has answered: two lines by the adapter's IP

    bool isStale = false;   // it has not yet answered this refresh
    bool isCurrent = false; // the one that the host works with
    bool isSelected = false;

    void read(); // from the information object; throws a ComError
    void makeStale();

    bool isServer() const { return kind == DeviceKind::server; }
    const std::string& address() const { return isServer() && isReachable ? ip : mac; }
    DevicePicture picture() const;
    std::string_view text(int column) const;
    std::string tooltip() const; // lines of a name, tabs and a value
};

// "02.0.0.0.0.263" as a refresh writes it: "2.0.0.0.0.7". What follows a number's digits, or the sixth number, is
// ignored.
std::optional<std::string> canonicalMac(std::string_view text);
