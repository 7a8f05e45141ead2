#pragma once
// What the explorer shows and asks. Questions are modal: the user can start or abort nothing meanwhile, but the message
// loop runs on. One that was cancelled has no answer.

#include <chrono>
#include <optional>
#include <string>
#include <string_view>

class ExplorerDisplay {
public:
    virtual void showStatus(std::string_view text) = 0;
    virtual void showFileProgress(int percentage) = 0; // also that of a refresh
    virtual void showOverallProgress(int percentage) = 0;
    virtual void showNoDevices(bool isShown) = 0;
    virtual void updateEnabling() = 0;

protected:
    ~ExplorerDisplay() = default;
};

struct PasswordAnswer {
    std::string password;
    bool shallSave = false;
};

struct PasswordChange {
    std::string oldPassword;
    std::string newPassword;
    bool shallSave = false;
};

struct FileKind {
    std::string_view title;     // of the question
    std::string_view filter;    // "Firmware binary files (*.bin)"
    std::string_view extension; // "bin"
};

struct ProgressTexts {
    std::string_view title;
    std::string_view fileLabel;
    std::string_view overallLabel{}; // empty: there is one bar only
};

class ExplorerUser : public ExplorerDisplay {
public:
    template <class Answer> using Optional = std::optional<Answer>;

    virtual Optional<std::string> askText(std::string_view title, std::string_view label, std::string_view text) = 0;
    virtual Optional<PasswordAnswer> askPassword(std::string_view password) = 0;
    virtual Optional<PasswordChange> askNewPassword(std::string_view oldPassword, std::string_view newPassword) = 0;
    virtual Optional<std::string> askFile(const FileKind& kind, std::string_view lastPath) = 0;
    virtual Optional<std::string> askPort(std::string_view lastPort) = 0;
    virtual bool confirm(std::string_view caption, std::string_view warning) = 0;
    virtual void tell(std::string_view text) = 0;
    virtual void tellError(std::string_view caption, std::string_view text) = 0;
    virtual void wait(std::string_view text, std::chrono::milliseconds delay) = 0;

    // Returns at once. Until it is closed, all that the user can do is cancel it, which is the command to abort.
    virtual void openProgress(const ProgressTexts& texts) = 0;
    virtual void relabelProgress(std::string_view fileLabel) = 0;
    virtual void closeProgress() = 0; // if it is open

protected:
    ~ExplorerUser() = default;
};
