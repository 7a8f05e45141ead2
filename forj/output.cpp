#include "forj/output.h"

#include <cerrno>
#include <csignal>
#include <mutex>

#include <unistd.h>

namespace {

std::mutex mutex;
std::string waitingText;

}

void printLater(std::string_view text) {
    std::lock_guard lock(mutex);
    waitingText += text;
}

void printText(std::string_view text) {
    std::lock_guard lock(mutex);
    waitingText += text;
    for (std::string_view rest = waitingText; !rest.empty();) {
        ssize_t written = write(STDOUT_FILENO, rest.data(), rest.size());
        if (written >= 0)
            rest.remove_prefix(size_t(written));
        else if (errno == EPIPE)
            kill(getpid(), SIGTERM); // nobody waits for this build any more
        if (written < 0 && errno != EINTR) break;
    }
    waitingText.clear();
}

void LineRelay::write(std::string_view text) {
    size_t end = text.rfind('\n') + 1;
    if (end > 0) {
        printText(unfinished_ + std::string(text.substr(0, end)));
        unfinished_.clear();
    }
    unfinished_ += text.substr(end);
}
