#include "devra/explorer/explorer_settings.h"

#include "system/errors.h"
#include "system/settings.h"

namespace {

settings::Key storedSettings() { return settings::Key("Kavor/Dv170BrowseDlg"); }

// The address's first byte is the number's lowest.
network::MacAddress macOf(int64_t number) {
    network::MacAddress mac;
    for (size_t i = 0; i < mac.size(); ++i)
        mac[i] = uint8_t(number >> 8 * i);
    return mac;
}

int64_t numberOf(const network::MacAddress& mac) {
    int64_t number = 0;
    for (size_t i = 0; i < mac.size(); ++i)
        number |= int64_t(mac[i]) << 8 * i;
    return number;
}

}

void ExplorerSettings::load(bool canCapture) {
    const settings::Key key = storedSettings();
    uploadsByCapture = canCapture && key.number("udp_upload_method").value_or(1) == 1;
    showsServers = key.number("show_fxd_devices").value_or(0);
    applicationPath = key.text("application_path").value_or("");
    firmwarePath = key.text("firmware_path").value_or("");
    adapter = macOf(key.number("adapter_address").value_or(0));
}

void ExplorerSettings::save() const {
    try {
        settings::together([this] {
            settings::Key key = storedSettings();
            key.set("udp_upload_method", int32_t(uploadsByCapture));
            key.set("show_fxd_devices", int32_t(showsServers));
            key.set("adapter_address", numberOf(adapter));
            key.set("application_path", applicationPath);
            key.set("firmware_path", firmwarePath);
        });
    } catch (const errors::SystemError&) {
    }
}

std::chrono::milliseconds ExplorerSettings::refreshDelay() {
    return std::chrono::milliseconds(uint32_t(storedSettings().number("refresh_delay").value_or(2000)));
}
