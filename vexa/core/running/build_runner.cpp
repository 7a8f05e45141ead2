#include "vexa/core/running/build_runner.h"

#include "system/errors.h"
#include "system/text.h"

#include <utility>

namespace vexa {

BuildRunner::~BuildRunner() { drop(); }

void BuildRunner::drop() {
    stop();
    if (reader_.joinable()) reader_.join();
    loop_.forget(this);
    child_.reset();
    isStopping_ = false;
}

void BuildRunner::start(const std::vector<std::string>& command, Listener listener) {
    drop();
    listener_ = std::move(listener);
    try {
        child_ = std::make_unique<process::Child>(command);
        reader_ = std::thread([this] { relay(); });
    } catch (const errors::SystemError& error) {
        deliver(text::format("unable to start '%s': %s\n", command[0], errors::message(error.code())));
        loop_.post(this, [this, status = error.code()] { std::exchange(listener_, {}).end(status); });
    }
}

void BuildRunner::stop() {
    if (!child_ || std::exchange(isStopping_, true)) return;
    child_->stop();
}

// On the thread of its own.
void BuildRunner::relay() {
    std::string waiting;
    for (std::string piece; !(piece = child_->readOutput()).empty();) {
        std::erase(piece, '\r');
        const size_t end = piece.rfind('\n') + 1;
        if (end) deliver(std::exchange(waiting, {}) + piece.substr(0, end));
        waiting += piece.substr(end);
    }
    if (!waiting.empty()) deliver(waiting + '\n');
    loop_.post(this, [this, exitCode = child_->wait()] {
        reader_.join();
        child_.reset();
        std::exchange(listener_, {}).end(std::exchange(isStopping_, false) ? errors::cancelled : exitCode);
    });
}

void BuildRunner::deliver(std::string lines) {
    loop_.post(this, [this, lines = std::move(lines)] {
        for (std::string_view rest = lines; !rest.empty();) {
            const size_t length = rest.find('\n') + 1;
            listener_.line(rest.substr(0, length));
            rest.remove_prefix(length);
        }
    });
}

}
