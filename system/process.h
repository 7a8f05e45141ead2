#pragma once
// Child processes, locks that processes share, and restarting the own program.

#include <string>
#include <string_view>
#include <vector>

namespace process {

// A child with its standard output and errors on one pipe, in a process group of its own. Each function may be called
// from any thread.
class Child {
public:
    // The first argument is the program's path. Throws a SystemError when it can't be started.
    explicit Child(const std::vector<std::string>& arguments, std::string_view folder = {});
    ~Child(); // does not stop a child that still runs
    Child(const Child&) = delete;
    Child& operator=(const Child&) = delete;

    int id() const { return process_; }
    // Waits for output and gives what has come; empty at its end.
    std::string readOutput();
    // Waits for the end. 0 to 127 as they are, 128 to 255 as negative numbers (255 is -1), death by signal n as n +
    // 256.
    int wait();
    // Ends the child and everything that it started.
    void stop();

private:
    int process_ = -1;
    int pipe_ = -1;
};

// Ends everything that this process has started.
void stopChildren();

struct Result {
    int exitCode;
    std::string output;
};
Result run(const std::vector<std::string>& arguments, std::string_view folder = {});

// A lock that one process of the user at a time holds. It is free again when its holder ends, however that happens.
class NamedLock {
public:
    // An absolute path names the lock's own file. `kept` is what keep() gave before this program started again.
    explicit NamedLock(std::string_view name, int kept = -1);
    ~NamedLock();
    NamedLock(const NamedLock&) = delete;
    NamedLock& operator=(const NamedLock&) = delete;
    bool tryAcquire();
    void acquire(); // waits
    void release();
    int keep();         // its descriptor, to hand on: nobody else gets it while the program starts again
    int holder() const; // the process that has it now; 0: none

private:
    bool lock(int waiting);
    std::string path_;
    int descriptor_ = -1;
};

// No program that is started from now on inherits a file that is open now, whoever starts it: without this, what Qt
// starts would hold the other ends of pipes and sockets that somebody waits for.
void keepFilesToOneself();

// Another program takes the place of this one; PATH leads to it. Of the open files it gets only these, and the standard
// ones. Throws when it can't be started.
[[noreturn]] void become(const std::vector<std::string>& arguments, const std::vector<int>& handedOn = {});

// Starts this program again, in place of this run, with the given arguments after its path. The process stays the same
// for whoever waits for it or signals it, keeps the right to capture packets, and still has a blocked signal that has
// come. Throws when it fails.
[[noreturn]] void startAgain(const std::vector<std::string>& arguments, const std::vector<int>& handedOn = {});

// Starts a program that outlives this one. Nothing reads its output.
void startApart(const std::vector<std::string>& arguments);

unsigned processorCount();

}
