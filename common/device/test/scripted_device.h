#pragma once
// A device object with a device that says what a test tells it to, and a list of what the object tells its client:
//
//     connect();
//     debuggee->BeginDebug();
//     EXPECT_THAT(takeSent(), ElementsAre("PC|00000001"));
//     answer("A**B/00/...|00000001");
//     EXPECT_THAT(takeEvents(), ElementsAre("OnKeepAlive", ...));

#include "common/device/device_object.h"
#include "system/text.h"

#include <gmock/gmock.h>
#include <set>

using testing::ElementsAre;
using testing::IsEmpty;

constexpr std::string_view stopped = "A**B/00/&h A:00000000,B:00000000,PC:00000200,SP:40,FL:***/00000";
constexpr std::string_view running = "A*R*/00/&h A:00000000,B:00000000,PC:00000200,SP:40,FL:***/00000";

class DeviceTest : public testing::Test {
    std::vector<DatagramHandler> ports_; // empty: closed
    std::vector<std::string> sent_, events_;

protected:
    static constexpr std::string_view address = "_[0.1.2.3.4.5]", replyAddress = "[000.001.002.003.004.005]";

    // The client's side.

    Ref<CNorikDevice> device;
    Ref<IKvConnection> connection;
    Ref<IKvCmdTarget> commands;
    Ref<IKvCachingLoader> loader;
    Ref<IKvDebuggee> debuggee;

    void SetUp() override { create(); }
    void create() {
        device = com::make<CNorikDevice>(transport());
        connection = device.as<IKvConnection>();
        commands = device.as<IKvCmdTarget>();
        loader = device.as<IKvCachingLoader>();
        debuggee = device.as<IKvDebuggee>();
        for (const GUID& iid :
             {_IKvConnectionEvents::iid, _IKvCmdTargetEvents::iid, _IKvLoaderEvents::iid, _IKvTrace::iid})
            advise(iid, com::make<DispatchSink>(*this, iid).get());
        advise(_IKvDebuggeeEvents::iid, com::make<DebugSink>(*this).get());
    }
    void release() {
        connection = nullptr;
        commands = nullptr;
        loader = nullptr;
        debuggee = nullptr;
        device = nullptr;
    }
    void connect(std::u16string_view to = u"0.1.2.3.4.5") {
        com::check(connection->put_Address(Bstr(to)));
        com::check(connection->Connect());
    }
    bool isConnected() {
        VARIANT_BOOL connected = VARIANT_FALSE;
        connection->get_Connected(&connected);
        return connected;
    }
    // What the client has heard since it was asked last: "OnConnectComplete 0 Login successful".
    std::vector<std::string> takeEvents() { return std::exchange(events_, {}); }
    std::function<void(const std::string& event)> reaction; // of a sink

    // The device's side.

    size_t adapters = 1;
    bool needsAnswer = false;     // even of the only one
    std::set<size_t> brokenPorts; // in the order in which they are opened, from 0

    // What the device has been sent since it was asked last.
    std::vector<std::string> takeSent() { return std::exchange(sent_, {}); }
    void receive(std::string_view datagram, size_t port) {
        if (port >= ports_.size() || !ports_[port]) return;
        DatagramHandler arrived = ports_[port];
        arrived(datagram);
    }
    // From the port that was opened last.
    void answer(std::string_view text) { receive(std::string(replyAddress) + std::string(text), ports_.size() - 1); }
    size_t openedPorts() const { return ports_.size(); }

