#include "system/process.h"

#include "system/errors.h"
#include "system/files.h"
#include "system/path.h"
#include "system/rights.h"
#include "system/text.h"

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <optional>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <spawn.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/wait.h>
#include <unistd.h>

namespace process {
namespace {

std::vector<char*> pointersTo(const std::vector<std::string>& arguments) {
    std::vector<char*> pointers;
    for (const std::string& argument : arguments) {
        // The program would get only what stands before the zero.
        if (argument.find('\0') != argument.npos) throw errors::SystemError(errors::invalidParameter, argument);
        pointers.push_back(const_cast<char*>(argument.c_str()));
    }
    pointers.push_back(nullptr);
    return pointers;
}

class Spawner {
public:
    Spawner() {
        posix_spawn_file_actions_init(&actions_);
        posix_spawnattr_init(&attributes_);
        // Whatever the calling thread blocks or a window system ignores is no business of the child.
        sigset_t blocked, broken;
        sigemptyset(&blocked);
        sigemptyset(&broken);
        sigaddset(&broken, SIGPIPE);
        posix_spawnattr_setsigmask(&attributes_, &blocked);
        posix_spawnattr_setsigdefault(&attributes_, &broken);
    }
    ~Spawner() {
        posix_spawnattr_destroy(&attributes_);
        posix_spawn_file_actions_destroy(&actions_);
    }
    Spawner(const Spawner&) = delete;
    Spawner& operator=(const Spawner&) = delete;

