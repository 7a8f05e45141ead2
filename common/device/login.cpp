#include "common/device/login.h"

#include "system/errors.h"

#include <utility>

void CNorikLogin::start(std::string_view password, Completion done) {
    key_ = protocol::passwordDigest(password);
    done_ = std::move(done);
    ask("Y", [this](const std::string& response) { answerChallenge(response); });
}

void CNorikLogin::ask(std::string_view command, std::function<void(const std::string& response)> answered) {
    command_ = commands_.send(command, [this, answered = std::move(answered)](const CKvCmdTargetImpl::Result& result) {
        if (result.error)
            finish(result.error, result.details);
        else
            answered(*result.response);
    });
    if (!command_) finish(errors::invalidData, "Login failed"); // another command without tag still runs
}

// "A0123456789ABCDEF"
void CNorikLogin::answerChallenge(const std::string& response) {
    // A device without passwords does not know the command.
    if (response.starts_with(protocol::commandError)) return finish(protocol::accepted);
    if (!response.starts_with(protocol::accepted)) return finish(response.empty() ? '\0' : response[0]);
    ask("L" + protocol::loginText(key_, response.substr(1)),
        [this](const std::string& reply) { finish(reply.empty() ? '\0' : reply[0]); });
}

void CNorikLogin::finish(char status) {
    switch (status) {
    case protocol::accepted: return finish(errors::success, "Login successful");
    case protocol::busy: return finish(errors::deviceInUse, "Device in use");
    case protocol::denied: return finish(errors::accessDenied, "Access denied");
    default: return finish(errors::invalidData, "Login failed");
    }
}

void CNorikLogin::finish(LONG error, std::string_view details) {
    Completion done = std::exchange(done_, nullptr);
    command_ = 0;
    done(error, details);
}

void CNorikLogin::stop() {
    commands_.withdraw(std::exchange(command_, 0));
    done_ = nullptr;
}
