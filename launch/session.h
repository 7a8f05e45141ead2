#pragma once
// A conversation with one device. Each call returns when its outcome has come, and throws when that is a failure.

#include "interfaces/norik.h"
#include "system/events.h"
#include "system/network.h"

#include <optional>
#include <string>

class Session {
public:
    explicit Session(const network::MacAddress& device);

    std::string command(std::string_view text); // "X" gives "A<SIMULATOR-3.60.94>/..."
    void load(const std::string& image);

private:
    struct Outcome {
        LONG error = 0;
        std::string text;
    };
    std::string outcome(HRESULT accepted);
    void finish(Outcome outcome);

    Ref<IKvConnection> connection_;
    std::vector<com::Subscription> subscriptions_;
    std::optional<Outcome> outcome_;
};
