#include "forj/children.h"

#include "forj/output.h"

#include "system/errors.h"
#include "system/process.h"

#include <csignal>
#include <optional>
#include <thread>

#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

int RunProcess(const Command& command) {
    std::optional<process::Child> child;
    try {
        child.emplace(command.arguments());
    } catch (const errors::SystemError& error) {
        print("unable to start '%s': %s\n", command.arguments()[0], errors::message(error.code()));
        return error.code();
    }
    LineRelay relay;
    for (std::string output = child->readOutput(); !output.empty(); output = child->readOutput())
        relay.write(output);
    try {
        return child->wait();
    } catch (const errors::SystemError& error) { // this program is being ended, and its children are
        return error.code();
    }
}

void printCommand(const Command& command, int status) {
    print("Command line: %s\nStatus: 0x%08x\n", command.text(), status);
}

namespace {

[[noreturn]] void endBySignal(int signal) {
    std::signal(signal, SIG_DFL);
    raise(signal);
    sigset_t all;
    sigfillset(&all);
    sigprocmask(SIG_UNBLOCK, &all, nullptr);
    _exit(128 + signal);
}

[[noreturn]] void stopEverything(int signal) {
    process::stopChildren();
    while (waitpid(-1, nullptr, 0) > 0) { // also those that the worker has left
    }
    endBySignal(signal);
}

}

int withoutLeftovers(const std::function<int()>& work) {
    sigset_t signals;
    sigemptyset(&signals);
    std::signal(SIGCHLD, SIG_DFL);
    for (int signal : {SIGINT, SIGTERM, SIGHUP, SIGQUIT, SIGCHLD}) {
        struct sigaction old;
        sigaction(signal, nullptr, &old);
        if (old.sa_handler != SIG_IGN) sigaddset(&signals, signal); // nohup, for example, lets a build go on
    }
    sigprocmask(SIG_BLOCK, &signals, nullptr);
    prctl(PR_SET_CHILD_SUBREAPER, 1);

    const pid_t parent = getpid(), worker = fork();
    if (worker == 0) {
        // Hears of this process's end even when that can't be caught.
        prctl(PR_SET_PDEATHSIG, SIGTERM);
        if (getppid() != parent) _exit(1);
        signal(SIGPIPE, SIG_IGN);
        sigset_t end;
        sigemptyset(&end);
        sigaddset(&end, SIGTERM);
        std::thread([end] {
            int signal = 0;
            sigwait(&end, &signal);
            stopEverything(signal);
        }).detach();
    }
    if (worker <= 0) return work();

    for (int signal = 0, status = 0;;) {
        sigwait(&signals, &signal);
        if (signal != SIGCHLD) stopEverything(signal);
        if (waitpid(worker, &status, WNOHANG) != worker) continue;
        if (WIFSIGNALED(status)) stopEverything(WTERMSIG(status));
        return WEXITSTATUS(status);
    }
}
