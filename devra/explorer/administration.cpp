// The operations that send one command.

#include "devra/explorer/operations.h"

#include "common/protocol/messages.h"
#include "system/errors.h"
#include "system/text.h"

bool DeviceOperations::openCommandTarget(std::u16string_view progId) {
    if (link_.openCommandTarget(progId)) return true;
    user_.showStatus("Unable to create cmdtarget object to communicate with device");
    finish();
    return false;
}

void DeviceOperations::buzz() {
    abort();
    startRun(list_.selected(), [this](const Device& device) { buzz(device); });
}

void DeviceOperations::buzz(const Device& device) {
    if (!openCommandTarget(progIdOf(device))) return;
    begin(DXS_BUZZ, device.address(), text::format("Buzzing the Device at '%s'...", device.address()));
    connect(address_);
}

void DeviceOperations::reboot() {
    abort();
    startRun(list_.selected(), [this](const Device& device) { reboot(device, passwords_.Read(device.address())); });
}

void DeviceOperations::reboot(const Device& device, const std::string& password) {
    if (!openCommandTarget(progIdOf(device))) return;
    begin(device.isServer() ? DXS_REBOOT_SERVER : DXS_REBOOT, device.address(),
          text::format("Rebooting the Device at '%s'...", device.address()));
    logIn(password, device.isServer() ? Login::always : Login::withPassword);
}

void DeviceOperations::changeMac() {
    const Device device = list_.selected().at(0);
    auto typed = user_.askText("Change MAC", "MAC-address:", device.mac);
    if (!typed) return;
    abort();
    if (!openCommandTarget(progIdOf(device))) return;
    newAddress_ = *typed;
    begin(DXS_CHANGE_MAC, device.mac,
          text::format("Changing the MAC address of the Device from '%s' to '%s'...", device.mac, newAddress_));
    logIn(passwords_.Read(address_), Login::withPassword);
}

// The server may be in another network, so all are sent the command, which names the one that is meant.
void DeviceOperations::changeIp() {
    const Device server = list_.selected().at(0);
    auto typed = user_.askText("Change IP", "IP-address:", server.ip);
    if (!typed) return;
    abort();
    if (!openCommandTarget(u"fxd.udpdevice")) return;
    newAddress_ = *typed;
    begin(DXS_CHANGE_IP, server.mac,
          text::format("Changing the IP address of the Device from '%s' to '%s'...", server.ip, newAddress_));
    password_ = passwords_.Read(address_);
    connect("255.255.255.255");
}

void DeviceOperations::setPassword() {
    const Device device = list_.selected().at(0);
    lastEntered_.oldPassword = lastEntered_.newPassword = passwords_.Read(device.mac);
    if (!askNewPassword()) return;
    abort();
    if (!openCommandTarget(progIdOf(device))) return;
    begin(DXS_SET_PASSWORD, device.mac, text::format("Settings the password for the Device from '%S'...", device.mac));
    logIn(lastEntered_.oldPassword, Login::withPassword);
}

void DeviceOperations::sendCommand() {
    if (operation_ != DXS_REBOOT_SERVER) return link_.command(commandText());
    isRebooting_ |= link_.sendImmediate(commandText()); // a server restarts without a word
    OnCommandComplete(errors::success, {}, {});
}

std::string DeviceOperations::commandText() const {
    const std::string& newPassword = lastEntered_.newPassword;
    switch (operation_) {
    case DXS_CHANGE_IP: return text::format("A%s/%s/%s", address_, password_, newAddress_);
    case DXS_CHANGE_MAC: return "H" + newAddress_;
    case DXS_SET_PASSWORD:
        return newPassword.empty() ? "K" : "K" + protocol::hexText(protocol::passwordDigest(newPassword));
    case DXS_REBOOT: return "EC";
    case DXS_REBOOT_SERVER: return "E";
    default: return "B";
    }
}

void DeviceOperations::OnCommandComplete(LONG error, const std::string& details, const std::string& response) {
    user_.showStatus(details);
    char letter = error || response.empty() ? '\0' : response[0];
    if (letter == protocol::accepted) return onAccepted();
    if (letter == protocol::denied && repeatWithPassword()) return;
    if (letter == protocol::busy && operation_ != DXS_CHANGE_IP) {
        const std::string inUse = addressed("This Device Server is in use.");
        user_.showStatus(inUse);
        user_.tell(inUse);
    }
    finishDevice();
}

void DeviceOperations::onAccepted() {
    switch (operation_) {
    case DXS_CHANGE_MAC:
        passwords_.Rename(canonicalMac(newAddress_).value_or(newAddress_), address_);
        // Until it has restarted the device keeps its old address, under which no password is stored any more.
        return reboot({.mac = address_}, std::string(password_));
    case DXS_CHANGE_IP:
        passwords_.Rename(newAddress_, address_);
        isRefreshWanted_ = true;
        break;
    case DXS_SET_PASSWORD: passwords_.Write(address_, lastEntered_.shallSave ? lastEntered_.newPassword : ""); break;
    case DXS_REBOOT: isRebooting_ = true; break;
    default: break;
    }
    finishDevice();
}

// False when the user gives up.
bool DeviceOperations::repeatWithPassword() {
    user_.showStatus(passwordNeeded);
    if (operation_ == DXS_SET_PASSWORD) return logInAgain("Setting new password...", Login::withPassword);
    if (operation_ != DXS_CHANGE_IP) return logInAgain("Logging in...", Login::always);
    if (!askPassword()) return false;
    user_.showStatus("Changing IP-address...");
    password_ = lastEntered_.oldPassword;
    sendCommand();
    return true;
}
