// The operations that send a file.

#include "devra/explorer/operations.h"

#include "system/errors.h"
#include "system/path.h"
#include "system/text.h"

#include <algorithm>

namespace {

constexpr FileKind applicationFile{"Browse for Norik Application", "Kavor PCode files (*.kpc)", "kpc"};
constexpr FileKind firmwareFile{"Browse for Kavor Firmware", "Firmware binary files (*.bin)", "bin"};

bool isApplication(DEVICE_EXPLORER_STATE upload) {
    return upload == DXS_NETWORK_APPLICATION || upload == DXS_SERIAL_APPLICATION;
}

// "simulator" of the version "<SIMULATOR-3.60.94>", and of the files "simulator-1.bin" and "kvos-simulator-1.bin"
std::optional<std::string> modelOf(std::string_view name) {
    size_t first = name.find('-');
    if (first == name.npos) return std::nullopt;
    size_t second = name.find('-', first + 1);
    if (second != name.npos) return text::lower(name.substr(first + 1, second - first - 1));
    return text::lower(name.substr(0, first).substr(name.starts_with('<')));
}

bool seemsToSuit(std::string_view firmware, const std::vector<DeviceListEntry>& devices) {
    auto model = modelOf(path::fileNameOf(firmware));
    return std::ranges::all_of(devices, [&](auto& device) { return model && modelOf(device.version) == model; });
}

}

bool DeviceOperations::chooseFile(DEVICE_EXPLORER_STATE kind) {
    std::string& path = isApplication(kind) ? settings_.applicationPath : settings_.firmwarePath;
    auto chosen = user_.askFile(isApplication(kind) ? applicationFile : firmwareFile, path);
    if (!chosen) return false;
    path = *chosen;
    return isApplication(kind) || seemsToSuit(path, list_.selected()) ||
           user_.confirm("Firmware Upload", "The firmware you have chosen might not be compatible with the selected "
                                            "device(s). Do you still want to proceed?");
}

bool DeviceOperations::openLoader(std::u16string_view progId, std::string_view whenMissing) {
    if (link_.openLoader(progId)) return true;
    user_.showStatus(whenMissing);
    finish();
    return false;
}

void DeviceOperations::uploadThroughNetwork(DEVICE_EXPLORER_STATE kind) {
    if (!chooseFile(kind)) return;
    abort();
    startRun(list_.selected(), [this, kind](const Device& device) { upload(device, kind); });
    showProgress({"Network Upload", "File upload progress:", "Overall progress:"});
}

void DeviceOperations::upload(const Device& device, DEVICE_EXPLORER_STATE kind) {
    // Frames that are put on an adapter never reach this computer's own sockets.
    bool byCapture = equipment_.canCapture && settings_.uploadsByCapture && !device.isServer() &&
                     !device.adapters.contains(network::ipText(network::loopbackAddress));
    if (!openLoader(byCapture ? u"norik.winpcapdevice" : progIdOf(device), "Unable to create network loader")) return;
    bool isForServer = device.isServer() && !isApplication(kind);
    begin(isForServer ? DXS_SERVER_FIRMWARE : kind, device.address(),
          text::format("Uploading %s into the Device at '%s'...", isApplication(kind) ? "application" : "firmware",
                       device.address()));
    logIn(passwords_.Read(address_), isForServer ? Login::always : Login::withPassword);
}

void DeviceOperations::uploadThroughPort(DEVICE_EXPLORER_STATE kind) {
    if (!chooseFile(kind)) return;
    auto port = user_.askPort(settings_.lastPort);
    if (!port) return;
    settings_.lastPort = *port;
    abort();
    bool isXmodem = kind == DXS_XMODEM_FIRMWARE;
    if (!openLoader(isXmodem ? u"fxd.serialloader" : u"norik.serialdevice", "Unable to create serial loader")) return;
    begin(kind, *port, text::format("Uploading firmware into the Device connected via '%s'...", *port));
    logIn(isXmodem ? "" : passwords_.Read(address_), Login::withPassword);
    showProgress({"Serial Upload",
                  isXmodem ? "Power up your device with the MD (setup) button pressed" : "File upload progress:"});
}

// Not for an upload that has failed at once.
void DeviceOperations::showProgress(const ProgressTexts& texts) {
    link_.deliverOutcomes();
    if (!isFree()) user_.openProgress(texts);
}

void DeviceOperations::sendFile() {
    int flags = isApplication(operation_)           ? KLOAD_APPLICATION | KLOAD_UNLESS_LOADED | KLOAD_CHECK_FIRMWARE
                : operation_ == DXS_SERVER_FIRMWARE ? KLOAD_NEXT_BLOCK_REPLIES
                                                    : 0;
    if (!link_.load(isApplication(operation_) ? settings_.applicationPath : settings_.firmwarePath, flags))
        fail("Error", "Invalid file format");
}

void DeviceOperations::OnLoadProgress(int percentage) {
    if (operation_ == DXS_XMODEM_FIRMWARE) user_.relabelProgress("Loading firmware, please wait...");
    user_.showFileProgress(percentage);
    if (int total = int(run_.devices.size())) user_.showOverallProgress((percentage + int(run_.done) * 100) / total);
}

void DeviceOperations::OnLoadComplete(LONG error, const std::string& details) {
    user_.showStatus(details);
    user_.showFileProgress(0);
    if (error == errors::accessDenied) {
        user_.showStatus(passwordNeeded);
        if (logInAgain("Logging in...", Login::always)) return;
        error = errors::cancelled;
    }
    if (error == errors::cancelled) return finish();
    if (error) return fail("Device Explorer", addressed(details));
    bool isLast = run_.done + 1 >= run_.devices.size();
    isRebooting_ = isLast && operation_ != DXS_SERIAL_FIRMWARE && operation_ != DXS_SERIAL_APPLICATION;
    finishDevice();
}
