#include "devra/explorer/operations.h"

#include "system/errors.h"
#include "system/text.h"

DeviceOperations::DeviceOperations(const DeviceList& list, Discovery& discovery, ExplorerUser& user,
                                   ExplorerMemory& memory, const Equipment& equipment)
    : list_(list), discovery_(discovery), user_(user), settings_(memory.settings), passwords_(memory.passwords),
      lastEntered_(memory.lastEntered), equipment_(equipment) {}

DEVICE_EXPLORER_STATE DeviceOperations::state() const {
    if (operation_ == DXS_IDLE) return discovery_.isRunning() ? DXS_REFRESHING : DXS_IDLE;
    return isConnected_ ? operation_ : DXS_CONNECTING;
}

void DeviceOperations::refresh() {
    isRefreshWanted_ = !isFree();
    if (isFree()) discovery_.refresh();
}

void DeviceOperations::abort() {
    discovery_.abort();
    if (isFree()) return;
    user_.showStatus(list_.selectionSummary()); // in place of what is no longer going on
    isRebooting_ = false;
    finish();
}

std::u16string_view DeviceOperations::progIdOf(const Device& device) {
    if (!device.isServer()) return u"norik.udpdevice";
    return device.isReachable ? u"fxd.udpdevice" : u"fxd.udpbcastdevice";
}

void DeviceOperations::startRun(std::vector<Device> devices, std::function<void(const Device&)> operation) {
    run_ = {std::move(operation), std::move(devices)};
    continueRun();
}

void DeviceOperations::continueRun() {
    if (run_.done == run_.devices.size()) return finish();
    // An operation that can't start ends the run, which holds both.
    const auto operation = run_.operation;
    operation(Device(run_.devices[run_.done]));
}

void DeviceOperations::finishDevice() {
    if (run_.devices.empty()) return finish();
    ++run_.done;
    user_.showOverallProgress(int(run_.done * 100 / run_.devices.size()));
    continueRun();
}

// The end of an operation and of its run, however it came about.
void DeviceOperations::finish() {
    link_.close();
    run_ = {};
    operation_ = DXS_IDLE;
    user_.closeProgress();
    user_.showFileProgress(0);
    user_.updateEnabling();
    if (std::exchange(isRebooting_, false)) {
        user_.wait("Please wait while the device is rebooting...", ExplorerSettings::refreshDelay());
        isRefreshWanted_ = true;
    }
    if (isRefreshWanted_) refresh();
}

// The devices of a run that come behind this one are left as they are.
void DeviceOperations::fail(std::string_view caption, const std::string& details) {
    const size_t count = run_.devices.size();
    const std::string progress =
        isUpload() && count > 1 ? text::format("\n\nDone: %d of %d devices.", run_.done, count) : "";
    user_.showStatus(details);
    isRebooting_ = false;
    finish();
    user_.tellError(caption, details + progress);
}

// Which device of a run it is about.
std::string DeviceOperations::addressed(std::string_view message) const {
    return run_.devices.size() > 1 ? text::format("%s: %s", address_, message) : std::string(message);
}

void DeviceOperations::begin(DEVICE_EXPLORER_STATE operation, const std::string& address, const std::string& status) {
    operation_ = operation;
    address_ = address;
    user_.showStatus(status);
}

void DeviceOperations::connect(const std::string& address) {
    isConnected_ = false;
    link_.connect(address);
    user_.updateEnabling();
}

void DeviceOperations::logIn(const std::string& password, Login login) {
    password_ = password;
    connect(password.empty() && login == Login::withPassword ? address_ : password + "@" + address_);
}

// False when the user gives up.
bool DeviceOperations::logInAgain(std::string_view status, Login login) {
    if (operation_ == DXS_SET_PASSWORD ? !askNewPassword() : !askPassword()) return false;
    user_.showStatus(status);
    logIn(lastEntered_.oldPassword, login);
    return true;
}

bool DeviceOperations::askPassword() {
    auto answer = user_.askPassword(lastEntered_.oldPassword);
    if (!answer) return false;
    lastEntered_.oldPassword = answer->password;
    passwords_.Write(address_, answer->shallSave ? answer->password : "");
    return true;
}

bool DeviceOperations::askNewPassword() {
    auto answer = user_.askNewPassword(lastEntered_.oldPassword, lastEntered_.newPassword);
    if (answer) lastEntered_ = *answer;
    return answer.has_value();
}

void DeviceOperations::OnConnectComplete(LONG error, const std::string& details) {
    if (error == errors::accessDenied && operation_ != DXS_XMODEM_FIRMWARE) {
        if (!logInAgain("Retrying with new password...", Login::always)) abort();
    } else if (error) {
        fail("Error", addressed(details));
    } else {
        isConnected_ = true;
        if (isUpload())
            sendFile();
        else
            sendCommand();
    }
}

void DeviceOperations::OnDisconnect(const std::string& details) { user_.showStatus(details); }
