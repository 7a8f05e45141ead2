#include "forj/children.h"

#include "forj/output.h"

#include "platform/errors.h"
#include "platform/process.h"

#include <csignal>
#include <memory>
#include <mutex>
#include <set>
#include <thread>

#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

std::mutex childrenMutex; // also held while a child starts, so that none is missed when all are stopped
std::set<process::Child*> children;

void stopAllChildren() {
    childrenMutex.lock(); // for good: no other child starts any more
    for (process::Child* child : children)
        child->stop();
}

// What the worker has stopped becomes this process's child when the worker ends, and then leaves the process list.
void reapStoppedChildren() {
    for (int tries = 0; tries < 100;) {
        const pid_t ended = waitpid(-1, nullptr, WNOHANG);
        if (ended < 0) return;
        if (ended > 0) continue;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        ++tries;
    }
}

[[noreturn]] void endBySignal(int signal) {
    std::signal(signal, SIG_DFL);
    raise(signal);
    sigset_t all;
    sigfillset(&all);
    sigprocmask(SIG_UNBLOCK, &all, nullptr);
    _exit(128 + signal);
}

}

int RunProcess(const Command& command) {
    std::unique_ptr<process::Child> child;
    try {
        std::lock_guard lock(childrenMutex);
        child = std::make_unique<process::Child>(command.arguments());
        children.insert(child.get());
    } catch (const errors::SystemError& error) {
        print("unable to start '%s': %s\n", command.arguments()[0], errors::message(error.code()));
        return error.code();
    }
    LineRelay relay;
    for (std::string output = child->readOutput(); !output.empty(); output = child->readOutput())
        relay.write(output);
    int status = child->wait();
    std::lock_guard lock(childrenMutex);
    children.erase(child.get());
    return status;
}

// The work runs in a child process. That one hears of this one's end, even of one that can't be caught, and stops all
// that it has started.
int withoutLeftovers(const std::function<int()>& work) {
    sigset_t ends, watched;
    sigemptyset(&ends);
    for (int signal : {SIGINT, SIGTERM, SIGHUP, SIGQUIT})
        sigaddset(&ends, signal);
    watched = ends;
    sigaddset(&watched, SIGCHLD);
    sigprocmask(SIG_BLOCK, &watched, nullptr);

    prctl(PR_SET_CHILD_SUBREAPER, 1);
    pid_t parent = getpid(), worker = fork();
    if (worker <= 0) {
        if (worker == 0) prctl(PR_SET_PDEATHSIG, SIGTERM);
        if (worker == 0 && getppid() != parent) _exit(1);
        signal(SIGPIPE, SIG_IGN);
        std::thread([ends] {
            int signal = 0;
            sigwait(&ends, &signal);
            stopAllChildren();
            endBySignal(signal);
        }).detach();
        return work();
    }
    for (int signal = 0, status = 0;;) {
        sigwait(&watched, &signal);
        if (signal != SIGCHLD) kill(worker, signal);
        if (waitpid(worker, &status, WNOHANG) != worker) continue;
        if (WIFSIGNALED(status)) {
            reapStoppedChildren();
            endBySignal(WTERMSIG(status));
        }
        return WEXITSTATUS(status);
    }
}
