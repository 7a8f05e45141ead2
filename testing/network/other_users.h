#pragma once
// Other users of this computer, for a test that root runs. They need no account.

#include <sys/fsuid.h>
#include <sys/syscall.h>
#include <unistd.h>

constexpr unsigned root = 0, anna = 70'000, ben = 3'000'000'000;

inline bool hasOtherUsers() {
    setfsuid(anna);
    return setfsuid(root) == int(anna);
}

// The files and sockets that it makes are that user's.
template <class Make> auto madeBy(unsigned user, Make make) {
    setfsuid(user);
    auto made = make();
    setfsuid(root);
    return made;
}

// This thread is that user's, and keeps the rights of root.
inline void actFor(unsigned user) { syscall(SYS_setresuid, user, -1, -1); }
