#pragma once
// One showing of the device explorer, without its window: the list, and the commands that work on it.

#include "devra/explorer/operations.h"

enum class ExplorerCommand {
    refresh,
    abort,
    buzz,
    reboot,
    setPassword,
    changeMac,
    changeIp,
    networkFirmware,
    networkApplication,
    xmodemFirmware,
    serialFirmware,
    serialApplication,
};

class Explorer {
public:
    // Nothing is shown before the first command, and nothing while the explorer is destroyed, which ends what runs.
    Explorer(ExplorerUser& user, ExplorerMemory& memory, const Equipment& equipment, std::string currentMac)
        : discovery_(list, user, memory.settings, equipment, std::move(currentMac)),
          operations_(list, discovery_, user, memory, equipment) {}

    DeviceList list;

    bool isFree() const { return operations_.isFree(); }
    bool isEnabled(ExplorerCommand command) const;
    void run(ExplorerCommand command); // if it is enabled
    void settingsChanged() { operations_.refresh(); }

    // The address that "Select" would give the host now.
    std::optional<std::string> choice() const;

private:
    bool isOnlyOneSelected(DeviceKind kind) const;
    size_t countSelected() const;

    Discovery discovery_;
    DeviceOperations operations_;
};
