#pragma once
// An object of this library, and what it has told its client.

#include "interfaces/norik.h"
#include "system/events.h"
#include "system/files.h"
#include "system/message_loop.h"
#include "system/text.h"
#include "testing/files/temporary_folder.h"

#include <gmock/gmock.h>
#include <poll.h>

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

inline bool runUntil(const std::function<bool()>& done, loop::Milliseconds limit = 20s) {
    for (auto end = std::chrono::steady_clock::now() + limit; !done();) {
        if (std::chrono::steady_clock::now() > end) return false;
        pollfd waiting{loop::MessageLoop::current().descriptor(), POLLIN, 0};
        poll(&waiting, 1, 2);
        loop::MessageLoop::current().dispatchWaiting();
    }
    return true;
}
inline void runFor(loop::Milliseconds time) {
    runUntil([] { return false; }, time);
}

inline std::string randomBytes(std::mt19937& random, size_t size) {
    std::string bytes(size, 0);
    std::ranges::generate(bytes, [&] { return char(random()); });
    return bytes;
}

class Listener {
public:
    explicit Listener(std::u16string_view progId) : object_(com::create<IUnknown>(progId)) {
        listen(_IKvConnectionEvents::iid);
        listen(_IKvLoaderEvents::iid);
        if (object_.as<IKvCmdTarget>()) listen(_IKvCmdTargetEvents::iid);
    }
    template <class Face> Ref<Face> as() const { return object_.as<Face>(); }
    void release() {
        subscriptions_.clear();
        object_ = nullptr;
    }

    std::vector<int> progress;
    std::function<void(DISPID event)> reaction;

    // The next completion or loss of the connection: "0 Login successful"; of a command, the response.
    std::string next(loop::Milliseconds limit = 20s) {
        if (!runUntil([&] { return !events_.empty(); }, limit)) return "nothing";
        std::string event = events_.front();
        events_.erase(events_.begin());
        return event;
    }
    std::string after(HRESULT call) { return FAILED(call) ? text::format("refused %08X", call) : next(); }

    HRESULT startConnecting(std::string_view address) {
        as<IKvConnection>()->Disconnect();
        events_.clear();
        HRESULT result = as<IKvConnection>()->put_Address(Bstr(address));
        return FAILED(result) ? result : as<IKvConnection>()->Connect();
    }
    HRESULT startLoading(std::string_view content, int flags = 0) {
        files::replace(folder_ / "file", content);
        return as<IKvLoader>()->Load(Bstr(folder_ / "file"), flags);
    }
    std::string connect(std::string_view address) { return after(startConnecting(address)); }
    std::string load(std::string_view content, int flags = 0) { return after(startLoading(content, flags)); }
    std::string command(std::string_view text) { return after(as<IKvCmdTarget>()->Command(Bstr(text), 0)); }
    bool isConnected() const {
        VARIANT_BOOL connected = VARIANT_FALSE;
        as<IKvConnection>()->get_Connected(&connected);
        return connected;
    }

private:
    void listen(const GUID& iid) {
        subscriptions_.emplace_back(object_.get(), iid, [this](DISPID event, const com::Arguments& arguments) {
            if (event == _IKvLoaderEvents::OnLoadProgress)
                progress.push_back(arguments.number(0));
            else if (event == _IKvCmdTargetEvents::OnCommandComplete)
                events_.push_back(bstrUtf8(arguments.text(2)));
            else
                events_.push_back(text::format("%d %s", arguments.number(0), bstrView(arguments.text(1))));
            if (reaction) reaction(event);
        });
    }

    TemporaryFolder folder_;
    Ref<IUnknown> object_;
    std::vector<std::string> events_;
    std::vector<com::Subscription> subscriptions_;
};

constexpr std::string_view firmwareDone = "0 Firmware file successfully loaded into the target.";
constexpr std::string_view firmwareFailed = "31 Failed to upload firmware file to the target";