    // Lets the object's timers run.
    static void waitUntil(const std::function<bool()>& done,
                          std::chrono::milliseconds limit = std::chrono::seconds(5)) {
        auto end = std::chrono::steady_clock::now() + limit;
        while (!done() && std::chrono::steady_clock::now() < end)
            if (!loop::MessageLoop::current().dispatchWaiting())
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }

private:
    struct Port : DevicePort {
        Port(DeviceTest& test, size_t number) : test(test), number(number) {}
        ~Port() override { test.ports_[number] = nullptr; }
        void send(std::string_view request, const network::MacAddress& to) override {
            EXPECT_EQ(to, (network::MacAddress{0, 1, 2, 3, 4, 5}));
            EXPECT_TRUE(request.starts_with(address)) << request;
            test.sent_.emplace_back(request.substr(address.size()));
        }
        DeviceTest& test;
        size_t number;
    };
    DeviceTransport transport() {
        const auto list = [this] {
            return std::vector<DeviceAdapter>(adapters, [this](DatagramHandler arrived) {
                ports_.push_back(std::move(arrived));
                bool isBroken = brokenPorts.contains(ports_.size() - 1);
                return isBroken ? nullptr : std::make_unique<Port>(*this, ports_.size() - 1);
            });
        };
        return {"Test", list, needsAnswer};
    }

    // The connection point is released at once: it would keep the object alive.
    void advise(const GUID& iid, IUnknown* sink) {
        Ref<IConnectionPoint> point;
        DWORD cookie;
        com::check(device.as<IConnectionPointContainer>()->FindConnectionPoint(iid, point.put()));
        com::check(point->Advise(sink, &cookie));
    }
    HRESULT hear(const std::string& event) {
        events_.push_back(event);
        if (reaction) reaction(event);
        return S_OK;
    }

    struct DispatchSink : com::Object<IDispatch> {
        DispatchSink(DeviceTest& test, const GUID& iid) : test(test), iid(iid) {}
        void* findInterface(const GUID& wanted) override {
            return wanted == iid ? static_cast<IDispatch*>(this) : nullptr;
        }
        HRESULT GetTypeInfoCount(UINT*) override { return E_NOTIMPL; }
        HRESULT GetTypeInfo(UINT, LCID, ITypeInfo**) override { return E_NOTIMPL; }
        HRESULT GetIDsOfNames(const GUID&, char16_t**, UINT, LCID, DISPID*) override { return E_NOTIMPL; }
        HRESULT Invoke(DISPID member, const GUID&, LCID, WORD, DISPPARAMS* params, VARIANT*, EXCEPINFO*,
                       UINT*) override {
            static const std::map<DISPID, std::string> names{{155, "OnConnectComplete"}, {156, "OnDisconnect"},
                                                             {172, "OnCommandComplete"}, {193, "OnLoadProgress"},
                                                             {194, "OnLoadComplete"},    {110, "OnTrace"}};
            com::Arguments arguments(*params);
            std::string event = names.at(member) + " " + std::to_string(arguments.number(0));
            for (UINT i = 1; i < arguments.count(); ++i)
                event += arguments[i].vt == VT_BSTR ? " " + bstrUtf8(arguments.text(i))
                         : arguments.object(i)      ? " object"
                                                    : "";
            return test.hear(event);
        }
        DeviceTest& test;
        GUID iid;
    };
    struct DebugSink : com::Object<_IKvDebuggeeEvents> {
        explicit DebugSink(DeviceTest& test) : test(test) {}
        HRESULT OnKeepAlive() override { return test.hear("OnKeepAlive"); }
        HRESULT OnPCodeMachineStateChange() override { return test.hear("OnPCodeMachineStateChange"); }
        HRESULT OnMemoryProgress(int percentage) override {
            return test.hear(text::format("OnMemoryProgress %d", percentage));
        }
        HRESULT OnError(LONG error, BSTR details) override {
            return test.hear(text::format("OnError %08x %s", error, bstrView(details)));
        }
        HRESULT OnDebugCommandComplete(LONG error, BSTR details) override {
            return test.hear(text::format("OnDebugCommandComplete %d %s", error, bstrView(details)));
        }
        HRESULT OnReadMemoryComplete(LONG error, BSTR, ULONG from, ULONG length, void* bytes, LONG_PTR value) override {
            auto first = static_cast<const uint8_t*>(bytes);
            std::string hex = protocol::hexText({first, length});
            return test.hear(text::format("OnReadMemoryComplete %d %x [%s] %d", error, from, hex, value));
        }
        DeviceTest& test;
    };
};
