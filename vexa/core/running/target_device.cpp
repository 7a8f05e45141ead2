#include "vexa/core/running/target_device.h"

#include "system/text.h"

namespace vexa {

namespace {

class DebuggeeSink : public com::Object<_IKvDebuggeeEvents> {
public:
    explicit DebuggeeSink(CTargetDevice& target) : target_(target) {}

    HRESULT OnKeepAlive() override { return com::guard(target_.keepAlive); }
    HRESULT OnPCodeMachineStateChange() override { return com::guard(target_.machineStateChanged); }
    HRESULT OnMemoryProgress(int percentage) override {
        return com::guard([&] { target_.progress(percentage); });
    }
    HRESULT OnError(LONG, BSTR) override { return S_OK; }
    HRESULT OnDebugCommandComplete(LONG error, BSTR) override {
        return com::guard([&] { target_.debugCommandComplete(error); });
    }
    HRESULT OnReadMemoryComplete(LONG error, BSTR, ULONG address, ULONG length, void* bytes, LONG_PTR tag) override {
        const std::span read(static_cast<const BYTE*>(bytes), bytes ? length : 0);
        return com::guard([&] { target_.readComplete(error, address, read, tag); });
    }

private:
    CTargetDevice& target_;
};

}

bool CTargetDevice::Connect(std::string_view progId) {
    Disconnect();
    try {
        return Connect(*com::create<IUnknown>(text::widen(progId)), progId);
    } catch (const com::ComError&) {
        return false;
    }
}

bool CTargetDevice::Connect(IUnknown& object, std::string_view progId) {
    Disconnect();
    const Ref<IUnknown> held(&object);
    connection = held.as<IKvConnection>();
    loader = held.as<IKvCachingLoader>();
    commands = held.as<IKvCmdTarget>();
    debuggee = held.as<IKvDebuggee>();
    progId_ = progId;
    const auto subscribe = [&] {
        const auto handler = [this](DISPID event, const com::Arguments& arguments) { handle(event, arguments); };
        for (const GUID& events :
             {_IKvConnectionEvents::iid, _IKvLoaderEvents::iid, _IKvCmdTargetEvents::iid, _IKvTrace::iid})
            subscriptions_.emplace_back(&object, events, handler);
        subscriptions_.emplace_back(&object, _IKvDebuggeeEvents::iid, com::make<DebuggeeSink>(*this).get());
    };
    if (connection && loader && commands && debuggee && SUCCEEDED(com::guard(subscribe))) return true;
    release();
    return false;
}

void CTargetDevice::Disconnect() {
    if (!*this) return;
    release();
    gone();
}

void CTargetDevice::release() {
    subscriptions_.clear();
    connection = nullptr;
    loader = nullptr;
    commands = nullptr;
    debuggee = nullptr;
    progId_.clear();
}

void CTargetDevice::handle(DISPID event, const com::Arguments& arguments) {
    const auto textAt = [&](UINT index) { return bstrUtf8(arguments.text(index)); };
    switch (event) {
    case _IKvConnectionEvents::OnConnectComplete: return connectComplete(arguments.number(0), textAt(1));
    case _IKvConnectionEvents::OnDisconnect: return disconnected(arguments.number(0), textAt(1));
    case _IKvLoaderEvents::OnLoadProgress: return progress(arguments.number(0));
    case _IKvLoaderEvents::OnLoadComplete: return loadComplete(arguments.number(0), textAt(1));
    case _IKvCmdTargetEvents::OnCommandComplete: return commandComplete(textAt(2));
    case _IKvTrace::OnTrace: return trace(arguments.number(0), textAt(1));
    }
}

Ref<IKvDialog> createExplorer(std::string_view progId) {
    try {
        return com::create<IKvDialog>(text::widen(progId.empty() ? "devra.browsedlg" : progId));
    } catch (const com::ComError&) { // its library may be of a newer build than this program
        throw std::runtime_error("Unable to open the device explorer. Starting VEXA again may help.");
    }
}

std::string MakeDeviceAddress(std::string_view address, std::string_view password, bool alsoEmptyPassword) {
    return password.empty() && !alsoEmptyPassword ? std::string(address) : text::format("%s@%s", password, address);
}

}
