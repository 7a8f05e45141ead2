#include "system/errors.h"
#include "system/files.h"
#include "system/process.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <csignal>
#include <deque>
#include <thread>

#include <sched.h>
#include <sys/mount.h>
#include <sys/wait.h>
#include <unistd.h>

using process::Child;

namespace {

process::Result shell(const std::string& script, std::string_view folder = {}) {
    return process::run({"/bin/sh", "-c", script}, folder);
}

}

TEST(Process, ExitCodesAndOutputArrive) {
    struct Case {
        const char* script;
        int exitCode;
        const char* output;
    };
    for (const Case& each : {
             Case{"echo out; echo 100%s >&2; exit 3", 3, "out\n100%s\n"}, Case{"exit 254", -2, ""},
             Case{"exit 127", 127, ""}, Case{"kill -9 $$", 256 + SIGKILL, ""},
             Case{"cat; pwd", 0, "/\n"}, // nothing to read, and the folder asked for
         }) {
        const process::Result result = shell(each.script, "/");
        EXPECT_EQ(result.exitCode, each.exitCode) << each.script;
        EXPECT_EQ(result.output, each.output) << each.script;
    }
}

TEST(Process, ExitCodesArriveWhereTheLauncherIgnoresTheEndsOfChildren) {
    std::signal(SIGCHLD, SIG_IGN); // which a started program inherits
    EXPECT_EQ(shell("exit 3").exitCode, 3);
}

TEST(Process, AFailedStartIsNoExitCode) {
    const auto codeOf = [](const std::string& program) -> int {
        try {
            process::run({program});
        } catch (const errors::SystemError& error) {
            return error.code();
        }
        return 0;
    };
    EXPECT_EQ(codeOf("/none/such"), errors::fileNotFound);
    EXPECT_EQ(codeOf(sourcePath("README.md")), errors::accessDenied);
}

// If another child held the pipe's other end, the short ones would last as long as the long ones.
TEST(Process, ChildrenStartedAtOnceDontShareTheirPipes) {
    const auto start = std::chrono::steady_clock::now();
    std::vector<std::thread> threads;
    for (int number = 0; number < 4; ++number)
        threads.emplace_back([] {
            for (int turn = 0; turn < 5; ++turn) {
                Child slow({"/bin/sleep", "300"});
                EXPECT_EQ(shell("echo x").output, "x\n");
                slow.stop();
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(200));
}

// Whoever waits for the end of a pipe or a lock would otherwise wait for them too.
TEST(Process, WhatOutlivesThisOneInheritsNoOpenFileButThoseHandedOn) {
    int ends[2];
    ASSERT_EQ(pipe(ends), 0); // as a library opens it
    const std::string openFiles = "ls /proc/$$/fd; true";
    const TemporaryFolder folder;
    const std::string list = folder / "list";
    process::startApart(
        {"/bin/sh", "-c", "exec >" + list + ".new; pwd; " + openFiles + "; mv " + list + ".new " + list});
    while (!files::exists(list))
        usleep(1000);
    EXPECT_EQ(files::readText(list), "/\n0\n1\n2\n");

    const std::string name = folder / "lock";
    const pid_t successor = fork();
    if (successor == 0) {
        process::NamedLock lock(name);
        lock.acquire();
        const int kept = lock.keep();
        // The last words come from the shell itself: a child of it would still have the lock for a moment.
        process::become({"sh", "-c", "exec >" + list + ".new; " + openFiles + "; : >" + list + ".end; exec sleep 60"},
                        {kept});
    }
    process::NamedLock lock(name);
    while (!files::exists(list + ".end"))
        usleep(1000);
    EXPECT_EQ(text::split(files::readText(list + ".new"), '\n').size(), 5); // with the lock and the end
    EXPECT_FALSE(lock.tryAcquire());
    EXPECT_EQ(lock.holder(), successor);
    kill(successor, SIGKILL);
    waitpid(successor, nullptr, 0);
    EXPECT_TRUE(lock.tryAcquire());
    close(ends[0]);
    close(ends[1]);
}

TEST(Process, StoppingEndsTheWholeFamily) {
    Child child({"/bin/sh", "-c", "setsid sleep 60 & echo started; sleep 60"});
    EXPECT_EQ(child.readOutput(), "started\n");
    std::thread other([&] { child.stop(); });
    while (!child.readOutput().empty()) {
    } // ends when no member has the pipe any more
    other.join();
    EXPECT_EQ(child.wait(), 256 + SIGKILL);
    EXPECT_EQ(child.wait(), 256 + SIGKILL);
}

TEST(NamedLock, ASuccessorGetsItWhenTheHolderIsKilled) {
    const TemporaryFolder folder;
    const std::string name = folder / "lock";
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t holder = fork();
    if (holder == 0) {
        process::NamedLock lock(name);
        lock.acquire();
        if (write(ready[1], "x", 1) == 1) pause();
        _exit(1);
    }
    char byte;
    ASSERT_EQ(read(ready[0], &byte, 1), 1);
    process::NamedLock lock(name), second(name);
    EXPECT_FALSE(lock.tryAcquire());
    EXPECT_EQ(lock.holder(), holder);
    std::thread killer([&] {
        usleep(20'000);
        kill(holder, SIGKILL);
    });
    lock.acquire();
    killer.join();
    waitpid(holder, nullptr, 0);
    EXPECT_FALSE(second.tryAcquire());
    lock.release();
    EXPECT_EQ(lock.holder(), 0);
    EXPECT_TRUE(second.tryAcquire());
    close(ready[0]);
    close(ready[1]);
}

TEST(NamedLock, ItsHolderIsFoundWhileOthersComeAndGo) {
    const TemporaryFolder folder;
    process::NamedLock lock(folder / "lock");
    lock.acquire();
    std::atomic<bool> isOver = false;
    std::vector<std::thread> others;
    for (int number = 0; number < 12; ++number)
        others.emplace_back([&, number] {
            process::NamedLock other(folder / std::to_string(number));
            while (!isOver) {
                other.acquire();
                other.release();
            }
        });
    int missed = 0;
    for (int turn = 0; turn < 1000; ++turn)
        missed += lock.holder() != getpid();
    isOver = true;
    for (std::thread& other : others)
        other.join();
    EXPECT_EQ(missed, 0);
}

// Files are numbered anew on each file system, and whoever is taken for the holder may be ended.
TEST(NamedLock, TheHolderOfAFileOfTheSameNumberElsewhereIsNobody) {
    const TemporaryFolder folder;
    bool canMount = true;
    std::thread([&] { // with a view of the computer's folders that goes with it
        canMount = !unshare(CLONE_NEWNS) && !mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr);
        std::deque<process::NamedLock> locks;
        for (const char* name : {"one", "other"}) {
            files::makeFolders(folder / name);
            canMount = canMount && !mount("none", (folder / name).c_str(), "tmpfs", 0, nullptr);
            files::replace(folder / name + "/lock", "");
            locks.emplace_back(folder / name + "/lock");
        }
        if (!canMount) return;
        locks[0].acquire();
        EXPECT_EQ(locks[0].holder(), getpid());
        EXPECT_EQ(locks[1].holder(), 0);
    })
        .join();
    if (!canMount) GTEST_SKIP() << "nobody may mount here";
}
