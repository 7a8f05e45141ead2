#pragma once
// Keeps a second IDE out of a project: the file "vexa." in its folder, for as long as somebody holds it.

#include <string>

namespace vexa {

class ProjectLock {
public:
    ProjectLock() = default;
    ~ProjectLock() { release(); }
    ProjectLock(const ProjectLock&) = delete;
    ProjectLock& operator=(const ProjectLock&) = delete;

    // False only when another holds it. Where no lock can be had, in a read-only folder for one, the project does
    // without.
    bool acquire(const std::string& projectFolder);
    void release();

private:
    bool isStillNamed() const;
    void letGo();

    std::string path_;
    int descriptor_ = -1;
};

}