    void inOwnGroup() { flags_ |= POSIX_SPAWN_SETPGROUP; }
    void inOwnSession() { flags_ |= POSIX_SPAWN_SETSID; }
    void withoutOutput() {
        for (int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
            posix_spawn_file_actions_addopen(&actions_, stream, "/dev/null", O_RDWR, 0);
    }
    void inFolder(const std::string& folder) { posix_spawn_file_actions_addchdir_np(&actions_, folder.c_str()); }
    void withOutputTo(int descriptor) {
        posix_spawn_file_actions_adddup2(&actions_, descriptor, STDOUT_FILENO);
        posix_spawn_file_actions_adddup2(&actions_, descriptor, STDERR_FILENO);
        posix_spawn_file_actions_addopen(&actions_, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    }

    pid_t start(const std::string& program, const std::vector<std::string>& arguments) {
        std::vector<char*> vector = pointersTo(arguments);
        posix_spawnattr_setflags(&attributes_, flags_);
        pid_t process;
        const int error = posix_spawn(&process, program.c_str(), &actions_, &attributes_, vector.data(), environ);
        if (error) throw errors::SystemError(errors::fromErrno(error), program);
        return process;
    }

private:
    posix_spawn_file_actions_t actions_;
    posix_spawnattr_t attributes_;
    short flags_ = POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF;
};

std::string readPipe(int pipe) {
    std::string output(1 << 16, '\0');
    ssize_t size;
    do
        size = read(pipe, output.data(), output.size());
    while (size < 0 && errno == EINTR);
    if (size < 0) throw errors::SystemError(errors::last(), "pipe");
    output.resize(size_t(size));
    return output;
}

std::vector<pid_t> childrenOf(pid_t parent) {
    std::vector<pid_t> children;
    for (const std::string& name : files::list("/proc")) {
        const pid_t process = pid_t(text::leadingNumber(name));
        if (process <= 0) continue;
        try {
            // 4711 (name (any)) S 4710 ...
            const std::string status = files::readText("/proc/" + name + "stat");
            const size_t nameEnd = status.rfind(')');
            if (nameEnd != status.npos && nameEnd + 4 < status.size() && status[nameEnd + 2] != 'Z' &&
                text::leadingNumber(std::string_view(status).substr(nameEnd + 4)) == parent)
                children.push_back(process);
        } catch (const errors::SystemError&) { // it has just ended
        }
    }
    return children;
}

// With all that the members have started, whatever group it is in. Stopped processes can't start others meanwhile.
void endFamily(std::vector<pid_t> family) {
    for (size_t member = 0; member < family.size(); ++member) {
        kill(family[member], SIGSTOP);
        const std::vector<pid_t> children = childrenOf(family[member]);
        family.insert(family.end(), children.begin(), children.end());
    }
    for (const pid_t member : family)
        kill(member, SIGKILL);
}

}

Child::Child(const std::vector<std::string>& arguments, std::string_view folder) {
    if (arguments.empty()) throw errors::SystemError(errors::invalidParameter, "");
    struct sigaction onEnd; // ignored if this program's launcher does so, and then no exit code would come
    if (sigaction(SIGCHLD, nullptr, &onEnd) == 0 && onEnd.sa_handler == SIG_IGN) std::signal(SIGCHLD, SIG_DFL);
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) throw errors::SystemError(errors::last(), "pipe");
    pipe_ = ends[0];
    try {
        Spawner spawner;
        spawner.inOwnGroup();
        spawner.withOutputTo(ends[1]);
        if (!folder.empty()) spawner.inFolder(files::resolve(folder));
        process_ = spawner.start(path::full(files::resolve(arguments[0])), arguments);
    } catch (...) {
        close(ends[0]);
        close(ends[1]);
        throw;
    }
    close(ends[1]);
}

Child::~Child() {
    if (waitpid(process_, nullptr, WNOHANG) != 0) {
        close(pipe_);
        return;
    }
    // Output that nobody takes any more would stop the child, and its end must still be noticed.
    std::thread([process = process_, pipe = pipe_] {
        char unread[4096];
        while (read(pipe, unread, sizeof unread) > 0) {
        }
        close(pipe);
        waitpid(process, nullptr, 0);
    }).detach();
}

std::string Child::readOutput() { return readPipe(pipe_); }

int Child::wait() {
    // The ended child stays until the destructor, so that its number can't mean another process in stop().
    siginfo_t end{};
    while (waitid(P_PID, id_t(process_), &end, WEXITED | WNOWAIT) != 0)
        if (errno != EINTR) throw errors::SystemError(errors::last(), "child process");
    if (end.si_code != CLD_EXITED) return end.si_status + 256;
    return end.si_status < 128 ? end.si_status : end.si_status - 256;
}

void Child::stop() {
    endFamily({process_});
    kill(-process_, SIGKILL);
}

void stopChildren() {
    for (std::vector<pid_t> children; !(children = childrenOf(getpid())).empty(); std::this_thread::yield())
        endFamily(children);
}

Result run(const std::vector<std::string>& arguments, std::string_view folder) {
    Child child(arguments, folder);
    std::string output;
    for (std::string part = child.readOutput(); !part.empty(); part = child.readOutput())
        output += part;
    return {child.wait(), output};
}

NamedLock::NamedLock(std::string_view name, int kept)
    : path_(path::isAbsolute(name)
                ? std::string(name)
                : files::knownFolder(files::KnownFolder::configuration) + "kavor/" + std::string(name) + ".lock"),
      descriptor_(kept) {
    if (kept >= 0) fcntl(kept, F_SETFD, FD_CLOEXEC);
}

NamedLock::~NamedLock() { release(); }

bool NamedLock::lock(int waiting) {
    if (descriptor_ >= 0) return true;
    files::makeFolders(path::folderOf(path_));
    const int descriptor = open(path_.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
    if (descriptor < 0) throw errors::SystemError(errors::last(), path_);
    int result;
    do
        result = flock(descriptor, LOCK_EX | waiting);
    while (result != 0 && errno == EINTR);
    if (result != 0 && (errno == EWOULDBLOCK || errno == EACCES)) { // the latter on SMB
        close(descriptor);
        return false;
    }
    descriptor_ = descriptor; // also on a drive that has no locks
    return true;
}

bool NamedLock::tryAcquire() { return lock(LOCK_NB); }
void NamedLock::acquire() { lock(0); }

void NamedLock::release() {
    if (descriptor_ < 0) return;
    // Closing alone would not do: a child that is just being started still holds a copy.
    flock(descriptor_, LOCK_UN);
    close(descriptor_);
    descriptor_ = -1;
}

// Two file systems may have files of the same number. A subvolume has a device of its own, which the list of locks
// doesn't know.
static std::optional<dev_t> fileSystemOf(const struct statx& file) {
    for (const std::string& line : text::split(files::readText("/proc/thread-self/mountinfo"), '\n')) {
        unsigned long long mount;
        unsigned major, minor;
        // 36 35 254:0 / /home rw,relatime ...
        const bool isRead = std::sscanf(line.c_str(), "%llu %*u %u:%u", &mount, &major, &minor) == 3;
        if (isRead && mount == file.stx_mnt_id) return makedev(major, minor);
    }
    return std::nullopt; // the root folder of a chroot isn't in the list
}

int NamedLock::keep() { return std::exchange(descriptor_, -1); }

int NamedLock::holder() const {
    struct statx file;
    if (statx(AT_FDCWD, path_.c_str(), 0, STATX_INO | STATX_MNT_ID, &file) != 0) return 0;
    const std::optional<dev_t> fileSystem = fileSystemOf(file);
    for (const std::string& line : text::split(files::readText("/proc/locks"), '\n')) {
        int process;
        unsigned major, minor;
        unsigned long long node;
        // 7: FLOCK  ADVISORY  WRITE 4711 fe:00:1835 0 EOF
        constexpr char format[] = "%*d: FLOCK %*s %*s %d %x:%x:%llu";
        if (std::sscanf(line.c_str(), format, &process, &major, &minor, &node) == 4 && node == file.stx_ino &&
            (!fileSystem || *fileSystem == makedev(major, minor)))
            return process;
    }
    return 0;
}

void keepFilesToOneself() { close_range(STDERR_FILENO + 1, ~0u, CLOSE_RANGE_CLOEXEC); }

void become(const std::vector<std::string>& arguments, const std::vector<int>& handedOn) {
    keepFilesToOneself();
    for (const int descriptor : handedOn)
        fcntl(descriptor, F_SETFD, 0);
    execvp(arguments.at(0).c_str(), pointersTo(arguments).data());
    throw errors::SystemError(errors::last(), arguments[0]);
}

void startAgain(const std::vector<std::string>& arguments, const std::vector<int>& handedOn) {
    std::vector<std::string> command{files::programPath()};
    command.insert(command.end(), arguments.begin(), arguments.end());
    for (int tenths = 0; tenths < 100 && !files::exists(command[0]); ++tenths) // a linker may just be replacing it
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    rights::shareCapture(true);
    become(command, handedOn);
}

void startApart(const std::vector<std::string>& arguments) {
    keepFilesToOneself();
    Spawner spawner;
    spawner.inOwnSession();
    spawner.withoutOutput();
    spawner.inFolder("/"); // in any other it would keep a memory stick from being ejected
    spawner.start(path::full(files::resolve(arguments.at(0))), arguments);
}

unsigned processorCount() { return std::max(1u, std::thread::hardware_concurrency()); }

}
