#pragma once
// The passwords of devices: those that the user has had saved, and those that were typed since the IDE started.

#include "common/passwords/password_cache.h"
#include "vexa/core/user.h"

#include <map>

namespace vexa {

class DevicePasswords {
public:
    DevicePasswords() { saved_.Open(CPasswordCache::devices); }

    std::string of(const std::string& address) const {
        const auto typed = unsaved_.find(address);
        return typed != unsaved_.end() ? typed->second : saved_.Read(address);
    }

    std::optional<std::string> AskDevicePassword(User& user, const std::string& address) {
        const auto typed = user.askPassword(last_);
        if (!typed) return std::nullopt;
        last_ = unsaved_[address] = typed->text;
        if (saved_.Write(address, typed->shallSave ? last_ : "") && typed->shallSave) unsaved_.erase(address);
        return last_;
    }

private:
    CPasswordCache saved_;
    std::map<std::string, std::string> unsaved_;
    std::string last_;
};

}
