#pragma once
// The device object of the running operation. Such an object fires events from inside its methods, while their handlers
// open dialogs and release it. So here every outcome, a refused call too, comes later from the message loop, and none
// comes after close().

#include "devra/explorer/equipment.h"
#include "interfaces/norik.h"
#include "system/events.h"

class DeviceLink {
public:
    class Listener {
    public:
        virtual void OnConnectComplete(LONG error, const std::string& details) = 0;
        virtual void OnDisconnect(const std::string& details) = 0; // not one that was asked for
        virtual void OnCommandComplete(LONG error, const std::string& details, const std::string& response) = 0;
        virtual void OnLoadProgress(int percentage) = 0;
        virtual void OnLoadComplete(LONG error, const std::string& details) = 0;

    protected:
        ~Listener() = default;
    };

    DeviceLink(const Equipment& equipment, Listener& listener) : equipment_(equipment), listener_(listener) {}
    ~DeviceLink() { close(); }
    DeviceLink(const DeviceLink&) = delete;
    DeviceLink& operator=(const DeviceLink&) = delete;

    bool openCommandTarget(std::u16string_view progId);
    bool openLoader(std::u16string_view progId);
    void close(); // cancels what runs

    void connect(const std::string& address); // anew, if it is connected
    void command(const std::string& text);
    bool sendImmediate(std::string_view command);
    bool load(const std::string& path, int flags); // false: the file was refused

    void deliverOutcomes(); // those that are known by now

private:
    template <class Face> bool open(std::u16string_view progId, Ref<Face>& face, const GUID& events);
    void subscribe(IUnknown* object, const GUID& events);
    void onEvent(DISPID event, const com::Arguments& arguments);
    void later(std::function<void()> outcome);

    const Equipment& equipment_;
    Listener& listener_;
    Ref<IKvConnection> connection_;
    Ref<IKvCmdTarget> commands_;
    Ref<IKvLoader> loader_;
    std::vector<com::Subscription> subscriptions_;
};
