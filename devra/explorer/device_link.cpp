#include "devra/explorer/device_link.h"

#include "system/bytes.h"
#include "system/errors.h"
#include "system/message_loop.h"

bool DeviceLink::openCommandTarget(std::u16string_view progId) {
    return open(progId, commands_, _IKvCmdTargetEvents::iid);
}

bool DeviceLink::openLoader(std::u16string_view progId) { return open(progId, loader_, _IKvLoaderEvents::iid); }

template <class Face> bool DeviceLink::open(std::u16string_view progId, Ref<Face>& face, const GUID& events) {
    close();
    try {
        Ref<IUnknown> object = equipment_.create(progId);
        face = object.as<Face>();
        connection_ = object.as<IKvConnection>();
        if (!face || !connection_) throw com::ComError(E_NOINTERFACE);
        subscribe(object.get(), events);
        subscribe(object.get(), _IKvConnectionEvents::iid);
        return true;
    } catch (const com::ComError&) {
        close();
        return false;
    }
}

void DeviceLink::subscribe(IUnknown* object, const GUID& events) {
    subscriptions_.emplace_back(object, events,
                                [this](DISPID event, const com::Arguments& arguments) { onEvent(event, arguments); });
}

void DeviceLink::close() {
    subscriptions_.clear();
    loop::MessageLoop::current().forget(this);
    if (auto loader = std::exchange(loader_, nullptr)) loader->Cancel();
    if (auto commands = std::exchange(commands_, nullptr)) commands->Cancel();
    if (auto connection = std::exchange(connection_, nullptr)) connection->Disconnect();
}

void DeviceLink::connect(const std::string& address) {
    connection_->Disconnect();
    loop::MessageLoop::current().forget(this);
    try {
        com::check(connection_->put_Address(Bstr(address)));
        com::check(connection_->Connect());
    } catch (const com::ComError& error) {
        later([this, error] { listener_.OnConnectComplete(errors::generalFailure, error.what()); });
    }
}

void DeviceLink::command(const std::string& text) {
    try {
        com::check(commands_->Command(Bstr(text), 0));
    } catch (const com::ComError& error) {
        later([this, error] { listener_.OnCommandComplete(errors::generalFailure, error.what(), {}); });
    }
}

bool DeviceLink::sendImmediate(std::string_view command) {
    auto sender = commands_.as<IKvSendImmediate>();
    return sender && SUCCEEDED(sender->SendImmediate(bytesOf(command).data(), int(command.size())));
}

bool DeviceLink::load(const std::string& path, int flags) { return SUCCEEDED(loader_->Load(Bstr(path), flags)); }

void DeviceLink::onEvent(DISPID event, const com::Arguments& arguments) {
    LONG number = arguments.number(0);
    if (event == _IKvLoaderEvents::OnLoadProgress) return later([=, this] { listener_.OnLoadProgress(number); });
    std::string details = bstrUtf8(arguments.text(1));
    switch (event) {
    case _IKvConnectionEvents::OnConnectComplete:
        return later([=, this] { listener_.OnConnectComplete(number, details); });
    case _IKvConnectionEvents::OnDisconnect: return later([=, this] { listener_.OnDisconnect(details); });
    case _IKvLoaderEvents::OnLoadComplete: return later([=, this] { listener_.OnLoadComplete(number, details); });
    case _IKvCmdTargetEvents::OnCommandComplete:
        std::string response = bstrUtf8(arguments.text(2));
        return later([=, this] { listener_.OnCommandComplete(number, details, response); });
    }
}

void DeviceLink::later(std::function<void()> outcome) { loop::MessageLoop::current().post(this, std::move(outcome)); }

void DeviceLink::deliverOutcomes() {
    loop::MessageLoop::current().waitFor(this, [] { return false; }, loop::Milliseconds(0));
}
