#pragma once
// Root for what only root can do, and the right to capture packets for a program that doesn't run as root.

#include <string>
#include <vector>

namespace rights {

// Starts this program again as root, with what the environment says of the user's desktop and folders. sudo may ask for
// the user's password. Who may not use it reads `request`, and su asks for root's. Throws when there is neither.
[[noreturn]] void becomeRoot(const std::vector<std::string>& arguments, const std::string& request);

// Turns a root that came by sudo back into the user who called it. What remains is the right to capture packets, which
// the programs have too that this one starts. Throws when it fails.
void becomeCaller();

bool mayCapture();

// Whether a program has the right that takes the place of this one, or that this one starts. No other program of the
// user's expects it, and some refuse to run with it.
void shareCapture(bool isShared);

}
