#pragma once
// Puts the explorer's questions as dialogs over the window that is in front.

#include "devra/explorer/equipment.h"
#include "devra/explorer/user.h"

class DialogQuestions : public ExplorerUser {
public:
    Optional<std::string> askText(std::string_view title, std::string_view label, std::string_view text) override;
    Optional<PasswordAnswer> askPassword(std::string_view password) override;
    Optional<PasswordChange> askNewPassword(std::string_view oldPassword, std::string_view newPassword) override;
    Optional<std::string> askFile(const FileKind& kind, std::string_view lastPath) override;
    Optional<std::string> askPort(std::string_view lastPort) override;
    bool confirm(std::string_view caption, std::string_view warning) override;
    void tell(std::string_view text) override;
    void tellError(std::string_view caption, std::string_view text) override;
    void wait(std::string_view text, std::chrono::milliseconds delay) override;

protected:
    explicit DialogQuestions(const Equipment& equipment) : equipment_(equipment) {}
    ~DialogQuestions() = default;

    const Equipment& equipment_;
};
