#pragma once
// Everything that the explorer does to devices. An operation connects, logging in if it has a password, then sends one
// command or one file; a refusal makes it ask for the password and connect again. A run is the same operation for
// several devices, one after the other.
//
// operations.cpp has what all share, administration.cpp the commands and uploads.cpp the files.

#include "common/passwords/password_cache.h"
#include "devra/explorer/device_link.h"
#include "devra/explorer/discovery.h"

enum DEVICE_EXPLORER_STATE {
    DXS_IDLE,
    DXS_REFRESHING,
    DXS_CONNECTING, // the pending operation says what follows
    DXS_XMODEM_FIRMWARE,
    DXS_SERIAL_FIRMWARE,
    DXS_SERIAL_APPLICATION,
    DXS_SERVER_FIRMWARE,
    DXS_NETWORK_FIRMWARE,
    DXS_NETWORK_APPLICATION,
    DXS_BUZZ,
    DXS_CHANGE_IP,
    DXS_CHANGE_MAC,
    DXS_SET_PASSWORD,
    DXS_REBOOT,
    DXS_REBOOT_SERVER,
};

// What outlasts one showing of the explorer.
struct ExplorerMemory {
    ExplorerSettings settings;
    CPasswordCache passwords;
    PasswordChange lastEntered; // its old password is the one with which the last login was tried
};

class DeviceOperations : private DeviceLink::Listener {
public:
    DeviceOperations(const DeviceList& list, Discovery& discovery, ExplorerUser& user, ExplorerMemory& memory,
                     const Equipment& equipment);

    DEVICE_EXPLORER_STATE state() const;
    bool isFree() const { return state() <= DXS_REFRESHING; }

    void refresh(); // after the operation, if one runs
    void abort();

    // These need a free state, and a selection that suits them.
    void buzz();
    void reboot();
    void changeMac();
    void changeIp();
    void setPassword();
    void uploadThroughNetwork(DEVICE_EXPLORER_STATE kind); // DXS_NETWORK_FIRMWARE stands for servers too
    void uploadThroughPort(DEVICE_EXPLORER_STATE kind);

private:
    using Device = DeviceListEntry;
    struct Run {
        std::function<void(const Device&)> operation;
        std::vector<Device> devices;
        size_t done = 0;
    };
    enum class Login { withPassword, always }; // the latter also with an empty password

    void startRun(std::vector<Device> devices, std::function<void(const Device&)> operation);
    void continueRun();
    void finishDevice();
    void finish();
    void fail(std::string_view caption, const std::string& details);
    std::string addressed(std::string_view message) const;

    void begin(DEVICE_EXPLORER_STATE operation, const std::string& address, const std::string& status);
    void connect(const std::string& address);
    void logIn(const std::string& password, Login login);
    bool logInAgain(std::string_view status, Login login);
    bool askPassword();
    bool askNewPassword();
    void OnConnectComplete(LONG error, const std::string& details) override;
    void OnDisconnect(const std::string& details) override;

    bool openCommandTarget(std::u16string_view progId);
    void buzz(const Device& device);
    void reboot(const Device& device, const std::string& password);
    void sendCommand();
    std::string commandText() const;
    void OnCommandComplete(LONG error, const std::string& details, const std::string& response) override;
    void onAccepted();
    bool repeatWithPassword();

    bool isUpload() const { return operation_ <= DXS_NETWORK_APPLICATION; }
    bool chooseFile(DEVICE_EXPLORER_STATE kind);
    bool openLoader(std::u16string_view progId, std::string_view whenMissing);
    void upload(const Device& device, DEVICE_EXPLORER_STATE kind);
    void showProgress(const ProgressTexts& texts);
    void sendFile();
    void OnLoadProgress(int percentage) override;
    void OnLoadComplete(LONG error, const std::string& details) override;

    static std::u16string_view progIdOf(const Device& device);
    static constexpr std::string_view passwordNeeded =
        "This Device Server is password-protected. Please, enter the password.";

    const DeviceList& list_;
    Discovery& discovery_;
    ExplorerUser& user_;
    ExplorerSettings& settings_;
    CPasswordCache& passwords_;
    PasswordChange& lastEntered_;
    const Equipment& equipment_;
    DeviceLink link_{equipment_, *this};

    DEVICE_EXPLORER_STATE operation_ = DXS_IDLE; // pending until it is connected
    bool isConnected_ = false;
    std::string address_;    // of the device at hand, or its serial port: what its password is stored under
    std::string password_;   // that it was last tried with
    std::string newAddress_; // as it was typed
    Run run_;
    bool isRebooting_ = false; // a device of the run
    bool isRefreshWanted_ = false;
};
