#include "system/rights.h"

#include "system/errors.h"
#include "system/files.h"
#include "system/process.h"
#include "system/text.h"

#include <cstdio>
#include <cstdlib>

#include <grp.h>
#include <linux/capability.h>
#include <pwd.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace rights {
namespace {

constexpr uint32_t capture = 1 << CAP_NET_RAW;

// Of the calling thread, and of the programs that it executes.
struct Capabilities {
    __user_cap_header_struct version{_LINUX_CAPABILITY_VERSION_3, 0};
    __user_cap_data_struct sets[_LINUX_CAPABILITY_U32S_3]{};

    bool read() { return syscall(SYS_capget, &version, sets) == 0; }
    bool write() { return syscall(SYS_capset, &version, sets) == 0; }
};

void check(bool done) {
    if (!done) throw errors::SystemError(errors::last(), "sudo");
}

// Where root has a password, Debian gives its first user no sudo.
bool mayUseSudo() {
    const process::Result answer = process::run({"/usr/bin/env", "LC_ALL=C", "sudo", "-n", "-v"});
    return answer.exitCode != 127 && answer.output.find("may not run sudo") == answer.output.npos;
}

}

void becomeRoot(const std::vector<std::string>& arguments, const std::string& request) {
    // By name, for not every sudo can keep all; but sudo's log shows the values of those that are named.
    std::vector<std::string> kept;
    for (char** variable = environ; *variable; ++variable)
        for (const char* needed : {"DISPLAY=", "HOME=", "PULSE_", "QT_", "WAYLAND_", "XAUTHORITY=", "XDG_"})
            if (std::string_view(*variable).starts_with(needed)) kept.push_back(text::split(*variable, '=').front());
    std::vector<std::string> command{"sudo", "--preserve-env=" + text::join(kept, ","), "--", files::programPath()};
    if (isatty(STDIN_FILENO) && !mayUseSudo()) {
        std::fprintf(stderr, "%s\n", request.c_str());
        setenv("SUDO_UID", std::to_string(getuid()).c_str(), 1);
        command = {"su", "-p", "-s", files::programPath(), "--", "root"};
    }
    command.insert(command.end(), arguments.begin(), arguments.end());
    process::become(command);
}

void becomeCaller() {
    const char* caller = std::getenv("SUDO_UID");
    const uid_t id = caller ? uid_t(text::leadingNumber(caller)) : 0;
    if (geteuid() != 0 || id == 0) return;
    const std::string rootsHome = getpwuid(0) ? getpwuid(0)->pw_dir : "/root";
    const passwd* user = getpwuid(id);
    check(user && prctl(PR_SET_KEEPCAPS, 1) == 0 && initgroups(user->pw_name, user->pw_gid) == 0 &&
          setgid(user->pw_gid) == 0 && setuid(id) == 0);
    Capabilities rest;
    rest.sets[0] = {.effective = capture, .permitted = capture, .inheritable = capture};
    check(rest.write());
    shareCapture(true);

    const char* home = std::getenv("HOME"); // depends on how sudo was called
    if (!home || home == rootsHome) setenv("HOME", user->pw_dir, 1);
    for (const char* name : {"USER", "LOGNAME"})
        setenv(name, user->pw_name, 1);
    for (const char* name : {"SUDO_UID", "SUDO_GID", "SUDO_USER", "SUDO_COMMAND"})
        unsetenv(name);
}

bool mayCapture() {
    Capabilities own;
    return own.read() && own.sets[0].effective & capture;
}

void shareCapture(bool isShared) {
    // Fails where there is nothing to share.
    prctl(PR_CAP_AMBIENT, isShared ? PR_CAP_AMBIENT_RAISE : PR_CAP_AMBIENT_LOWER, CAP_NET_RAW, 0, 0);
}

}
