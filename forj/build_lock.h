#pragma once
// One build of a project at a time: two would leave an image and a database of different links. The lock is on the
// folder for temporary files itself, whatever name leads there, and is free again when the build ends, however it does.

#include <string>

class BuildLock {
public:
    BuildLock() = default;
    ~BuildLock() { release(); }
    BuildLock(const BuildLock&) = delete;
    BuildLock& operator=(const BuildLock&) = delete;

    // False when it had to wait for another build, and said so: what was read before may have changed. Where the folder
    // can't be locked, nobody waits.
    bool acquire(const std::string& temporaryFolder);

    static bool isHeld(const std::string& temporaryFolder);

private:
    void release();

    int folder_ = -1;
    bool hasWaited_ = false;
};
