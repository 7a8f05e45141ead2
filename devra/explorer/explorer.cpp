#include "devra/explorer/explorer.h"

size_t Explorer::countSelected() const {
    return list.countSelected(DeviceKind::programmable) + list.countSelected(DeviceKind::server);
}

bool Explorer::isOnlyOneSelected(DeviceKind kind) const { return countSelected() == 1 && list.countSelected(kind); }

bool Explorer::isEnabled(ExplorerCommand command) const {
    using enum ExplorerCommand;
    if (command == abort) return operations_.state() != DXS_IDLE;
    if (!isFree()) return false;
    switch (command) {
    case buzz:
    case reboot:
    case networkFirmware: return countSelected();
    case networkApplication: return countSelected() && !list.countSelected(DeviceKind::server);
    case setPassword:
    case changeMac: return isOnlyOneSelected(DeviceKind::programmable);
    case changeIp: return isOnlyOneSelected(DeviceKind::server);
    default: return true;
    }
}

void Explorer::run(ExplorerCommand command) {
    using enum ExplorerCommand;
    if (!isEnabled(command)) return;
    switch (command) {
    case refresh: return operations_.refresh();
    case abort: return operations_.abort();
    case buzz: return operations_.buzz();
    case reboot: return operations_.reboot();
    case setPassword: return operations_.setPassword();
    case changeMac: return operations_.changeMac();
    case changeIp: return operations_.changeIp();
    case networkFirmware: return operations_.uploadThroughNetwork(DXS_NETWORK_FIRMWARE);
    case networkApplication: return operations_.uploadThroughNetwork(DXS_NETWORK_APPLICATION);
    case xmodemFirmware: return operations_.uploadThroughPort(DXS_XMODEM_FIRMWARE);
    case serialFirmware: return operations_.uploadThroughPort(DXS_SERIAL_FIRMWARE);
    case serialApplication: return operations_.uploadThroughPort(DXS_SERIAL_APPLICATION);
    }
}

std::optional<std::string> Explorer::choice() const {
    if (!isFree() || !isOnlyOneSelected(DeviceKind::programmable)) return std::nullopt;
    return list.selected().front().address();
}
