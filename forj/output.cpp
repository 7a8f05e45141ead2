#include "forj/output.h"

#include <cerrno>
#include <csignal>
#include <mutex>

#include <unistd.h>

void printText(std::string_view text) {
    static std::mutex mutex;
    std::lock_guard lock(mutex);
    while (!text.empty()) {
        ssize_t written = write(STDOUT_FILENO, text.data(), text.size());
        if (written >= 0)
            text.remove_prefix(size_t(written));
        else if (errno == EPIPE)
            kill(getpid(), SIGTERM); // nobody waits for this build any more
        if (written < 0 && errno != EINTR) return;
    }
}

void LineRelay::write(std::string_view text) {
    size_t end = text.rfind('\n') + 1;
    if (end > 0) {
        printText(unfinished_ + std::string(text.substr(0, end)));
        unfinished_.clear();
    }
    unfinished_ += text.substr(end);
}
