#pragma once
// Proves to the device that the host knows its password, without sending it: the device answers "Y" with a challenge,
// and "L" carries a digest of both.

#include "common/device/command_target.h"

class CNorikLogin {
public:
    using Completion = std::function<void(LONG error, std::string_view details)>;

    explicit CNorikLogin(CKvCmdTargetImpl& commands) : commands_(commands) {}
    void start(std::string_view password, Completion done);
    void stop(); // no completion follows

private:
    void ask(std::string_view command, std::function<void(const std::string& response)> answered);
    void answerChallenge(const std::string& response);
    void finish(char status);
    void finish(LONG error, std::string_view details);

    CKvCmdTargetImpl& commands_;
    protocol::PasswordDigest key_{};
    Completion done_;
    uint64_t command_ = 0;
};
