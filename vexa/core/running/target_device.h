#pragma once
// The device object of the project's transport. Its events also come from inside calls to it.

#include "interfaces/devra.h"
#include "interfaces/norik.h"
#include "system/events.h"
#include "vexa/core/notification.h"

namespace vexa {

class CTargetDevice {
public:
    ~CTargetDevice() { release(); }

    // False when there is no such class, or it lacks a face; then there is no object.
    bool Connect(std::string_view progId);
    bool Connect(IUnknown& object, std::string_view progId);
    void Disconnect();

    explicit operator bool() const { return bool(connection); }
    const std::string& progId() const { return progId_; }

    Ref<IKvConnection> connection;
    Ref<IKvCachingLoader> loader;
    Ref<IKvCmdTarget> commands;
    Ref<IKvDebuggee> debuggee;

    Notification<LONG /*error*/, std::string /*details*/> connectComplete, loadComplete, disconnected;
    Notification<int> progress;
    Notification<std::string /*reply*/> commandComplete;
    Notification<LONG /*kind*/, std::string> trace;
    Notification<> keepAlive, machineStateChanged;
    Notification<LONG /*error*/> debugCommandComplete;
    Notification<LONG /*error*/, ULONG /*address*/, std::span<const BYTE>, LONG_PTR /*tag*/> readComplete;
    Notification<> gone; // the object, with whatever it had to do

private:
    void handle(DISPID event, const com::Arguments& arguments);
    void release();

    std::string progId_;
    std::vector<com::Subscription> subscriptions_;
};

// The dialog in which the user finds devices; the default one has no name. What it throws is for the user.
Ref<IKvDialog> createExplorer(std::string_view progId);

// "0.1.2.3.4.5" of "password@0.1.2.3.4.5"
inline std::string_view placeIn(std::string_view address) { return address.substr(address.rfind('@') + 1); }

// "password@0.1.2.3.4.5"
std::string MakeDeviceAddress(std::string_view address, std::string_view password, bool alsoEmptyPassword = false);

}
