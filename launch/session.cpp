#include "launch/session.h"

#include "common/protocol/messages.h"
#include "system/message_loop.h"
#include "system/text.h"

#include <stdexcept>

Session::Session(const network::MacAddress& device) : connection_(com::create<IKvConnection>(u"norik.udpdevice")) {
    for (const GUID& iid : {_IKvConnectionEvents::iid, _IKvCmdTargetEvents::iid, _IKvLoaderEvents::iid})
        subscriptions_.emplace_back(connection_.get(), iid, [this](DISPID event, const com::Arguments& arguments) {
            if (event == _IKvLoaderEvents::OnLoadProgress) return;
            LONG error = arguments.number(0);
            bool isReply = event == _IKvCmdTargetEvents::OnCommandComplete && !error;
            finish({error, bstrUtf8(arguments.text(isReply ? 2 : 1))});
        });
    com::check(connection_->put_Address(Bstr(protocol::macText(device))));
    outcome(connection_->Connect());
}

std::string Session::command(std::string_view text) {
    return outcome(connection_.as<IKvCmdTarget>()->Command(Bstr(text), 0));
}

void Session::load(const std::string& image) {
    outcome(connection_.as<IKvLoader>()->Load(Bstr(image), KLOAD_APPLICATION | KLOAD_CHECK_FIRMWARE));
}

std::string Session::outcome(HRESULT accepted) {
    com::check(accepted);
    loop::Timer patience;
    patience.startOnce(std::chrono::minutes(1), [] { loop::MessageLoop::current().quit(); });
    while (!outcome_ && patience.active())
        loop::MessageLoop::current().run();
    if (!outcome_) throw std::runtime_error("The device does not answer.");
    Outcome outcome = *std::exchange(outcome_, std::nullopt);
    if (outcome.error) throw std::runtime_error(outcome.text);
    return outcome.text;
}

void Session::finish(Outcome outcome) {
    outcome_ = std::move(outcome);
    loop::MessageLoop::current().quit();
}
